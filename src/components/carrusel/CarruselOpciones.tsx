/*
 * Walks the user through everything that can be chosen of a product and hands the result to
 * `onConfirmar`. The choices are the one source of truth: the steps, the price and the missing
 * groups are worked out again from them whenever they change, so the number of steps can vary
 * along the way. Each step component gets the same choices and a function that replaces them. The
 * position is kept apart, with a mark for steps opened from the summary, which lead back there and
 * not to the next step.
 */
import { ArrowLeft } from 'lucide-react';
import { useMemo, useState } from 'react';
import { formatoEuros } from '../../../comun/dinero.ts';
import type { ProductoCompleto } from '../../../comun/tipos/producto.ts';
import {
  type EleccionInicial,
  eleccionesDe,
  eleccionSinCambios,
  hayMarcado,
  resultado,
  resultadoSinCambios,
  SIN_ELECCIONES,
} from '../../utils/catalogo/carrusel.ts';
import {
  type Carrusel,
  calcularCarrusel,
  cuantasElegidas,
  type Elecciones,
  faltaEnPaso,
  indiceDePaso,
  type Paso,
} from '../../utils/catalogo/pasosCarrusel.ts';
import { clases } from '../../utils/clases.ts';
import type { EleccionDeMenu } from '../../utils/pedido/pedidoEnCurso.ts';
import { Boton } from '../Boton.tsx';
import { alFinal, Modal } from '../Modal.tsx';
import estilos from './CarruselOpciones.module.css';
import { PasoExtras } from './PasoExtras.tsx';
import { PasoGrupo, type PropsDePaso } from './PasoGrupo.tsx';
import { PasoIngredientes } from './PasoIngredientes.tsx';
import { PasoOpciones } from './PasoOpciones.tsx';
import { PasoResumen } from './PasoResumen.tsx';

interface PropsDeCarrusel {
  producto: ProductoCompleto;
  onConfirmar(eleccion: EleccionDeMenu): void;
  onCancelar(): void;
  /** What the button that ends it reads. */
  titulo?: string;
  /** The line being edited. */
  inicial?: EleccionInicial | null;
  /** Offers to take the product as it comes. */
  conSinCambios?: boolean;
}

