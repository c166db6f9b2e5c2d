// What is written on the drivers' sheets and on the till's summary and cash tickets.
import { numeroDePedido } from '../../../comun/numeroDePedido.ts';
import { indicacionesDe } from '../../../comun/observaciones.ts';
import type { MovimientoDetallado, ResumenDeDias } from '../../../comun/tipos/caja.ts';
import type { LineaTicket } from '../../../comun/tipos/impresion.ts';
import type { PedidoListado } from '../../../comun/tipos/pedido.ts';
import type { PedidoLiquidado, Propinas } from '../../../comun/tipos/reparto.ts';
import { nowUtc } from '../../utils/fechas.ts';
import {
  cabecera,
  centrada,
  DOBLE,
  envolverTicket,
  eur,
  fechaHora,
  fuerte,
  lineas,
  lr,
  SEPARADOR,
  titular,
} from './lineasTicket.ts';

const FIRMA = '_'.repeat(24);

/**
 * Null and any unknown value read as not collected, so a new payment method needs its own case
 * here.
 */
const etiquetaMetodo = (metodo: string | null): string =>
  metodo === 'tarjeta' ? 'Tarjeta' : metodo === 'efectivo' ? 'Efectivo' : 'Sin cobrar';

// ---- Route sheet

interface HojaRuta {
  local: string;
  repartidor: string;
  salida: string | null;
  pedidos: PedidoDeRuta[];
}

type PedidoDeRuta = Pick<
  PedidoListado,
  | 'id'
  | 'numero_dia'
  | 'total'
  | 'pendiente'
  | 'direccion'
  | 'cliente'
  | 'estado_pago'
  | 'paga_con'
  | 'origen'
  | 'notas'
>;

const pagado = (pedido: Pick<PedidoListado, 'estado_pago'>): boolean => pedido.estado_pago === 'pagado';

/** Of an order paid in part it tells the rest: the customer would otherwise pay that part twice. */
function estadoCobro(pedido: PedidoDeRuta): string {
  // This has to come first: a paid order with pendiente 0 is also below its total and would
  // otherwise print as a debt of 0,00 EUR.
  if (pagado(pedido)) return 'Ya pagado';
  // The amount is left out when everything is owed, since the order line above already shows the
  // total. With 1850 owed of 2350 it adds 18,50 EUR.
  return `Pendiente de cobro${pedido.pendiente < pedido.total ? `: ${eur(pedido.pendiente)}` : ''}`;
}

export function lineasHojaRuta({ local, repartidor, salida, pedidos }: HojaRuta): LineaTicket[] {
  // Adds what is still owed, not the totals, and does not look at estado_pago, so a paid order
  // must arrive with pendiente 0.
  const pendiente = pedidos.reduce((suma, pedido) => suma + pedido.pendiente, 0);
  return [
    ...cabecera(local, 'HOJA DE RUTA'),
    ...lineas(
      `Repartidor: ${repartidor}`,
      `Salida: ${fechaHora(salida)}`,
      `Pedidos: ${pedidos.length}`,
      SEPARADOR,
    ),
    ...pedidos.flatMap(lineasDeParada),
    fuerte(lr('PENDIENTE DE COBRO', eur(pendiente))),
    ...lineas(DOBLE),
  ];
}

/**
 * Goes straight to flatMap, so the second parameter is the zero-based index and the list order
 * gives the stop numbers.
 */
function lineasDeParada(pedido: PedidoDeRuta, indice: number): LineaTicket[] {
  // The change is counted against pendiente: 2000 for a debt of 1850 gives 150. Paying with less
  // than is owed is held at 0 instead of going negative, and the line is skipped if the order is
  // paid or paga_con is null or 0.
  const { total, pendiente, direccion, cliente, paga_con: pagaCon } = pedido;
  // Drops a missing name or phone together with the dash; an order without a customer leaves
  // nothing to join.
  const contacto = [cliente?.nombre, cliente?.telefono].filter(Boolean).join(' - ');
  // The driver takes the change along.
  const cambio =
    !pagado(pedido) && pagaCon
      ? lineas(`   Paga con ${eur(pagaCon)} (cambio ${eur(Math.max(0, pagaCon - pendiente))})`)
      : [];
  return [
    fuerte(lr(`${indice + 1}. Pedido ${numeroDePedido(pedido)}`, eur(total))),
    ...lineas(
      ...envolverTicket(direccion || '(sin dirección)', 3),
      ...envolverTicket(contacto, 3),
      ...envolverTicket(indicacionesDe(pedido), 3),
    ),
    { texto: `   ${estadoCobro(pedido)}`, negrita: !pagado(pedido) },
    ...cambio,
    ...lineas(SEPARADOR),
  ];
}

