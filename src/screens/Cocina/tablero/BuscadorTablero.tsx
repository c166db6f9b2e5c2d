/*
 * Shows a search button that turns into a field with a result count and a close button. The text
 * belongs to the parent, while this component remembers only whether the field was opened.
 */
import { Search, X } from 'lucide-react';
import { useState } from 'react';
import { pluralizar } from '../../../../comun/textos.ts';
import { Boton } from '../../../components/Boton.tsx';
import { Buscador } from '../../../components/Buscador.tsx';
import estilos from './BuscadorTablero.module.css';

interface PropsDeBuscador {
  texto: string;
  onCambiar(texto: string): void;
  /**
   * With `null` no count is shown; 0 does show, as a search without matches.
   */
  resultados: number | null;
}

/** Give it the tab as `key`: one that was left open and empty closes with its tab. */
export function BuscadorTablero({ texto, onCambiar, resultados }: PropsDeBuscador) {
  // Keeps the field open once its text is deleted. A field that appears because `texto` was
  // already filled does not take the focus.
  const [tocado, ponerTocado] = useState(false);

  // Both resets are needed, since either the text or `tocado` alone would keep the field open.
  function cerrar() {
    onCambiar('');
    ponerTocado(false);
  }

  return (
    <div className={estilos.buscador}>
      {tocado || texto ? (
        <>
          <Buscador
            autoFocus={tocado}
            value={texto}
            placeholder="Producto, cliente, avisador, nº de pedido…"
            aria-label="Buscar pedido por producto, cliente, dirección, avisador o número de pedido"
            alCambiar={onCambiar}
            onFocus={() => ponerTocado(true)}
            onKeyDown={({ key }) => key === 'Escape' && cerrar()}
          />
          {texto && resultados !== null && (
            <output>{pluralizar(resultados, 'resultado', 'resultados')}</output>
          )}
          <Boton icono={X} aria-label="Cerrar la búsqueda" onClick={cerrar} />
        </>
      ) : (
        <Boton icono={Search} aria-label="Buscar pedido" onClick={() => ponerTocado(true)}>
          Buscar
        </Boton>
      )}
    </div>
  );
}
