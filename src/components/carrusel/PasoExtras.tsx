/*
 * Lists the extras that can be added to the product, each with the number of times it has been
 * taken. The counts live in the shared choices, keyed by the text of the extra, and both adding
 * and removing replace them through `cambiar`, so the carousel recalculates after each tap.
 */
import { Check, Minus } from 'lucide-react';
import { MAX_VECES } from '../../../comun/extras.ts';
import { sumarExtra } from '../../utils/catalogo/carrusel.ts';
import { suplementoConSigno } from '../../utils/catalogo/pasosCarrusel.ts';
import { clases } from '../../utils/clases.ts';
import { Boton } from '../Boton.tsx';
import type { PropsDePaso } from './PasoGrupo.tsx';
import estilos from './pasos.module.css';

/** Paid extras that the product does not hold by itself. */
export function PasoExtras({ carrusel, elecciones, cambiar }: PropsDePaso) {
  // One path for both directions: 1 adds and -1 takes one away, leaving the rest of the choices as
  // they were.
  const sumar = (texto: string, cuantas: number) =>
    cambiar({ ...elecciones, veces: sumarExtra(elecciones.veces, texto, cuantas) });
  return (
    <ul className={estilos.opciones} aria-label="Añadir extra">
      {carrusel.otrosExtras.map(({ texto, suplemento }) => {
        // An extra never touched has no entry and counts as 0. One shows the tick, two also shows
        // "×2", and at `MAX_VECES` adding is disabled while the button to remove one stays
        // available.
        const veces = elecciones.veces.get(texto) ?? 0;
        return (
          <li key={texto} className={estilos.extra}>
            <button
              type="button"
              className={estilos.opcion}
              aria-pressed={veces > 0}
              disabled={veces >= MAX_VECES}
              onClick={() => sumar(texto, 1)}
            >
              <span className={clases(estilos.marca, estilos.varias)}>
                {veces > 0 && <Check aria-hidden />}
              </span>
              <span>
                {texto}
                {veces > 1 && ` ×${veces}`}
              </span>
              <small>{suplementoConSigno(suplemento)}</small>
            </button>
            {veces > 0 && (
              <Boton
                tecla
                icono={Minus}
                aria-label={`Quitar uno de ${texto}`}
                onClick={() => sumar(texto, -1)}
              />
            )}
          </li>
        );
      })}
    </ul>
  );
}