// ---- Settlement of a driver's shift

export interface Liquidacion {
  local: string;
  repartidor: string;
  desde: string | null;
  hasta: string;
  pedidos: PedidoDeHoja[];
  /**
   * Cents to hand over for the orders, without the float. It is printed as received and not
   * checked against pedidos.
   */
  efectivoTotal: number;
  /** Change money given at the start of the shift. */
  fondo?: number;
  /**
   * Shown apart and added to no other amount. Null, absent or a total of 0 prints nothing.
   */
  propinas?: Propinas | null;
}

type PedidoDeHoja = Omit<
  PedidoLiquidado,
  'estado' | 'estado_pago' | 'hora_salida' | 'hora_vuelta' | 'estimado'
>;

export function lineasLiquidacion(liquidacion: Liquidacion): LineaTicket[] {
  // The default covers only an absent fondo, which then takes the same path as 0: no float line
  // and no second total.
  const { local, repartidor, desde, hasta, pedidos, efectivoTotal, fondo = 0, propinas } = liquidacion;
  // With efectivoTotal 3200 and fondo 2000 the second total is 5200. Each kind of tip gets its
  // line only above 0: the cash ones are marked as already with the driver, the card ones as still
  // to be paid to him.
  return [
    ...cabecera(local, 'LIQUIDACION DE TURNO'),
    ...lineas(
      `Repartidor: ${repartidor}`,
      `Desde: ${fechaHora(desde)}`,
      `Hasta: ${fechaHora(hasta)}`,
      `Pedidos del turno: ${pedidos.length}`,
      SEPARADOR,
      ...pedidos.flatMap(textosDeLiquidado),
      SEPARADOR,
    ),
    fuerte(lr('EFECTIVO A ENTREGAR', eur(efectivoTotal))),
    ...(fondo > 0
      ? [
          ...lineas(lr('Fondo inicial', eur(fondo))),
          fuerte(lr('TOTAL A ENTREGAR (con fondo)', eur(efectivoTotal + fondo))),
        ]
      : []),
    ...lineas(
      ...(propinas && propinas.total > 0
        ? [
            lr('Propinas', eur(propinas.total)),
            ...(propinas.efectivo > 0 ? [lr('  en efectivo (las tiene)', eur(propinas.efectivo))] : []),
            ...(propinas.tarjeta > 0 ? [lr('  con tarjeta (a pagarle)', eur(propinas.tarjeta))] : []),
          ]
        : []),
      DOBLE,
      '',
      'Firma repartidor:',
      '',
      FIRMA,
    ),
  ];
}

function textosDeLiquidado(pedido: PedidoDeHoja): string[] {
  const { total, direccion, efectivo, efectivo_recibido: dio, efectivo_cambio } = pedido;
  // The line with the money given needs both efectivo and an amount other than null or 0, so a
  // card order shows no change.
  return [
    lr(`Pedido ${numeroDePedido(pedido)}`, eur(total)),
    ...envolverTicket(direccion ?? '', 2),
    `  ${comoSeCobro(pedido)}`,
    ...(efectivo && dio ? [`  Dio ${eur(dio)} - cambio ${eur(efectivo_cambio)}`] : []),
  ];
}

/**
 * a_entregar falls back on total, which must stay before it in the pattern because a default can
 * only read names already bound.
 */
function comoSeCobro({ total, efectivo, a_entregar = total, metodo_pago }: PedidoDeHoja): string {
  if (efectivo) return a_entregar === total ? 'Efectivo' : `Efectivo: ${eur(a_entregar)}`;
  // Cash on an order not marked efectivo was taken at the till, so it is told apart from the cash
  // the driver carries.
  return metodo_pago === 'efectivo' ? 'Cobrado en caja' : etiquetaMetodo(metodo_pago);
}

// ---- Money collected in some days

