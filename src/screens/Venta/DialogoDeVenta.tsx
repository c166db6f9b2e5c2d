/*
 * Draws the one dialog open over the sale and sends its answer on: to the waiter, the order store
 * or the parent's callbacks. The tipo of the question chooses the dialog, and a lineaId ties it to
 * a line of the order. Answers pass through con, which closes the question first, while cancelling
 * only calls onCerrar.
 */
import type { TipoInvitacion } from '../../../comun/tipos/pedido.ts';
import type { ProductoCompleto } from '../../../comun/tipos/producto.ts';
import { CarruselOpciones } from '../../components/carrusel/CarruselOpciones.tsx';
import { ModalArticuloLibre } from '../../components/pedido/ModalArticuloLibre.tsx';
import { ModalConsumoPersonal } from '../../components/pedido/ModalConsumoPersonal.tsx';
import { almacenPedido, ponerCampo } from '../../utils/pedido/almacenPedido.ts';
import {
  anadirConOpciones,
  anadirLibre,
  cambiarEleccion,
  type LineaEnCurso,
  type PedidoEnCurso,
} from '../../utils/pedido/pedidoEnCurso.ts';
import { ElegirCamarero } from './ElegirCamarero.tsx';
import type { CamareroActivo } from './usarCamarero.ts';

/** What is being asked about a product or a line, one thing at a time. */
export type Dialogo =
  | { tipo: 'camarero'; producto?: ProductoCompleto }
  | { tipo: 'opciones'; producto: ProductoCompleto }
  | { tipo: 'libre'; producto: ProductoCompleto }
  | { tipo: 'editar' | 'consumo'; lineaId: string };

interface PropsDeDialogo {
  dialogo: Dialogo;
  pedido: PedidoEnCurso;
  deCamarero: CamareroActivo;
  onAnadir(producto: ProductoCompleto): void;
  onInvitar(lineaId: string, tipo: TipoInvitacion): unknown;
  onCerrar(): void;
}

const { poner } = almacenPedido;

export function DialogoDeVenta(props: PropsDeDialogo) {
  const { dialogo, pedido, onCerrar } = props;
  /** The answer ends the question. */
  const con: Con =
    (responder) =>
    (...datos) => {
      // Closing comes first because the answer may open another question: a waiter chosen for a
      // product with options leads to the options dialog, which a later onCerrar would close at
      // once.
      onCerrar();
      responder(...datos);
    };
  if (dialogo.tipo === 'camarero')
    return <PreguntaCamarero {...props} producto={dialogo.producto} con={con} />;
  if ('lineaId' in dialogo) {
    const linea = pedido.items.find(({ lineaId }) => lineaId === dialogo.lineaId);
    // A line no longer in the order draws nothing.
    if (!linea) return null;
    // The two answers about staff differ in reach: onCoste0 treats this line alone, while
    // onDescuento sets a field of the whole order.
    return dialogo.tipo === 'editar' ? (
      <Edicion linea={linea} con={con} onCancelar={onCerrar} />
    ) : (
      <ModalConsumoPersonal
        producto={linea.producto.nombre}
        conDescuento={pedido.descuentoPersonal}
        onCoste0={con(() => props.onInvitar(linea.lineaId, 'consumo_personal'))}
        onDescuento={con(ponerCampo('descuentoPersonal'))}
        onCancelar={onCerrar}
      />
    );
  }
  // Just opciones and libre are left here. Both carry the product itself, as it is not added until
  // they are confirmed.
  const { producto } = dialogo;
  return dialogo.tipo === 'opciones' ? (
    <CarruselOpciones
      producto={producto}
      conSinCambios
      onConfirmar={con((eleccion) => poner(anadirConOpciones(producto, eleccion)))}
      onCancelar={onCerrar}
    />
  ) : (
    <ModalArticuloLibre
      producto={producto}
      onConfirmar={con(({ texto, precio }) => poner(anadirLibre(producto, texto, precio)))}
      onCancelar={onCerrar}
    />
  );
}

/**
 * D is taken from the answer's own parameters, so each dialog's callback keeps its types; what the
 * answer returns is dropped.
 */
type Con = <D extends unknown[]>(responder: (...datos: D) => unknown) => (...datos: D) => void;

/**
 * With a producto the question came from touching it; without one the waiter is just being chosen
 * or changed.
 */
function PreguntaCamarero({
  producto,
  deCamarero: { camareros, camarero, camareroId, elegir },
  con,
  onAnadir,
  onCerrar,
}: PropsDeDialogo & { producto: ProductoCompleto | undefined; con: Con }) {
  const titulo = producto
    ? '¿Quién eres? Se queda guardado'
    : camarero
      ? 'Cambiar de camarero'
      : '¿Quién eres?';
  return (
    <ElegirCamarero
      titulo={titulo}
      camareros={camareros}
      elegido={camareroId}
      onElegir={con((id) => {
        // The waiter is set before the waiting product is added, which saves a second touch.
        elegir(id);
        if (producto) onAnadir(producto);
      })}
      onCancelar={onCerrar}
    />
  );
}

/**
 * A line without menu has no choices to edit and draws nothing. The note and the treat lie outside
 * menu, so they are put in beside it for the carousel to start from.
 */
const Edicion = ({ linea, con, onCancelar }: { linea: LineaEnCurso; con: Con; onCancelar(): void }) =>
  linea.menu && (
    <CarruselOpciones
      producto={linea.producto}
      titulo="Guardar cambios"
      inicial={{ ...linea.menu, nota: linea.nota, invitacion: linea.invitacion }}
      onConfirmar={con((eleccion) => poner(cambiarEleccion(linea.lineaId, eleccion)))}
      onCancelar={onCancelar}
    />
  );
