import { type KeyboardEvent, useState } from 'react';
import { Entrada } from '../../../components/Campo.tsx';
import { Insignia } from '../../../components/Insignia.tsx';
import {
  buscarArticulos,
  ETIQUETAS_TIPO_ARTICULO,
  type NombreDeArticulo,
  tipoArticulo,
} from '../../../utils/catalogo/articulos.ts';
import { traerALaVista } from '../../../utils/traerALaVista.ts';
import estilos from './BuscadorArticulo.module.css';

interface PropsDeBuscador {
  articulos: readonly NombreDeArticulo[];
  /** References: the option's own article, and the product that is being edited. */
  actual: string | null;
  excluido: string;
  alElegir(articulo: NombreDeArticulo): void;
}

/** The list hangs from its field, inside the dialog: there the on-screen keyboard never covers it. */
export function BuscadorArticulo({ articulos, actual, excluido, alElegir }: PropsDeBuscador) {
  const [texto, ponerTexto] = useState('');
  const [enfocado, ponerEnfocado] = useState(false);
  const buscado = texto.trim();
  const resultados = buscarArticulos(articulos, buscado).filter(({ ref }) => ref !== excluido);

  function elegir(articulo: NombreDeArticulo) {
    ponerTexto('');
    alElegir(articulo);
  }

  // Neither key may reach the dialog: one would save the product, the other throw it away.
  function alPulsarTecla(evento: KeyboardEvent) {
    if (evento.key !== 'Enter' && evento.key !== 'Escape') return;
    evento.preventDefault();
    if (evento.key === 'Escape') ponerTexto('');
    else if (resultados[0]) elegir(resultados[0]);
  }

  return (
    <div className={estilos.buscador}>
      <Entrada
        placeholder="Buscar artículo…"
        aria-label="Buscar artículo o producto"
        title="Busca por nombre entre ingredientes, productos de inventario y TODOS los productos de la carta"
        value={texto}
        onChange={({ target }) => ponerTexto(target.value)}
        onFocus={() => ponerEnfocado(true)}
        onBlur={() => ponerEnfocado(false)}
        onKeyDown={alPulsarTecla}
      />
      {enfocado && buscado.length >= 2 && (
        <div
          ref={traerALaVista}
          className={estilos.resultados}
          role="listbox"
          aria-label="Resultados de la búsqueda"
          // The field keeps the focus, or the list would close before the tap ends.
          onMouseDown={(evento) => evento.preventDefault()}
        >
          {!resultados.length && <p>Nada coincide con «{buscado}»</p>}
          {resultados.map((articulo) => (
            <button
              key={articulo.ref}
              type="button"
              role="option"
              aria-selected={articulo.ref === actual}
              onClick={() => elegir(articulo)}
            >
              <span>{articulo.nombre}</span>
              <Insignia>{ETIQUETAS_TIPO_ARTICULO[tipoArticulo(articulo)]}</Insignia>
              <b>+ Añadir</b>
            </button>
          ))}
        </div>
      )}
    </div>
  );
}
