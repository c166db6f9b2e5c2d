// What the owner watches at the till: close-outs, deleted orders, sensitive actions and what was given away.
import { PORCENTAJE_CONSUMO } from '../../../../comun/consumoPersonal.ts';
import type { Base } from '../../../db/sqlite.ts';
import type { Registro } from '../../../utils/json.ts';
import { recortar } from '../../../utils/recortar.ts';
import type { PasadoDeRegistro } from '../oficinaPayloads.ts';
import { euros, instante, sinVacios } from '../valores.ts';

/**
 * Builds one record per mark: each exported function reads its row by the id in `ref`, writes
 * nothing, and gives null when there is nothing to send. Cancelled orders and actions go out under
 * the same type and share one builder, so the letter before the id keeps row 7 of one table apart
 * from row 7 of the other. Only `descuento` looks at the record's past, to take back an amount
 * already told.
 */
type Numeros<C extends string> = Record<C, number>;
type Textos<C extends string> = Record<C, string | null>;
type DelPedido = Record<'pedido_id' | 'numero_dia' | 'total', number | null>;

export function cierre(db: Base, ref: string): Registro | null {
  const fila = db.sql.get<
    Textos<'hasta' | 'created_at' | 'notas'> &
      Numeros<'tickets' | 'total' | 'efectivo' | 'tarjeta' | 'fondo' | 'contado' | 'descuadre'>
  >`SELECT hasta, created_at, notas, pedidos_contados AS tickets, ventas_total AS total,
      ventas_efectivo AS efectivo, ventas_tarjeta AS tarjeta, efectivo_inicial AS fondo,
      efectivo_contado AS contado, descuadre
    FROM cierres_caja WHERE id = ${Number(ref)}`;
  if (!fila) return null;
  // The day is cut from the same text as the time, so the two cannot disagree.
  const fin = instante(fila.hasta, fila.created_at);
  // `otros` is what neither cash nor card explains: 10000 sold with 6000 and 3500 leaves 500. If
  // the two exceed the total it stays at 0 instead of going negative.
  return sinVacios({
    id: `C-${ref}`,
    fecha_hora: fin,
    jornada: fin.slice(0, 10),
    num_tickets: fila.tickets,
    total_ventas: euros(fila.total),
    efectivo: euros(fila.efectivo),
    tarjeta: euros(fila.tarjeta),
    otros: euros(Math.max(0, fila.total - fila.efectivo - fila.tarjeta)),
    fondo_inicial: euros(fila.fondo),
    contado: euros(fila.contado),
    descuadre: euros(fila.descuadre),
    notas: recortar(fila.notas, 500),
  });
}

type Anulado = DelPedido & Textos<'cuando' | 'usuario_nombre' | 'motivo'>;

/**
 * A null total means that the order was not found, so no ticket is named, though `venta_id` still
 * points at the sale. A total of 0 keeps its ticket, and an order without a number of the day
 * shows its id.
 */
const comoAnulacion = (id: string, tipo: string, fila: Anulado): Registro => ({
  id,
  fecha_hora: instante(fila.cuando),
  importe: euros(fila.total),
  usuario: recortar(fila.usuario_nombre, 80),
  motivo: recortar(fila.motivo, 300),
  tipo,
  venta_id: fila.pedido_id === null ? null : `T-${fila.pedido_id}`,
  ticket_numero: fila.total === null ? null : recortar(fila.numero_dia ?? fila.pedido_id, 40),
});

/** The customer's name and phone stay here. An order that came back from the recycle bin takes nothing away. */
export function anulacion(db: Base, ref: string): Registro | null {
  // A restored order is read with total 0, not dropped: the record goes again under the same id
  // and its amount replaces the earlier one.
  const fila = db.sql.get<Anulado & Textos<'factura'>>`
    SELECT anulado_at AS cuando, iif(restaurado_en IS NULL, total, 0) AS total, usuario_nombre, motivo, pedido_id,
      numero_dia, factura
    FROM pedidos_anulados WHERE id = ${Number(ref)}`;
  if (!fila) return null;
  return sinVacios({
    ...comoAnulacion(`A-${ref}`, 'ticket', fila),
    factura_numero: recortar(fila.factura, 40),
  });
}

/** Its order may be gone, and then it has neither amount nor ticket. */
export function accion(db: Base, ref: string): Registro | null {
  // The order's id comes from the action's own row, so it survives the left join when the order is
  // gone; total and number of the day turn null.
  const fila = db.sql.get<Anulado & { accion: string }>`
    SELECT r.created_at AS cuando, p.total, r.usuario_nombre, r.motivo, r.pedido_id, p.numero_dia, r.accion
    FROM registro_acciones r LEFT JOIN pedidos p ON p.id = r.pedido_id WHERE r.id = ${Number(ref)}`;
  if (!fila) return null;
  return sinVacios(
    comoAnulacion(`X-${ref}`, recortar(fila.accion.replaceAll('_', ' '), 30) || 'accion', fila),
  );
}

/** Of a line under the staff discount only the part taken off counts. One taken back goes again as nothing. */
export function descuento(db: Base, ref: string, { anterior }: PasadoDeRegistro): Registro | null {
  // `regalado` is per unit. An invitation counts the whole original price, or 0 if none was noted;
  // otherwise it is the difference, so 2 units cut from 1000 to 700 give away 600. If both are
  // set, the invitation wins.
  const fila = db.sql.get<
    DelPedido &
      Textos<'created_at' | 'invitacion_tipo' | 'invitacion_motivo' | 'usuario' | 'producto'> &
      Numeros<'cantidad' | 'regalado'> & { descuento_personal: number | null }
  >`SELECT i.pedido_id, p.numero_dia, p.created_at, p.descuento_personal, i.invitacion_tipo, i.invitacion_motivo,
      u.nombre AS usuario, a.nombre AS producto, i.cantidad,
      iif(i.invitacion_tipo IS NULL, i.precio_sin_dto - i.precio_unitario, coalesce(i.precio_original, 0)) AS regalado
    FROM items_pedido i JOIN pedidos p ON p.id = i.pedido_id JOIN productos a ON a.id = i.producto_id
      LEFT JOIN usuarios u ON u.id = i.invitacion_usuario_id
    WHERE i.id = ${Number(ref)} AND coalesce(i.invitacion_tipo, i.precio_sin_dto) IS NOT NULL
      AND p.estado <> 'cancelado'`;
  // No row means that the line was deleted, is no longer given away or belongs to a cancelled
  // order. The last version is repeated with amount 0 to cancel it out; without one there is
  // nothing to take back.
  if (!fila) return anterior ? { ...anterior, importe: 0 } : null;
  // The date is the order's, not that of the gift. An invitation of any type is 100 percent; a
  // staff discount uses the order's own percentage, even 0, before the general one.
  return sinVacios({
    id: `D-${ref}`,
    fecha_hora: instante(fila.created_at),
    importe: euros(fila.cantidad * fila.regalado),
    usuario: recortar(fila.usuario, 80),
    motivo:
      recortar(fila.invitacion_motivo, 300) ||
      (fila.invitacion_tipo === 'invitacion' ? 'invitación' : 'consumo del personal'),
    concepto: recortar(fila.producto, 200),
    porcentaje: fila.invitacion_tipo ? 100 : (fila.descuento_personal ?? PORCENTAJE_CONSUMO),
    venta_id: `T-${fila.pedido_id}`,
    ticket_numero: recortar(fila.numero_dia ?? fila.pedido_id, 40),
  });
}
