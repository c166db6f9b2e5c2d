// What was given away: neither a sale nor cash, but shown at its menu value when a till is closed.
import type { Invitaciones, LineaInvitada } from '../../../comun/tipos/caja.ts';
import { PRINCIPAL, TODAS } from '../../../comun/tipos/equipo.ts';
import type { TipoInvitacion } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';
import { lectorDeCajas } from '../equipos/equiposService.ts';

/**
 * A row as the query gives it. `linea` works out the omitted fields from these prices and from the
 * device.
 */
interface Fila extends Omit<LineaInvitada, 'tipo' | 'descuento' | 'valor' | 'equipo' | 'caja'> {
  /**
   * Null marks a line that was sold at a reduced price instead of given away; the query then
   * requires `precio_sin_dto`.
   */
  invitacion_tipo: TipoInvitacion | null;
  precio_unitario: number;
  precio_original: number | null;
  precio_sin_dto: number | null;
  descuento_personal: number | null;
  equipo: string | null;
}

/** Treats and staff consumption of the orders made after `desde` and up to `hasta`. */
export function invitacionesDelPeriodo(
  db: Base,
  desde: string,
  hasta: string,
  caja: string | null = null,
): Invitaciones {
  // The till is not a column of the query: it depends on the device and on the date of the order.
  // That is why the filter by `caja` comes after the rows are read, and not in the SQL.
  const cajaDe = lectorDeCajas(db);
  // The start is excluded and the end included, so an order made at the very instant where two
  // periods meet is counted in the later one's predecessor alone.
  const lineas = db.sql.all<Fila>`SELECT i.id, i.pedido_id AS pedido, coalesce(p.numero_dia, p.id) AS numero,
      p.created_at AS fecha, coalesce(pr.nombre, i.venta_nombre) AS producto, i.cantidad, i.notas,
      i.invitacion_tipo, i.invitacion_motivo AS motivo, i.precio_unitario, i.precio_original, i.precio_sin_dto,
      p.descuento_personal, u.nombre AS quien, p.equipo
    FROM pedidos p JOIN items_pedido i ON i.pedido_id = p.id
      LEFT JOIN productos pr ON pr.id = i.producto_id LEFT JOIN usuarios u ON u.id = i.invitacion_usuario_id
    WHERE p.created_at > ${desde} AND p.created_at <= ${hasta} AND p.estado <> 'cancelado'
      AND (i.invitacion_tipo IS NOT NULL OR i.precio_sin_dto IS NOT NULL)
    ORDER BY p.created_at, i.id`
    .map((fila) => linea(fila, cajaDe(fila.equipo, fila.fecha)))
    .filter((invitada) => !caja || caja === TODAS || invitada.caja === caja);
  // Without `tipo` it adds up every line, and those totals go at the top level of the result,
  // beside one pair for each type.
  const sumar = (tipo?: TipoInvitacion): { unidades: number; valor: number } => {
    const suyas = tipo ? lineas.filter((invitada) => invitada.tipo === tipo) : lineas;
    return {
      unidades: suyas.reduce((total, { cantidad }) => total + cantidad, 0),
      valor: suyas.reduce((total, { valor }) => total + valor, 0),
    };
  };
  return {
    lineas,
    ...sumar(),
    invitacion: sumar('invitacion'),
    consumo_personal: sumar('consumo_personal'),
  };
}

function linea(fila: Fila, caja: string): LineaInvitada {
  const { id, pedido, numero, fecha, producto, cantidad, notas, quien, motivo } = fila;
  const regalada = fila.invitacion_tipo !== null;
  // A treat is worth its whole original price: 850 by 2 units gives 1700, or 0 if no original
  // price was kept. A discounted line is worth only what was taken off: from 1000 to 800, by 3
  // units, gives 600.
  const porUnidad = regalada
    ? (fila.precio_original ?? 0)
    : (fila.precio_sin_dto ?? fila.precio_unitario) - fila.precio_unitario;
  // `descuento` appears only in discounted lines whose order has a percentage other than 0;
  // otherwise the key is absent, not null.
  return {
    id,
    pedido,
    numero,
    fecha,
    producto,
    cantidad,
    notas,
    tipo: fila.invitacion_tipo ?? 'consumo_personal',
    ...(!regalada && fila.descuento_personal ? { descuento: fila.descuento_personal } : {}),
    valor: porUnidad * cantidad,
    quien,
    motivo,
    equipo: fila.equipo ?? PRINCIPAL,
    caja,
  };
}
