/*
 * Draws the lines of an order with what can be done to each: change the quantity, write a note,
 * give it away, take it off or bring it back. The list works out once what the payment, the
 * invoice and the user's permissions forbid, and passes that down to the lines. No line edits its
 * own data: each change is a call run through the shared `cambios`, and the new quantities and
 * prices arrive with the next `pedido`. Local state holds only what is unfolded, chosen or being
 * asked.
 */
import { ChevronDown, ChevronRight, Minus, Plus, Undo2, X } from 'lucide-react';
import { useState } from 'react';
import { formatoEuros } from '../../../../comun/dinero.ts';
import { pluralizar } from '../../../../comun/textos.ts';
import type { LineaAnulada, LineaPedido, TipoInvitacion } from '../../../../comun/tipos/pedido.ts';
import { Boton } from '../../../components/Boton.tsx';
import { Insignia } from '../../../components/Insignia.tsx';
import { ModalConsumoPersonal } from '../../../components/pedido/ModalConsumoPersonal.tsx';
import { SelectorTactil } from '../../../components/SelectorTactil.tsx';
import { Vacio } from '../../../components/Vacio.tsx';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarImpedimento } from '../../../utils/sesion/usarImpedimento.ts';
import { esDictada, nombreDeLinea, notasEntreParentesis } from '../textosPedido.ts';
import { preguntarSiQuitar } from './devolucion.ts';
import estilos from './LineasDePedido.module.css';
import { NotaDeLinea } from './NotaDeLinea.tsx';
import type { PropsDeBloque } from './usarCambios.ts';

/** The order's lines, and below them those that were taken off and can come back. */
export function LineasDePedido(bloque: PropsDeBloque) {
  const { id, items, items_anulados, estado_pago, factura } = bloque.pedido;
  const pagado = estado_pago === 'pagado';
  // All three must hold: the order is paid, its invoice has been sent, and it is not `propia`. An
  // unpaid order is never closed by its invoice here. When true, the buttons that lower or remove
  // a line are disabled.
  const facturadoFuera = pagado && factura?.estado === 'enviado' && !factura.propia;
  // Asked once for the order, with 0 as the line's id, and the answer is shared by the lines. A
  // hook must not be called inside the `map` below, where the number of calls would change with
  // the lines.
  const sinQuitar = usarImpedimento('DELETE', `/api/pedidos/${id}/items/0`);
  const sinInvitar = usarImpedimento('POST', `/api/pedidos/${id}/items/0/invitacion`);
  return (
    <>
      <ul>
        {items.map((linea) => (
          <Linea key={linea.id} {...{ linea, pagado, facturadoFuera, sinQuitar, sinInvitar }} {...bloque} />
        ))}
        {items_anulados.map((linea) => (
          <Anulada key={`anulada ${linea.id}`} linea={linea} {...bloque} />
        ))}
      </ul>
      {items.length > 0 && facturadoFuera && (
        <p className={estilos.porque}>Ya está facturado: no se puede quitar nada de lo cobrado.</p>
      )}
      {items.length > 0 && sinQuitar && !facturadoFuera && (
        <p className={estilos.porque}>
          Quitar una línea{sinInvitar && !pagado && ' o invitar'}: {sinQuitar.toLowerCase()}.
        </p>
      )}
      {items.length === 0 && (
        <Vacio className={estilos.vacio}>
          {items_anulados.length
            ? 'Todos los productos están anulados.'
            : 'Este pedido ya no tiene productos.'}
        </Vacio>
      )}
    </>
  );
}

interface PropsDeLinea extends PropsDeBloque {
  linea: LineaPedido;
  /** What is added would not be charged. */
  pagado: boolean;
  /** Paid, with an invoice that nobody here can correct. */
  facturadoFuera: boolean;
  /** Why the user may not take the line off; lowering its last unit counts as that. */
  sinQuitar?: string | undefined;
  /**
   * Why the user may not give the line away; it also stops taking a gift back and adding units to
   * one.
   */
  sinInvitar: string | undefined;
}

/**
 * Counts from 1: `hasta(3)` gives [1, 2, 3]. It numbers the unit rows as well as the choices of
 * how many units to give away.
 */
const hasta = (ultimo: number): number[] => Array.from({ length: ultimo }, (_, i) => i + 1);

/**
 * One live line. With several units it can be unfolded into a row for each, and the note field
 * above then speaks for all of them; with one unit the name is plain text and there is nothing to
 * unfold.
 */