/** Everything that can be chosen of a product, a step at a time. */
export function CarruselOpciones(props: PropsDeCarrusel) {
  const { producto, onConfirmar, onCancelar, titulo = 'Añadir al pedido', inicial, conSinCambios } = props;
  // Computed once, on mount, and kept as the reference for `editado`, which compares by identity.
  // Any replacement of the choices therefore counts as an edit, even one that restores the same
  // values.
  const [alAbrir] = useState(() => eleccionesDe(producto, inicial));
  const [elecciones, cambiar] = useState<Elecciones>(alAbrir);
  const carrusel = useMemo(() => calcularCarrusel(producto, elecciones), [producto, elecciones]);
  const ultimo = carrusel.pasos.length - 1;
  // An edited line opens on the last step, a new one on the first.
  const [{ indice, deResumen }, ponerSitio] = useState({ indice: inicial ? ultimo : 0, deResumen: false });
  // Choices can shorten the list under a stored index: with index 4 and the last step now at 2,
  // step 2 is shown. With no steps at all this is -1, `paso` is undefined and nothing is rendered.
  const actual = Math.min(indice, ultimo);
  const paso = carrusel.pasos[actual];
  const falta = faltaEnPaso(carrusel, paso);
  const esUltimo = actual === ultimo;
  // Holds the target within the existing steps. Unless the caller says otherwise the summary mark
  // is cleared, so ordinary moves go back to the usual order.
  const ir = (destino: number, desdeResumen = false) =>
    ponerSitio({ indice: Math.max(0, Math.min(destino, ultimo)), deResumen: desdeResumen });

  // Also runs when the dialog is accepted without the button, so it repeats the checks that
  // disable it. Before the end only the current step must be complete; on the last one every
  // mandatory group must be.
  function seguir() {
    if (!esUltimo) {
      if (!falta) ir(deResumen ? ultimo : actual + 1);
    } else if (!carrusel.faltan.length) onConfirmar(resultado(carrusel, elecciones, inicial?.invitacion));
  }

  const comoViene = eleccionSinCambios(producto, elecciones.elegidas);
  // Offered only for a new line, outside the summary, and while `hayMarcado` finds nothing in the
  // choices that this shortcut would discard.
  const sinCambios =
    conSinCambios && !inicial && paso?.tipo !== 'resumen' && !hayMarcado(elecciones, comoViene)
      ? comoViene
      : undefined;

  // Confirms at once if the product as it comes needs no further answer. Otherwise it resets the
  // choices to the unchanged ones and goes to the group still missing.
  function seguirSinCambios() {
    if (!sinCambios) return;
    if (!sinCambios.falta) {
      onConfirmar(resultadoSinCambios(producto, sinCambios));
      return;
    }
    const limpias = { ...SIN_ELECCIONES, elegidas: sinCambios.elegidas };
    cambiar(limpias);
    ponerSitio({
      indice: Math.max(0, indiceDePaso(calcularCarrusel(producto, limpias), sinCambios.falta)),
      deResumen: false,
    });
  }

  // Stays below the hooks, which have to run in the same order on every render.
  if (!paso) return null;
  // The last step shows the final action, a step opened from the summary "Listo", and the others
  // "Siguiente". It is also the button's key, so a new label mounts a new button.
  const adelante = esUltimo ? titulo : deResumen ? 'Listo' : 'Siguiente';
  const dePaso: PropsDePaso = { carrusel, elecciones, cambiar };
  // The total reads 0 for an invited line, whatever the choices cost. The shortcut without changes
  // is disabled when the group it would jump to is already on screen.
  return (
    <Modal
      ancho="mayor"
      className={ultimo > 0 ? estilos.conPasos : undefined}
      etiqueta={`${producto.nombre}: ${paso.titulo}`}
      titulo={
        <>
          {producto.nombre}
          <span className={estilos.desde}>Desde {formatoEuros(producto.precio)}</span>
        </>
      }
      acciones={ultimo > 0 && <Puntos pasos={carrusel.pasos} actual={actual} fijos={deResumen} onIr={ir} />}
      conCerrar
      conCancelar
      editado={elecciones !== alAbrir}
      alCerrar={onCancelar}
      alAceptar={seguir}
      pie={
        <>
          {actual > 0 && (
            <Boton tecla icono={ArrowLeft} onClick={() => ir(deResumen ? ultimo : actual - 1)}>
              {deResumen ? 'Volver al resumen' : 'Atrás'}
            </Boton>
          )}
          <span className={clases(alFinal, estilos.total)}>
            <span className={estilos.cuenta}>Total</span>
            <b>{formatoEuros(inicial?.invitacion ? 0 : carrusel.precio)}</b>
          </span>
          {sinCambios && (
            <Boton
              tecla
              className={estilos.sinCambios}
              disabled={sinCambios.falta !== undefined && indiceDePaso(carrusel, sinCambios.falta) === actual}
              onClick={seguirSinCambios}
            >
              Continuar sin cambios
              {sinCambios.tamano && <span className={estilos.cuenta}>{sinCambios.tamano}</span>}
            </Boton>
          )}
          <Boton
            key={adelante}
            tecla
            tono="lleno"
            className={estilos.adelante}
            disabled={esUltimo ? carrusel.faltan.length > 0 : falta !== ''}
            onClick={seguir}
          >
            {adelante}
          </Boton>
        </>
      }
    >
      {ultimo > 0 && (
        <p className={estilos.cuenta}>
          Paso {actual + 1} de {ultimo + 1}
        </p>
      )}
      <h2 className={estilos.tituloPaso}>{paso.titulo}</h2>
      <p className={estilos.ayuda}>{ayudaDe(paso, elecciones)}</p>
      {paso.grupo && <PasoGrupo key={paso.grupo.id} grupo={paso.grupo} {...dePaso} />}
      {paso.tipo === 'ingredientes' && <PasoIngredientes {...dePaso} />}
      {paso.tipo === 'extras' && <PasoExtras {...dePaso} />}
      {paso.tipo === 'opciones' && <PasoOpciones {...dePaso} />}
      {paso.tipo === 'resumen' && <PasoResumen {...dePaso} onCambiarPaso={(destino) => ir(destino, true)} />}
      {paso.tipo === 'resumen' ? (
        <Faltan carrusel={carrusel} onIr={(destino) => ir(destino, true)} />
      ) : (
        <p className={estilos.falta} aria-live="polite">
          {falta}
        </p>
      )}
    </Modal>
  );
}

/**
 * Adds the count only where several options fit: with one chosen out of three the help ends in
 * "Elegidas 1 de 3".
 */
const ayudaDe = ({ ayuda, grupo }: Paso, { elegidas }: Elecciones): string =>
  grupo && grupo.max_selecciones > 1
    ? `${ayuda} · Elegidas ${cuantasElegidas(grupo, elegidas)} de ${grupo.max_selecciones}`
    : ayuda;

interface PropsDePuntos {
  pasos: readonly Paso[];
  /**
   * Counted from zero; the labels add one.
   */
  actual: number;
  /** They only show the way. */
  fijos: boolean;
  onIr(indice: number): void;
}

/**
 * Leads backwards only. With `actual` at 2 of five steps, the first two can be tapped, the third
 * is marked as current and does nothing, and the last two are disabled. Steps without a group use
 * their type as key, which needs that type to appear only once among them.
 */
const Puntos = ({ pasos, actual, fijos, onIr }: PropsDePuntos) => (
  <ol className={estilos.puntos} aria-label={`Paso ${actual + 1} de ${pasos.length}`}>
    {pasos.map(({ tipo, titulo, grupo }, i) => (
      <li key={grupo?.id ?? tipo}>
        <button
          type="button"
          className={clases(i < actual && estilos.hecho)}
          aria-current={i === actual ? 'step' : undefined}
          aria-label={i === actual ? `${titulo} (paso actual)` : titulo}
          disabled={i > actual}
          onClick={() => i < actual && !fijos && onIr(i)}
        >
          <span>{i + 1}</span>
        </button>
      </li>
    ))}
  </ol>
);

/** The mandatory steps still without an answer, each one a touch away. */
const Faltan = ({ carrusel, onIr }: { carrusel: Carrusel; onIr(indice: number): void }) =>
  carrusel.faltan.length > 0 && (
    <p className={estilos.faltan}>
      Falta elegir:
      {carrusel.faltan.map((grupo) => (
        <Boton key={grupo.id} tono="llano" onClick={() => onIr(indiceDePaso(carrusel, grupo))}>
          {grupo.nombre}
        </Boton>
      ))}
    </p>
  );
