// Lines given away cost nothing, and remember what they were worth, who gave them and why.
import {
  type FilaLinea,
  type PedidoCompleto,
  TIPOS_INVITACION,
  type TipoInvitacion,
} from '../../../../comun/tipos/pedido.ts';
import type { Base } from '../../../db/sqlite.ts';
import { fallo } from '../../../utils/fallo.ts';
import { exigirSinCobros } from '../../caja/cuentaPedido.ts';
import { motivoActual, usuarioIdActual } from '../../personal/usuarioContexto.ts';
import { cambiarPedido } from '../cambios/cambiarPedido.ts';
import { insertarLinea, type LineaPorGuardar, separarUnidades, sumarAIgual } from '../lineas/lineaNueva.ts';
import { obtenerItem } from '../lineas/lineasPedido.ts';
import { precioDeCarta, recalcularTotal } from './consumoPersonal.ts';

/** Gives units of a line away, or takes the gift back without a `tipo`. Stock stays: a gift is consumed too. */
export function invitarLinea(
  db: Base,
  pedidoId: number,
  itemId: number,
  { tipo, cantidad }: { tipo?: unknown; cantidad?: unknown },
): PedidoCompleto {
  return cambiarPedido(db, pedidoId, ({ id, estado_pago }) => {
    const linea = obtenerItem(db, id, itemId);
    if (estado_pago === 'pagado') {
      throw fallo('Este pedido ya está cobrado: no se puede invitar ni cambiar una invitación', 409);
    }
    exigirSinCobros(db, id, 'invitar ni cambiar una invitación');
    // An empty `tipo` means taking the gift back, and then `cantidad` is ignored: the whole line
    // returns to its price.
    if (tipo) regalar(db, linea, tipo, cantidad);
    else quitarInvitacion(db, linea);
    // Must come last. A line that stops being a gift is stored at its full menu price, and this
    // call puts the order's staff discount back on it before adding up the total.
    recalcularTotal(db, id);
  });
}

/** The type of a gift that would get more units: giving those away takes what giving the first ones took. */
export function regaloQueCrece(
  db: Base,
  pedidoId: number,
  itemId: number,
  cantidad: unknown,
): TipoInvitacion | null {
  // Going from 2 to 3 units of a gift returns its type; going from 3 to 2 returns null. A line
  // that is no gift has a null type anyway, and a quantity that is no number compares as false.
  const linea = obtenerItem(db, pedidoId, itemId);
  return Number(cantidad) > linea.cantidad ? linea.invitacion_tipo : null;
}

/** The line as a gift of that type. */
export function regalada<L extends LineaPorGuardar>(linea: L, valor: unknown) {
  // Looking the value up in the known types both checks it and narrows it from unknown.
  const tipo = TIPOS_INVITACION.find((conocido): conocido is TipoInvitacion => conocido === valor);
  if (!tipo) throw fallo('tipo de invitación no válido', 400);
  return {
    ...linea,
    precio_unitario: 0,
    precio_sin_dto: null,
    precio_original: precioDeCarta(linea),
    invitacion_tipo: tipo,
    invitacion_usuario_id: usuarioIdActual(),
    invitacion_motivo: motivoActual(),
  };
}

/**
 * Building the gift first means that an unknown type is refused with 400 before the line itself is
 * looked at. The copy keeps the menu price: a line reduced from 1000 to 800 remembers 1000, so
 * undoing the gift does not freeze the discount into the price.
 */
function regalar(db: Base, linea: FilaLinea, tipo: unknown, cantidad: unknown): void {
  const regalo = regalada(linea, tipo);
  if (linea.invitacion_tipo) throw fallo('Esta línea ya está invitada: quita primero la invitación', 409);
  // No quantity means the whole line. Fractions are cut, so 2.9 gives away 2 units and 0.9 becomes
  // 0, which the next check refuses together with NaN.
  const unidades =
    cantidad === undefined || cantidad === null ? linea.cantidad : Math.trunc(Number(cantidad));
  if (!(unidades >= 1 && unidades <= linea.cantidad)) {
    throw fallo(`Las unidades a invitar deben estar entre 1 y ${linea.cantidad}`, 400);
  }
  // Giving away the whole line changes it in place, so it keeps its id. With 2 of 5 units, the
  // gift is inserted as a line instead.
  if (unidades === linea.cantidad) {
    db.sql.run`UPDATE items_pedido SET precio_unitario = 0, precio_sin_dto = NULL,
      precio_original = ${regalo.precio_original}, invitacion_tipo = ${regalo.invitacion_tipo},
      invitacion_usuario_id = ${regalo.invitacion_usuario_id}, invitacion_motivo = ${regalo.invitacion_motivo}
      WHERE id = ${linea.id}`;
    return;
  }
  insertarLinea(db, linea.pedido_id, separarUnidades(db, regalo, unidades));
}

function quitarInvitacion(db: Base, linea: FilaLinea): void {
  if (!linea.invitacion_tipo) throw fallo('Esta línea no está invitada', 409);
  const precio = linea.precio_original ?? 0;
  const normal = { ...linea, precio_unitario: precio, precio_original: null, invitacion_tipo: null };
  // Once an equal line has taken these units, the old row has to go, or they would be counted
  // twice.
  if (sumarAIgual(db, linea.pedido_id, normal)) {
    db.sql.run`DELETE FROM items_pedido WHERE id = ${linea.id}`;
    return;
  }
  db.sql.run`UPDATE items_pedido
    SET precio_unitario = ${precio}, invitacion_tipo = NULL, precio_original = NULL WHERE id = ${linea.id}`;
}
