/*
 * Lists what was chosen as rows of title and content, from the product's price down to a note
 * still being typed. Rows tied to a step of the carousel get a button that leads to it through
 * `onCambiarPaso`. Rows made from a list disappear when the list is empty, while a group keeps its
 * row and says that nothing was chosen. Groups that take several units can be adjusted right here,
 * through the same `cambiar` as in the steps.
 */
import { Minus, Plus } from 'lucide-react';
import type { ReactNode } from 'react';
import { formatoEuros } from '../../../comun/dinero.ts';
import { textoExtra } from '../../../comun/extras.ts';
import type { GrupoDeProducto, PasoFijo } from '../../../comun/tipos/producto.ts';
import { extrasElegidos, sinPropios, sumarOpcion } from '../../utils/catalogo/carrusel.ts';
import { sinDeOpcionesElegidas } from '../../utils/catalogo/ingredientes.ts';
import {
  cuantasElegidas,
  type Elecciones,
  indiceDePaso,
  opcionesElegidas,
  suplementoConSigno,
} from '../../utils/catalogo/pasosCarrusel.ts';
import { Boton } from '../Boton.tsx';
import type { PropsDePaso } from './PasoGrupo.tsx';
import { NotaLibre } from './PasoOpciones.tsx';
import estilos from './pasos.module.css';

interface PropsDeResumen extends PropsDePaso {
  /** Goes to the step of that index and comes back here. */
  onCambiarPaso(indice: number): void;
}

/** All that was chosen, each with the way back to its step. */
export function PasoResumen({ onCambiarPaso, ...props }: PropsDeResumen) {
  const { carrusel, elecciones } = props;
  const { producto, grupos, pasos, extrasDeIngrediente, otrosExtras } = carrusel;
  const tituloDe = (tipo: PasoFijo) => pasos.find((paso) => paso.tipo === tipo)?.titulo;
  // The spread lets one function take both the iterator of a map's values and a plain list.
  const extras = (cuales: Iterable<{ texto: string; suplemento: number }>) =>
    extrasElegidos([...cuales], elecciones.veces).map(textoExtra);

  // `cual` settles the key and the button together. A group is keyed by its id, other rows by
  // their title; without `cual`, as for the price and the note, there is no button.
  const fila = (titulo: ReactNode, contenido: ReactNode, cual?: GrupoDeProducto | PasoFijo) => {
    // -1 stands for no step. Index 0 is a real one, hence the `>= 0` below.
    const indice = cual === undefined ? -1 : indiceDePaso(carrusel, cual);
    return (
      <li key={typeof cual === 'object' ? cual.id : String(titulo)}>
        <b>{titulo}</b>
        <div>{contenido}</div>
        {indice >= 0 && <Boton onClick={() => onCambiarPaso(indice)}>Cambiar</Boton>}
      </li>
    );
  };
  // An empty list gives `false`, which React draws as nothing. Two texts A and B with the
  // separator " · " read "A · B".
  const filaDe = (titulo: ReactNode, textos: readonly string[], separador: string, paso?: PasoFijo) =>
    textos.length > 0 && fila(titulo, textos.join(separador), paso);

  // The note row shows text typed but not yet added, and blanks alone give no row. The field at
  // the end appears when there is no options step, so a note can be written in either case.
  return (
    <>
      <ul className={estilos.resumen}>
        {fila(producto.nombre, formatoEuros(producto.precio))}
        {grupos.map((grupo) => fila(grupo.nombre, <Elegido grupo={grupo} {...props} />, grupo))}
        {filaDe(
          'Quitado del menú',
          sinDeOpcionesElegidas(grupos, new Set(elecciones.elegidas.keys()), elecciones.marcadas),
          ', ',
        )}
        {filaDe(
          tituloDe('ingredientes'),
          [...sinPropios(producto, elecciones.marcadas), ...extras(extrasDeIngrediente.values())],
          ' · ',
          'ingredientes',
        )}
        {filaDe(tituloDe('extras'), extras(otrosExtras), ' · ', 'extras')}
        {filaDe(
          producto.titulos_pasos.opciones || 'Opciones',
          [...producto.opciones.filter((texto) => elecciones.marcadas.has(texto)), ...elecciones.libres],
          ' · ',
          'opciones',
        )}
        {elecciones.nota.trim() && fila('Nota', elecciones.nota.trim())}
      </ul>
      {indiceDePaso(carrusel, 'opciones') < 0 && (
        <section className={estilos.algoMas}>
          <h3>¿Algo más? Escribe una nota (opcional)</h3>
          <NotaLibre {...props} />
        </section>
      )}
    </>
  );
}

function Elegido({ grupo, ...props }: PropsDePaso & { grupo: GrupoDeProducto }) {
  const { elegidas } = props.elecciones;
  const opciones = opcionesElegidas(grupo, elegidas);
  // Comes before the test for several units: a group that allows 3 with none chosen would
  // otherwise show an empty space.
  if (!opciones.length) return <span className={estilos.nada}>Nada elegido</span>;
  if (grupo.max_selecciones > 1) return <Unidades grupo={grupo} {...props} />;
  // `filter(Boolean)` drops an empty supplement, so the option's text is left without a trailing
  // space.
  return opciones
    .map(({ texto, suplemento }) => [texto, suplementoConSigno(suplemento)].filter(Boolean).join(' '))
    .join(', ');
}

/** How many of each option, where a step allows several. */
function Unidades({ grupo, carrusel, elecciones, cambiar }: PropsDePaso & { grupo: GrupoDeProducto }) {
  const { elegidas }: Elecciones = elecciones;
  // Measured on the whole group, not on one option: with a maximum of 3 and a count of 3, the plus
  // button is disabled in all its rows.
  const lleno = cuantasElegidas(grupo, elegidas) >= grupo.max_selecciones;
  return opcionesElegidas(grupo, elegidas).map((opcion) => {
    const cuantas = elegidas.get(opcion.id) ?? 1;
    // Takes a difference, +1 or -1, not a new total. `sumarOpcion` gets the current map and its
    // result replaces `elegidas`; the other choices are copied as they are.
    const sumar = (unidades: number) =>
      cambiar({ ...elecciones, elegidas: sumarOpcion(carrusel.producto, grupo, opcion, unidades, elegidas) });
    // The supplement shown is for all the units of the option: 50 each with 3 units is shown as
    // 150.
    return (
      <div key={opcion.id} className={estilos.unidades}>
        <span>
          {opcion.texto} {suplementoConSigno(opcion.suplemento * cuantas)}
        </span>
        <Boton icono={Minus} aria-label={`Quitar una de ${opcion.texto}`} onClick={() => sumar(-1)} />
        <b>{cuantas}</b>
        <Boton
          icono={Plus}
          aria-label={`Añadir otra ${opcion.texto}`}
          disabled={lleno}
          title={lleno ? 'Ya has elegido el máximo de este paso' : undefined}
          onClick={() => sumar(1)}
        />
      </div>
    );
  });
}
