/*
 * Draws a group of options and, below them, whatever the chosen ones bring along: ingredients to
 * leave out and further groups. Those groups are drawn by the same component through
 * `SubpasoAnidado`, so they can nest as deep as the product does. Every level receives the same
 * choices and the same `cambiar`, which keeps the whole tree in one state with nothing to merge.
 */
import { Check, X } from 'lucide-react';
import { useEffect, useRef } from 'react';
import type { GrupoDeProducto, OpcionDeGrupo } from '../../../comun/tipos/producto.ts';
import { alternar, tocarOpcion } from '../../utils/catalogo/carrusel.ts';
import { textoSinOpcion } from '../../utils/catalogo/ingredientes.ts';
import {
  type Carrusel,
  cuantasElegidas,
  type Elecciones,
  opcionesElegidas,
  pasosHijos,
  suplementoConSigno,
} from '../../utils/catalogo/pasosCarrusel.ts';
import { clases } from '../../utils/clases.ts';
import { Boton } from '../Boton.tsx';
import estilos from './pasos.module.css';

export interface PropsDePaso {
  carrusel: Carrusel;
  elecciones: Elecciones;
  /**
   * Replaces the choices whole, so callers spread the current ones and change a single part.
   */
  cambiar(elecciones: Elecciones): void;
}

/** The options of a step, and under them what the chosen ones ask in turn. */
export function PasoGrupo({ grupo, ...props }: PropsDePaso & { grupo: GrupoDeProducto }) {
  const { carrusel, elecciones, cambiar } = props;
  const { elegidas } = elecciones;
  const elegidasAqui = opcionesElegidas(grupo, elegidas);
  // Only groups that admit several options can be full. With three of three chosen the others are
  // disabled, but the chosen ones can still be tapped to free a place. A group of one never
  // blocks, so another option can be tapped directly.
  const lleno = grupo.max_selecciones > 1 && cuantasElegidas(grupo, elegidas) >= grupo.max_selecciones;
  return (
    <>
      <div className={estilos.opciones}>
        {grupo.opciones.map((opcion) => (
          <Opcion
            key={opcion.id}
            opcion={opcion}
            elegida={elegidas.has(opcion.id)}
            varias={grupo.max_selecciones > 1}
            disabled={opcion.agotada || (lleno && !elegidas.has(opcion.id))}
            onClick={() =>
              cambiar({ ...elecciones, elegidas: tocarOpcion(carrusel.producto, grupo, opcion, elegidas) })
            }
          />
        ))}
      </div>
      {elegidasAqui.map((opcion) => (
        <IngredientesDeOpcion key={opcion.id} opcion={opcion} {...props} />
      ))}
      {elegidasAqui
        .flatMap((opcion) => pasosHijos(carrusel.grupos, grupo, opcion))
        .map((hijo) => (
          <SubpasoAnidado key={hijo.id} grupo={hijo} {...props} />
        ))}
    </>
  );
}

interface PropsDeOpcion {
  opcion: OpcionDeGrupo;
  elegida: boolean;
  /**
   * Changes only the look of the mark; the limit is applied by the group.
   */
  varias: boolean;
  disabled: boolean;
  onClick(): void;
}

const Opcion = ({ opcion, elegida, varias, disabled, onClick }: PropsDeOpcion) => (
  <button
    type="button"
    className={estilos.opcion}
    aria-pressed={elegida}
    disabled={disabled}
    onClick={onClick}
  >
    <span className={clases(estilos.marca, varias && estilos.varias)}>
      {elegida && <Check aria-hidden />}
    </span>
    {opcion.texto}
    <small className={clases(opcion.agotada && estilos.agotada)}>
      {opcion.agotada ? 'Agotado' : suplementoConSigno(opcion.suplemento)}
    </small>
  </button>
);

/** What can be taken off a product chosen as an option. */
function IngredientesDeOpcion({ opcion, elecciones, cambiar }: PropsDePaso & { opcion: OpcionDeGrupo }) {
  // Covers both a missing list and an empty one, so no heading appears without buttons under it.
  if (!opcion.ingredientes?.length) return null;
  return (
    <section className={estilos.subpaso}>
      <h3>Ingredientes de «{opcion.texto}» — toca los que quieras quitar</h3>
      <div className={estilos.quitables}>
        {opcion.ingredientes.map((ingrediente) => {
          // Built from the option and the ingredient together, and this text is what `marcadas`
          // stores. Marked means taken off, so a pressed button is an ingredient the customer
          // doesn't want.
          const texto = textoSinOpcion(opcion, ingrediente);
          const quitado = elecciones.marcadas.has(texto);
          return (
            <Boton
              key={ingrediente}
              className={clases(estilos.sin, quitado && estilos.entero)}
              icono={quitado ? X : undefined}
              pulsado={quitado}
              onClick={() => cambiar({ ...elecciones, marcadas: alternar(elecciones.marcadas, texto) })}
            >
              {ingrediente}
            </Boton>
          );
        })}
      </div>
    </section>
  );
}

function SubpasoAnidado(props: PropsDePaso & { grupo: GrupoDeProducto }) {
  const bloque = useRef<HTMLElement>(null);
  // The empty dependency list makes it run once per mount. As each nested group is keyed by its
  // id, it scrolls into view when it appears and not at every later tap. With `nearest` the page
  // moves no further than needed.
  useEffect(() => {
    bloque.current?.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
  }, []);
  return (
    <section ref={bloque} className={estilos.subpaso}>
      <h3>{props.grupo.nombre}</h3>
      <PasoGrupo {...props} />
    </section>
  );
}
