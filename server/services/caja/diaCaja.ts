// What the till screen shows of a day, and what customers still owe. Nothing here writes.
import type {
  AperturaCajon,
  DiaDeCaja,
  InvitacionesDeDias,
  MovimientoCaja,
  PagosPendientes,
  PedidoSinPagar,
} from '../../../comun/tipos/caja.ts';
import { TODAS } from '../../../comun/tipos/equipo.ts';
import type { Base } from '../../db/sqlite.ts';
import { hoyYMD } from '../../utils/fechas.ts';
import { limitesDeDias, limitesDia } from '../config/jornadaService.ts';
import { nombreDeEquipo } from '../equipos/equiposService.ts';
import { cierreConSalidas } from './cierresCaja.ts';
import { invitacionesDelPeriodo } from './invitacionesCaja.ts';
import { repartirMovimientos } from './movimientosCaja.ts';
import {
  type FilaCierre,
  facturasDelPeriodo,
  obtenerPendiente,
  resumenPeriodo,
  unaCaja,
} from './periodosCaja.ts';

/** A close-out belongs to the local day in which it was made. */
export function obtenerDia(db: Base, fecha: unknown, caja?: string | null): DiaDeCaja {
  // The same two limits bound every query of a day without close-outs, so its figures, movements
  // and openings cover one span.
  const { inicio, fin } = limitesDia(fecha);
  const elegida = unaCaja(caja);
  const cabecera = {
    caja: elegida,
    cajaNombre: nombreDeEquipo(db, elegida),
    fecha: String(fecha),
    esHoy: fecha === hoyYMD(),
  };
  // `hasta` is when a period ended, so a till opened yesterday and closed today is listed today.
  // One ending exactly at `fin` is left to the next day.
  const cierres = db.sql.all<FilaCierre>`SELECT * FROM cierres_caja
    WHERE caja = ${elegida} AND hasta >= ${inicio} AND hasta < ${fin} ORDER BY id`;
  // Only today can have a period still running. Any other date gets null here, which rules out
  // both `posterior` and the state `abierto` below.
  const pendiente = cabecera.esHoy ? obtenerPendiente(db, elegida) : null;
  if (cierres.length) {
    // Closing a till does not end its day: orders, exits or entries may follow. With 0 orders, 1
    // exit and 0 entries the sum is 1, so the new period is shown as `posterior`; with a sum of 0
    // it is left null.
    const hayMas =
      pendiente !== null &&
      pendiente.resumen.pedidosContados + pendiente.salidas.length + pendiente.entradas.length > 0;
    return {
      ...cabecera,
      estado: 'cerrado',
      cierres: cierres.map((cierre) => cierreConSalidas(db, cierre)),
      posterior: hayMas ? pendiente : null,
    };
  }
  if (pendiente) return { ...cabecera, estado: 'abierto', pendiente };
  // Another day that nobody closed: the figures are worked out from the limits of the day.
  // Movements and openings must have no `cierre_id`, so those already taken into a close-out of
  // another day are not shown again.
  return {
    ...cabecera,
    estado: 'sin_cierre',
    desde: inicio,
    hasta: fin,
    resumen: resumenPeriodo(db, { caja: elegida, desde: inicio, hasta: fin, tras: null }),
    facturas: facturasDelPeriodo(db, inicio, fin),
    ...repartirMovimientos(
      db.sql.all<MovimientoCaja>`SELECT * FROM salidas_caja WHERE cierre_id IS NULL AND caja = ${elegida}
        AND created_at >= ${inicio} AND created_at < ${fin} ORDER BY created_at, id`,
    ),
    aperturas: db.sql.all<AperturaCajon>`SELECT * FROM cajon_aperturas WHERE cierre_id IS NULL
      AND caja = ${elegida} AND created_at >= ${inicio} AND created_at < ${fin} ORDER BY created_at, id`,
    invitaciones: invitacionesDelPeriodo(db, inicio, fin, elegida),
  };
}

/** Orders of any day and any till that still owe money. */
export function pagosPendientes(db: Base): PagosPendientes {
  // An order of 2500 with payments of 1000 gives a `pendiente` of 1500. Without the `coalesce`, an
  // order with no payments would give NULL and `pendiente > 0` would drop it. Orders in a state
  // outside the list are left out, whatever they owe.
  const pedidos = db.sql.all<PedidoSinPagar>`SELECT * FROM (
      SELECT p.id, p.numero_dia, p.tipo, p.mesa_numero, p.estado, p.created_at, c.nombre AS cliente_nombre,
        r.nombre AS repartidor_nombre,
        p.total - coalesce((SELECT sum(importe) FROM cobros_pedido WHERE pedido_id = p.id), 0) AS pendiente
      FROM pedidos p LEFT JOIN clientes c ON c.id = p.cliente_id
        LEFT JOIN repartidores r ON r.id = p.repartidor_id
      WHERE p.estado_pago <> 'pagado'
        AND p.estado IN ('pendiente', 'aceptado', 'en_preparacion', 'listo', 'en_reparto', 'entregado'))
    WHERE pendiente > 0 ORDER BY created_at, id`;
  return { pedidos, total: pedidos.reduce((total, { pendiente }) => total + pendiente, 0) };
}

export function invitacionesEntre(
  db: Base,
  { desde, hasta, caja }: { desde?: unknown; hasta?: unknown; caja?: string | null } = {},
): InvitacionesDeDias {
  // `inicio` and `fin` only serve the query; what else `limitesDeDias` returns goes back to the
  // caller in the answer.
  const { inicio, fin, ...dias } = limitesDeDias(desde, hasta);
  // An empty text counts as no till, as null does. `TODAS` then tells `invitacionesDelPeriodo` not
  // to filter.
  const deCaja = caja || TODAS;
  return { ...dias, caja: deCaja, ...invitacionesDelPeriodo(db, inicio, fin, deCaja) };
}