function Linea({ pedido, cambios, linea, pagado, facturadoFuera, sinQuitar, sinInvitar }: PropsDeLinea) {
  const { id, cantidad, ingredientes } = linea;
  const { ocupado, cambiar, guardarAlSalir } = cambios;
  // Stays true if the quantity drops to 1, so the unit rows also check `varias`; they show again
  // if a unit is added.
  const [desplegada, desplegar] = useState(false);
  const varias = cantidad > 1;
  // A dictated line shows its price and note, but neither product name nor ingredients, and it
  // cannot be given away.
  const dictada = esDictada(linea);
  // More of a gift is one more gift.
  const sinSumar = pagado || Boolean(linea.invitacion_tipo && sinInvitar);
  // Sends the quantity on show beside the change, not the new total: taking one from 3 sends 3 and
  // -1.
  const sumar = (unidades: number) =>
    cambiar(() => clienteApi.sumarUnidades(pedido.id, id, cantidad, unidades));
  /** What was paid in parts is refused, and the server says what to do first. */
  const sePuedeQuitar = async (unidades: number) =>
    !pagado || pedido.cobros.length > 0 || (await preguntarSiQuitar(pedido, linea, unidades));
  // Also used by the unit rows. On a paid order without part payments the user is asked first, and
  // a no ends here without any call.
  const quitarUna = async () => (await sePuedeQuitar(1)) && sumar(-1);
  const nombre = (
    <>
      {!dictada && <b>{linea.producto_nombre}</b>} <Precio linea={linea} />
      {!dictada && ingredientes.length > 0 && <small>{ingredientes.join(', ')}</small>}
    </>
  );
  return (
    <li className={estilos.linea} aria-label={nombreDeLinea(linea)}>
      <div className={estilos.cuenta}>
        <Boton
          icono={Minus}
          delicado
          aria-label="Quitar uno"
          disabled={ocupado || facturadoFuera || (!varias && Boolean(sinQuitar))}
          onClick={quitarUna}
        />
        <b>{cantidad}</b>
        <Boton icono={Plus} aria-label="Añadir uno" disabled={ocupado || sinSumar} onClick={() => sumar(1)} />
      </div>
      {varias ? (
        <button
          type="button"
          className={estilos.nombre}
          aria-expanded={desplegada}
          onClick={() => desplegar(!desplegada)}
        >
          <span>{nombre}</span>
          {desplegada ? <ChevronDown aria-hidden /> : <ChevronRight aria-hidden />}
        </button>
      ) : (
        <p className={estilos.nombre}>
          <span>{nombre}</span>
        </p>
      )}
      <NotaDeLinea
        linea={linea}
        vacia={varias ? `nota para las ${cantidad} (o abre para poner distintas)` : undefined}
        onGuardar={(nota) => guardarAlSalir(() => clienteApi.actualizarNotasItem(pedido.id, id, nota))}
      />
      <div className={estilos.invitacion}>
        {!dictada && <Invitacion {...{ pedido, cambios, linea, pagado, sinInvitar }} />}
      </div>
      <Boton
        tono="llano"
        icono={X}
        delicado
        aria-label="Quitar esta línea"
        disabled={ocupado || facturadoFuera || Boolean(sinQuitar)}
        onClick={async () =>
          (await sePuedeQuitar(cantidad)) && cambiar(() => clienteApi.eliminarItemPedido(pedido.id, id))
        }
      />
      {varias &&
        desplegada &&
        hasta(cantidad).map((unidad) => (
          <div key={unidad} className={estilos.unidad}>
            Unidad {unidad}
            <NotaDeLinea
              linea={linea}
              onGuardar={(nota) => guardarAlSalir(() => clienteApi.actualizarNotaUnidad(pedido.id, id, nota))}
            />
            <Boton
              tono="llano"
              icono={X}
              delicado
              aria-label="Quitar esta unidad"
              disabled={ocupado || facturadoFuera}
              onClick={quitarUna}
            />
          </div>
        ))}
    </li>
  );
}

/**
 * The price of one unit, not multiplied by the quantity. A gift shows zero and what it was worth,
 * so a line with an original price of 250 shows the formats of 0 and 250. Otherwise the price
 * before discount goes first, struck through, unless it is null.
 */
function Precio({ linea }: { linea: LineaPedido }) {
  const { invitacion_tipo, precio_original, precio_sin_dto, precio_unitario } = linea;
  return (
    <span className={estilos.precio}>
      {invitacion_tipo ? (
        `${formatoEuros(0)} (valía ${formatoEuros(precio_original)})`
      ) : (
        <>
          {precio_sin_dto !== null && <s>{formatoEuros(precio_sin_dto)}</s>} {formatoEuros(precio_unitario)}
        </>
      )}
    </span>
  );
}

