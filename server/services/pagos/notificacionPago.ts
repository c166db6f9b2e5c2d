// What the bank's notice does to an order. Money that was taken is booked once, as far as the order can take it.
import { eurosTexto } from '../../../comun/dinero.ts';
import type { PagoDiscrepante } from '../../../comun/tipos/pago.ts';
import type { FilaPedido } from '../../../comun/tipos/pedido.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { leerJson } from '../../utils/json.ts';
import { type FilaPago, registrarCobroDePago } from '../caja/cobrosQr.ts';
import { estadoCuenta, tieneCobros } from '../caja/cuentaPedido.ts';
import { obtenerUltimoCierre, unaCaja } from '../caja/periodosCaja.ts';
import { registrarCobro } from '../caja/registrarCobro.ts';
import { aplicarCobro } from '../caja/reglaPago.ts';
import { entregarSiYaCobrado } from '../pedidos/cambios/estadosPedido.ts';
import { marcarPagoBorrado } from './enlaceBorrado.ts';
import { estaAutorizado, type Notificacion } from './redsys.ts';

interface Anotacion {
  /** `desconocida`: no payment has that order number. `repetida`: told before, so nothing changes. */
  tipo: 'desconocida' | 'denegada' | 'cobrada' | 'repetida' | 'rechazada';
  /** The payment that the gateway authorised, unless the order refused it. */
  pago?: FilaPago;
  repartidorId?: number | null;
  /** The order became paid with it. */
  liquidada?: boolean;
  discrepancia?: PagoDiscrepante | null;
  /** Why the order refused the money. */
  error?: Error;
}

/** The payment's state stays even when the order refuses the money: it was taken all the same. */
export function anotarNotificacion(db: Base, { order, parametros }: Notificacion): Anotacion {
  return transaccion(db, () => {
    const pago = pagoDeReferencia(db, order);
    if (!pago) {
      const borrado = estaAutorizado(parametros) && marcarPagoBorrado(db, order, JSON.stringify(parametros));
      return { tipo: 'desconocida', discrepancia: borrado || null };
    }
    const yaCobrado = pago.estado === 'autorizado' ? ordenDe(pago) : null;
    if (!estaAutorizado(parametros)) {
      // One page of a part says nothing about the money taken on another, nor about the page open now.
      if (order === (yaCobrado ?? pago.referencia_externa)) {
        guardarEstado(db, pago.id, 'denegado', parametros);
      }
      return { tipo: 'denegada' };
    }
    if (yaCobrado === order) return repetida(db, pago);
    // The customer paid on two pages of the same part: that is money twice, and each has its own row.
    const suyo = yaCobrado === null ? pago : duplicar(db, pago, order);
    guardarEstado(db, suyo.id, 'autorizado', parametros);
    return cobrar(db, suyo);
  });
}

function pagoDeReferencia(db: Base, order: string): FilaPago | undefined {
  return db.sql.get<FilaPago>`SELECT * FROM pagos WHERE id = coalesce(
    (SELECT pago_id FROM pagos_referencias WHERE referencia = ${order}),
    (SELECT max(id) FROM pagos WHERE referencia_externa = ${order}))`;
}

const guardarEstado = (
  db: Base,
  pagoId: number,
  estado: FilaPago['estado'],
  parametros: Notificacion['parametros'],
): unknown =>
  db.sql.run`UPDATE pagos SET estado = ${estado}, raw_response = ${JSON.stringify(parametros)},
    updated_at = datetime('now') WHERE id = ${pagoId}`;

/** The order number that the payment's last notice carried. */
const ordenDe = ({ raw_response }: FilaPago): string =>
  String(leerJson<{ Ds_Order?: unknown }>(raw_response)?.Ds_Order);

function duplicar(db: Base, pago: FilaPago, order: string): FilaPago {
  const copia = db.sql.get<FilaPago>`INSERT INTO pagos (pedido_id, importe, referencia_externa, parcial,
      detalle_json, comensal)
    VALUES (${pago.pedido_id}, ${pago.importe}, ${order}, ${pago.parcial}, ${pago.detalle_json}, ${pago.comensal})
    RETURNING *` as FilaPago;
  db.sql.run`UPDATE pagos_referencias SET pago_id = ${copia.id} WHERE referencia = ${order}`;
  return copia;
}

