/*
 * Offers two ways to add wishes to the same `elecciones`: toggles for the product's own options,
 * and a form for text typed by hand. The toggles work on `marcadas`; the typed text lives in
 * `nota` while it is being written, and the texts already added are shown from `libres`.
 * `NotaLibre` stands apart because `PasoResumen` shows it too.
 */
import { Check, X } from 'lucide-react';
import type { FormEvent } from 'react';
import { alternar, anadirLibres } from '../../utils/catalogo/carrusel.ts';
import { clases } from '../../utils/clases.ts';
import { Boton } from '../Boton.tsx';
import { Entrada } from '../Campo.tsx';
import type { PropsDePaso } from './PasoGrupo.tsx';
import estilos from './pasos.module.css';

/**
 * Counts the characters in the field at one time, not the options already added.
 */
const MAX_NOTA = 200;

/** The product's simple options, free, and whatever else is asked for. */
export function PasoOpciones(props: PropsDePaso) {
  const { carrusel, elecciones, cambiar } = props;
  return (
    <>
      <div className={estilos.opciones}>
        {carrusel.producto.opciones.map((texto) => {
          // The text is the identity of an option, both in `marcadas` and as React key, so the
          // texts of one product have to differ from each other.
          const elegida = elecciones.marcadas.has(texto);
          return (
            <button
              key={texto}
              type="button"
              className={estilos.opcion}
              aria-pressed={elegida}
              onClick={() => cambiar({ ...elecciones, marcadas: alternar(elecciones.marcadas, texto) })}
            >
              <span className={clases(estilos.marca, estilos.varias)}>
                {elegida && <Check aria-hidden />}
              </span>
              {texto}
            </button>
          );
        })}
      </div>
      <NotaLibre {...props} />
    </>
  );
}

/** Options typed by hand, and the field where the next one is typed. */
export function NotaLibre({ elecciones, cambiar }: PropsDePaso) {
  function anadir(evento: FormEvent) {
    // Without this the browser would submit the form itself and load a page, and the choices on
    // screen would be lost.
    evento.preventDefault();
    // The submit button is disabled while `nota` is blank once trimmed, so three spaces cannot be
    // added.
    cambiar(anadirLibres(elecciones));
  }
  // An added option is removed by comparing texts, so equal entries would go together.
  return (
    <>
      {elecciones.libres.length > 0 && (
        <div className={estilos.libres}>
          {elecciones.libres.map((texto) => (
            <Boton
              key={texto}
              icono={Check}
              title="Quitar esta opción"
              onClick={() =>
                cambiar({ ...elecciones, libres: elecciones.libres.filter((otro) => otro !== texto) })
              }
            >
              {texto}
              <X aria-hidden />
            </Boton>
          ))}
        </div>
      )}
      <form className={estilos.escribir} onSubmit={anadir}>
        <Entrada
          value={elecciones.nota}
          maxLength={MAX_NOTA}
          placeholder="Escribe una opción o nota (bien hecho…) y pulsa Añadir"
          aria-label="Opción extra (texto libre)"
          onChange={(evento) => cambiar({ ...elecciones, nota: evento.target.value })}
        />
        <Boton type="submit" disabled={!elecciones.nota.trim()}>
          Añadir opción
        </Boton>
      </form>
    </>
  );
}