/** Giving a line away, whole or some of its units; the server asks for the PIN. */
function Invitacion({
  pedido,
  cambios: { ocupado, cambiar },
  linea,
  pagado,
  sinInvitar,
}: Omit<PropsDeLinea, 'facturadoFuera'>) {
  // Infinity means that nobody has chosen yet, so that the whole line is given, however many units
  // it comes to have.
  const [elegidas, elegir] = useState(Number.POSITIVE_INFINITY);
  const [conConsumo, preguntarConsumo] = useState(false);
  // Capped at render because the line can shrink after the choice: an untouched line of 3 gives 3,
  // and a choice of 2 becomes 1 when one unit is left.
  const cantidad = Math.min(elegidas, linea.cantidad);
  // Closes giving and taking back, but not the button for personal consumption: its dialog also
  // offers a discount, which is another call, and is told through `sinCoste0` why the free option
  // is barred.
  const cerrado = ocupado || Boolean(sinInvitar);
  // Null takes the gift off: the body is then empty, and the number of units chosen plays no part.
  const invitar = (tipo: TipoInvitacion | null) =>
    cambiar(() => clienteApi.invitarLineaPedido(pedido.id, linea.id, tipo ? { tipo, cantidad } : {}));

  // A line that is already a gift offers only the way back, and not even that once it is paid. The
  // hooks stand above this return because they must run in the same order on every render.
  if (linea.invitacion_tipo) {
    return (
      <>
        <Insignia tono="acento">
          {linea.invitacion_tipo === 'consumo_personal' ? 'Consumo personal' : 'Invitación'}
        </Insignia>
        {!pagado && (
          <Boton delicado disabled={cerrado} onClick={() => invitar(null)}>
            Quitar
          </Boton>
        )}
      </>
    );
  }
  // After payment no gift can be started, though the badge of an earlier one is still shown by the
  // branch above.
  if (pagado) return null;
  return (
    <>
      {linea.cantidad > 1 && !sinInvitar && (
        <SelectorTactil
          ariaLabel="Unidades a invitar"
          value={cantidad}
          opciones={hasta(linea.cantidad).map((n) => ({
            value: n,
            label: pluralizar(n, 'ud.', 'uds.'),
          }))}
          onChange={elegir}
        />
      )}
      <Boton delicado disabled={cerrado} onClick={() => invitar('invitacion')}>
        Invitar
      </Boton>
      <Boton className={estilos.consumo} disabled={ocupado} onClick={() => preguntarConsumo(true)}>
        Consumo personal
      </Boton>
      {conConsumo && (
        <ModalConsumoPersonal
          producto={linea.producto_nombre}
          conDescuento={Boolean(pedido.descuento_personal)}
          ocupado={ocupado}
          sinCoste0={sinInvitar}
          onCoste0={() => {
            // The question closes at once, without waiting for the answer of the call.
            preguntarConsumo(false);
            void invitar('consumo_personal');
          }}
          onDescuento={(activo) => {
            // Unlike the gift, this is set on the whole order: it sends the order's id and no
            // line, and `activo` says whether the discount goes on or off.
            preguntarConsumo(false);
            void cambiar(() => clienteApi.ponerConsumoPersonal(pedido.id, activo));
          }}
          onCancelar={() => preguntarConsumo(false)}
        />
      )}
    </>
  );
}

/**
 * A line that was taken off, struck through, with its quantity only if above 1. It can be brought
 * back until the order is paid, which is also when adding stops. A dictated line shows its note as
 * it is, others show it in parentheses.
 */
const Anulada = ({ pedido, cambios, linea }: PropsDeBloque & { linea: LineaAnulada }) => (
  <li className={estilos.anulada}>
    <s>
      {linea.cantidad > 1 && `${linea.cantidad} × `}
      {linea.producto_nombre}
    </s>
    <Insignia tono="mal">ANULADO</Insignia>
    <small>{esDictada(linea) ? linea.notas : notasEntreParentesis(linea.notas)}</small>
    <Boton
      icono={Undo2}
      title="Volver a poner este producto en el pedido"
      disabled={cambios.ocupado || pedido.estado_pago === 'pagado'}
      onClick={() => cambios.cambiar(() => clienteApi.rescatarItemAnulado(pedido.id, linea.id))}
    >
      Rescatar
    </Boton>
  </li>
);