const leerPedido = (db: Base, pago: FilaPago): FilaPedido =>
  db.sql.get<FilaPedido>`SELECT * FROM pedidos WHERE id = ${pago.pedido_id}` as FilaPedido;

/** The first notice decided: what the order refused then, and was given back, is not booked by a later one. */
function repetida(db: Base, pago: FilaPago): Anotacion {
  const { estado_pago, repartidor_id: repartidorId } = leerPedido(db, pago);
  const anotado = db.sql.get`SELECT 1 FROM cobros_pedido WHERE pago_id = ${pago.id}`;
  if (anotado || estado_pago === 'pagado') return { tipo: 'repetida', pago, repartidorId };
  return { tipo: 'rechazada', error: fallo('El pedido no admitió ese pago', 409) };
}

function cobrar(db: Base, pago: FilaPago): Anotacion {
  const pedido = leerPedido(db, pago);
  const motivo = motivoDeDiscrepancia(db, pedido, pago);
  const discrepancia = motivo
    ? { pedido_id: pedido.id, numero_dia: pedido.numero_dia, importe: pago.importe, motivo }
    : null;
  try {
    const liquidada = transaccion(db, () => {
      const nuevo = registrar(db, pedido, pago);
      entregarSiYaCobrado(db, pedido.id);
      return nuevo;
    });
    const { repartidor_id: repartidorId } = pedido;
    return { tipo: 'cobrada', pago, repartidorId, liquidada, discrepancia };
  } catch (error) {
    // A failure that is no refusal undoes everything: the bank tells it again.
    if (!(error as { status?: number }).status) throw error;
    return { tipo: 'rechazada', error: error as Error, discrepancia };
  }
}

/** True when the order became paid with it. */
function registrar(db: Base, pedido: FilaPedido, pago: FilaPago): boolean {
  const { id, estado_pago } = pedido;
  const entero = cubre(pago.importe, pedido);
  if (estado_pago === 'pagado') {
    // Less than the order does not change how all of it was paid.
    if (!entero) return false;
  } else if (pago.parcial) {
    return registrarCobroDePago(db, pago).liquidada;
  } else if (!entero || tieneCobros(db, id)) {
    return registrarCobro(db, id, {
      importe: pago.importe,
      metodo: 'tarjeta',
      origen: 'redsys',
      pagoId: pago.id,
      comensal: 'Pago con QR',
    }).liquidada;
  }
  return aplicarCobro(db, id, { redsysConfirmado: true }).nuevo;
}

const cubre = (importe: number, { total }: FilaPedido): boolean => importe >= total;

function motivoDeDiscrepancia(db: Base, pedido: FilaPedido, { id, importe }: FilaPago): string | null {
  const { pendiente } = estadoCuenta(db, pedido);
  if (pedido.estado === 'cancelado') {
    return 'El pedido estaba cancelado cuando llegó el pago con tarjeta: hay que devolverlo al cliente';
  }
  if (db.sql.get`SELECT 1 FROM cobros_pedido WHERE pago_id = ${id}`) {
    return `El cliente ha pagado con el QR lo que ya estaba anotado como cobrado en el datáfono: si ha pagado dos veces, hay que devolverle ${eurosTexto(importe)}`;
  }
  if (!pendiente) {
    const devolver = `hay que devolver al cliente ${eurosTexto(importe)}`;
    return cubre(importe, pedido) && pasaATarjeta(db, pedido)
      ? `El pedido ya estaba cobrado en efectivo y ahora cuenta como pagado con tarjeta: ${devolver} en efectivo`
      : `El pedido ya estaba cobrado cuando llegó el pago con tarjeta: ${devolver}`;
  }
  if (importe <= pendiente) return null;
  return `El cliente ha pagado ${eurosTexto(importe)} con tarjeta y solo quedaban ${eurosTexto(pendiente)}: hay que devolverle ${eurosTexto(importe - pendiente)}`;
}

/** Cash that its till has yet to count, and will count as card money: given back as cash, the drawer is right. */
const pasaATarjeta = (db: Base, { id, metodo_pago, pagado_at, cobrado_caja }: FilaPedido): boolean =>
  metodo_pago === 'efectivo' &&
  !tieneCobros(db, id) &&
  (obtenerUltimoCierre(db, unaCaja(cobrado_caja))?.hasta ?? '') < (pagado_at ?? '');