export function lineasResumenCaja(
  local: string,
  { filtros, resumen }: Pick<ResumenDeDias, 'filtros' | 'resumen'>,
): LineaTicket[] {
  const { desde, hasta, metodo, origen, repartidorNombre } = filtros;
  // A filter that is not set leaves no line, so an unfiltered summary shows just its period. Any
  // origen other than 'reparto' reads as Local. The amounts, the total among them, come already
  // worked out in resumen.
  return [
    ...cabecera(local, 'RESUMEN DE CAJA'),
    ...lineas(
      `Periodo: ${desde === hasta ? desde : `${desde} a ${hasta}`}`,
      ...(metodo ? [`Metodo: ${etiquetaMetodo(metodo)}`] : []),
      ...(origen ? [`Origen: ${origen === 'reparto' ? 'Reparto' : 'Local'}`] : []),
      ...(repartidorNombre ? [`Repartidor: ${repartidorNombre}`] : []),
      SEPARADOR,
      lr('Efectivo en local', eur(resumen.efectivoLocal)),
      lr('Efectivo repartidores', eur(resumen.efectivoReparto)),
      ...resumen.efectivoPorRepartidor.map(({ nombre, pedidos, total }) =>
        lr(`  ${nombre} (${pedidos})`, eur(total)),
      ),
      lr('Tarjeta local', eur(resumen.tarjetaLocal)),
      lr('Tarjeta reparto', eur(resumen.tarjetaReparto)),
      SEPARADOR,
    ),
    fuerte(lr('TOTAL', eur(resumen.total))),
    ...lineas(`Pedidos: ${resumen.pedidos}`, DOBLE),
  ];
}

// ---- Cash in or out, with room for two signatures

interface TicketDeMovimiento {
  local: { nombre: string; nif: string; direccion: string };
  movimiento: MovimientoDetallado;
  cajaNombre: string;
  equipoNombre: string;
  impreso?: string;
}

export function lineasMovimientoCaja(ticket: TicketDeMovimiento): LineaTicket[] {
  const { local, movimiento, cajaNombre, equipoNombre, impreso = nowUtc() } = ticket;
  const { tipo, proveedor, cierre } = movimiento;
  const esEntrada = tipo === 'entrada';
  const conRepartidor = movimiento.repartidor_id !== null;
  const esEntrega = esEntrada && conRepartidor;
  // With a driver the user just records the movement, whichever way the money goes; otherwise the
  // user is named as the one who puts it in or takes it out.
  const quien = conRepartidor ? 'Lo anota' : esEntrada ? 'Mete el dinero' : 'Saca el dinero';
  // Supplier lines depend on proveedor_nombre, and its tax number and phone then drop out one by
  // one if missing. Only a handover carries the note that its money is already in the cash sales
  // and must not be added again. Both signatures come from one list, so they get the same room.
  return [
    centrada(DOBLE),
    ...envolverTicket(local.nombre || 'Tavol').map(titular),
    ...campo('NIF/CIF', local.nif).map(centrada),
    ...envolverTicket(local.direccion).map(centrada),
    titular(esEntrega ? 'ENTREGA DE REPARTIDOR' : esEntrada ? 'ENTRADA DE CAJA' : 'SALIDA DE CAJA'),
    centrada(DOBLE),
    ...lineas(
      ...campo('Movimiento nº', movimiento.id),
      ...campo('Fecha', fechaHora(movimiento.created_at)),
      ...campo('Caja', cajaNombre),
      ...campo('Equipo', equipoNombre),
      SEPARADOR,
      ...campo('Concepto', movimiento.concepto),
      ...(movimiento.proveedor_nombre
        ? [
            ...campo('Proveedor', movimiento.proveedor_nombre),
            ...campo('NIF/CIF proveedor', proveedor?.nif),
            ...campo('Tel. proveedor', proveedor?.telefono),
          ]
        : []),
      ...campo('Repartidor', movimiento.repartidor_nombre),
      ...campo(quien, movimiento.usuario_nombre),
      ...campo('Nota', movimiento.nota),
      ...(movimiento.origen === 'cajon' ? ['Anotado al abrir el cajón'] : []),
      ...(esEntrega
        ? envolverTicket('Ya está dentro de las ventas en efectivo: no suma al efectivo esperado')
        : []),
      ...campo(
        'Estado',
        cierre ? `cierre de caja nº ${cierre.id} (${fechaHora(cierre.hasta)})` : 'caja sin cerrar',
      ),
      SEPARADOR,
    ),
    fuerte(lr('IMPORTE', eur(movimiento.importe))),
    ...lineas(
      DOBLE,
      ...['Firma de quien entrega:', 'Firma de quien recibe:'].flatMap((firma) => ['', firma, '', '', FIRMA]),
      '',
      `Impreso: ${fechaHora(impreso)}`,
    ),
  ];
}

/**
 * Gives an array so that callers can spread it: nothing in it for null, undefined, an empty text
 * or 0, and several entries when the text wraps.
 */
const campo = (etiqueta: string, valor: string | number | null | undefined): string[] =>
  valor ? envolverTicket(`${etiqueta}: ${valor}`) : [];
