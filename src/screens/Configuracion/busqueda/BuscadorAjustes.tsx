/*
 * Search box for the settings, with a list of results that works by keyboard, pointer or touch.
 * Each render computes the results from the query, so there is no second copy to keep in step.
 * Typing, clearing, Escape and choosing all go through `escribir`, and a chosen entry is handed to
 * `onElegir`, which does the moving.
 */
import { X } from 'lucide-react';
import { type KeyboardEvent, useEffect, useId, useRef, useState } from 'react';
import { Boton } from '../../../components/Boton.tsx';
import { Buscador } from '../../../components/Buscador.tsx';
import { CLASE_TECLADO } from '../../../utils/teclado.ts';
import estilos from './BuscadorAjustes.module.css';
import { buscarAjustes, type EntradaDeIndice } from './indiceAjustes.ts';

interface PropsDeBuscador {
  indice: readonly EntradaDeIndice[];
  onElegir(entrada: EntradaDeIndice): void;
}

export function BuscadorAjustes({ indice, onElegir }: PropsDeBuscador) {
  const [consulta, ponerConsulta] = useState('');
  const [abierta, ponerAbierta] = useState(false);
  const [activo, ponerActivo] = useState(0);
  const caja = useRef<HTMLDivElement>(null);
  const campo = useRef<HTMLInputElement>(null);
  const id = useId();
  const resultados = buscarAjustes(indice, consulta);
  const hayConsulta = consulta.trim() !== '';
  // `escribir('')` also sets `abierta`, so it is the blank query that hides the list after
  // clearing or choosing.
  const aLaVista = abierta && hayConsulta;

  useEffect(() => {
    const alTocar = ({ target }: PointerEvent) => {
      // The on-screen keyboard stands outside this box. Without the second test, each tap on one
      // of its keys would close the list while typing.
      const dentro =
        target instanceof Element && (caja.current?.contains(target) || target.closest(`.${CLASE_TECLADO}`));
      if (!dentro) ponerAbierta(false);
    };
    document.addEventListener('pointerdown', alTocar);
    return () => document.removeEventListener('pointerdown', alTocar);
  }, []);

  function escribir(texto: string) {
    ponerConsulta(texto);
    // The results change with the text, so the old position would point at another entry or past
    // the end.
    ponerActivo(0);
    ponerAbierta(true);
  }

  function elegir(entrada: EntradaDeIndice) {
    escribir('');
    campo.current?.blur(); // The on-screen keyboard would hide what was found.
    onElegir(entrada);
  }

  function alPulsar(evento: KeyboardEvent) {
    const paso = { ArrowDown: 1, ArrowUp: -1 }[evento.key];
    if (paso) {
      // Stops the arrow from also moving the caret in the field.
      evento.preventDefault();
      // Stays within the list without wrapping: with 3 results, Down on index 2 gives min(3, 2) =
      // 2. With none, the inner part gives -1 and the outer one brings it back to 0.
      const siguiente = Math.max(0, Math.min(activo + paso, resultados.length - 1));
      ponerActivo(siguiente);
      // The results are already drawn, so the option exists before the new index is rendered.
      document.getElementById(`${id}-${siguiente}`)?.scrollIntoView({ block: 'nearest' });
    }
    if (evento.key === 'Enter' && resultados[activo]) elegir(resultados[activo]);
    if (evento.key === 'Escape') escribir('');
  }

  return (
    <div ref={caja} className={estilos.caja}>
      <Buscador
        ref={campo}
        role="combobox"
        aria-expanded={aLaVista}
        aria-controls={id}
        aria-activedescendant={aLaVista && resultados[activo] ? `${id}-${activo}` : undefined}
        placeholder="Buscar un ajuste…"
        value={consulta}
        alCambiar={escribir}
        onFocus={() => ponerAbierta(true)}
        onKeyDown={alPulsar}
      />
      {hayConsulta && (
        <Boton
          tono="llano"
          className={estilos.borrar}
          icono={X}
          aria-label="Borrar la búsqueda"
          onClick={() => escribir('')}
        />
      )}
      {aLaVista && (
        <div id={id} role="listbox" aria-label="Ajustes encontrados" className={estilos.lista}>
          {resultados.length === 0 && <p>No hay ningún ajuste que se llame así. Prueba con otra palabra.</p>}
          {resultados.map((entrada, i) => (
            <button
              key={entrada.tabId + entrada.titulo}
              id={`${id}-${i}`}
              type="button"
              role="option"
              aria-selected={i === activo}
              onPointerMove={() => ponerActivo(i)}
              onClick={() => elegir(entrada)}
            >
              <b>{entrada.titulo}</b> <span>{lugarDe(entrada)}</span>
            </button>
          ))}
        </div>
      )}
    </div>
  );
}

/**
 * Leaves out a section that would repeat the title or the tab: a block's own entry shows just its
 * tab, while a field shows «tab › block».
 */
const lugarDe = ({ pestaña, seccion, titulo }: EntradaDeIndice): string =>
  seccion === titulo || seccion === pestaña ? pestaña : `${pestaña} › ${seccion}`;
