// What the reports need and ordinary tables lose: deleted orders and gifts.
import {
  type FilaLinea,
  type FilaPedido,
  TIPOS_INVITACION,
  type TipoInvitacion,
} from '../../../comun/tipos/pedido.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { exigirSinCobros } from '../caja/cuentaPedido.ts';
import { registrarPedido } from '../pedidos/anulacionesService.ts';
import { exigirPedido } from '../pedidos/cambiarPedido.ts';
import { precioDeCarta, recalcularTotal } from '../pedidos/consumoPersonal.ts';
import { insertarLinea } from '../pedidos/lineaNueva.ts';
import { obtenerItem } from '../pedidos/lineasPedido.ts';
import { motivoActual, usuarioActual, usuarioIdActual } from '../personal/usuarioContexto.ts';

const ELIMINADO = 'Eliminado';

/** A deleted order as it was: all that the recycle bin needs to bring it back. */
export interface CopiaDePedido {
  v: 1;
  pedido: FilaPedido;
  tablas: Partial<Record<TablaDelPedido, Record<string, unknown>[]>>;
  /** Own invoices outlive the order without their link to it. */
  facturas_propias?: number[];
}

const LECTURAS = {
  items_pedido: (db: Base, id: number) => db.sql.all`SELECT * FROM items_pedido WHERE pedido_id = ${id}`,
  cobros_pedido: (db: Base, id: number) => db.sql.all`SELECT * FROM cobros_pedido WHERE pedido_id = ${id}`,
  pagos: (db: Base, id: number) => db.sql.all`SELECT * FROM pagos WHERE pedido_id = ${id}`,
  pagos_master: (db: Base, id: number) => db.sql.all`SELECT * FROM pagos_master WHERE pedido_id = ${id}`,
  facturas: (db: Base, id: number) => db.sql.all`SELECT * FROM facturas WHERE pedido_id = ${id}`,
  verifactu_registros: (db: Base, id: number) =>
    db.sql.all`SELECT * FROM verifactu_registros WHERE pedido_id = ${id}`,
};
export type TablaDelPedido = keyof typeof LECTURAS;
export const TABLAS_DEL_PEDIDO = Object.keys(LECTURAS) as TablaDelPedido[];

/** Writes an order down before it is deleted, inside the deletion's transaction. Null when there is none. */
export function registrarAnulacion(db: Base, pedidoId: number, motivo = ELIMINADO): FilaPedido | null {
  const pedido = db.sql.get<FilaPedido>`SELECT * FROM pedidos WHERE id = ${pedidoId}`;
  if (!pedido) return null;
  const cliente = db.sql.get<{ nombre: string | null; telefono: string | null }>`
    SELECT nombre, telefono FROM clientes WHERE id = ${pedido.cliente_id}`;
  const items = db.sql.all`SELECT p.nombre AS producto, i.cantidad, i.precio_unitario, i.notas,
      i.invitacion_tipo, i.precio_original
    FROM items_pedido i JOIN productos p ON p.id = i.producto_id WHERE i.pedido_id = ${pedidoId} ORDER BY i.id`;
  const factura = db.sql.get<{ numero: string | null }>`SELECT coalesce(
    (SELECT num_serie_factura FROM verifactu_registros WHERE pedido_id = ${pedidoId} ORDER BY id DESC LIMIT 1),
    (SELECT referencia_externa FROM facturas WHERE pedido_id = ${pedidoId} AND estado = 'enviado'
      ORDER BY id DESC LIMIT 1)) AS numero`;
  const usuario = usuarioActual();
  const pedidoAnuladoId = db.sql.run`INSERT INTO pedidos_anulados (pedido_id, numero_dia, tipo, mesa_numero,
      cliente_nombre, cliente_telefono, total, estado_previo, estado_pago, metodo_pago, factura, pedido_creado_en,
      motivo, items_json, usuario_id, usuario_nombre, datos_json)
    VALUES (${pedido.id}, ${pedido.numero_dia}, ${pedido.tipo}, ${pedido.mesa_numero}, ${cliente?.nombre || null},
      ${cliente?.telefono || null}, ${pedido.total}, ${pedido.estado}, ${pedido.estado_pago}, ${pedido.metodo_pago},
      ${factura?.numero ?? null}, ${pedido.created_at},
      ${motivo === ELIMINADO ? (motivoActual() ?? ELIMINADO) : motivo}, ${JSON.stringify(items)},
      ${usuario?.id ?? null}, ${usuario?.nombre ?? null}, ${copiaCompleta(db, pedido)})`.lastInsertRowid;
  registrarPedido(db, pedidoId, { tipo: 'pedido', pedidoAnuladoId });
  return pedido;
}

/** A failed copy never stops a deletion: the order can then only come back in part. */
export function copiaCompleta(db: Base, pedido: FilaPedido): string | null {
  try {
    const copia: CopiaDePedido = { v: 1, pedido, tablas: {} };
    for (const tabla of TABLAS_DEL_PEDIDO) {
      const filas = LECTURAS[tabla](db, pedido.id);
      if (filas.length) copia.tablas[tabla] = filas;
    }
    const facturas = db.sql.all<{ id: number }>`SELECT id FROM fact_facturas WHERE pedido_id = ${pedido.id}`;
    if (facturas.length) copia.facturas_propias = facturas.map(({ id }) => id);
    return JSON.stringify(copia);
  } catch (error) {
    console.error(
      `[papelera] no se pudo guardar la copia completa del pedido ${pedido.id} (se borra igualmente):`,
      (error as Error).message,
    );
    return null;
  }
}

/** Gives units of a line away, or takes the gift back without a `tipo`. Stock stays: a gift is consumed too. */
export function invitarLinea(
  db: Base,
  pedidoId: number,
  itemId: number,
  { tipo, cantidad }: { tipo?: unknown; cantidad?: unknown },
): void {
  const pedido = exigirPedido(db, pedidoId);
  const linea = obtenerItem(db, pedidoId, itemId);
  if (pedido.estado_pago === 'pagado') {
    throw fallo('Este pedido ya está cobrado: no se puede invitar ni cambiar una invitación', 409);
  }
  exigirSinCobros(db, pedidoId, 'invitar ni cambiar una invitación');
  transaccion(db, () => {
    if (tipo) regalar(db, linea, tipo, cantidad);
    else quitarInvitacion(db, linea);
    recalcularTotal(db, pedidoId);
    return pedidoId;
  });
}

function regalar(db: Base, linea: FilaLinea, valor: unknown, cantidad: unknown): void {
  const tipo = TIPOS_INVITACION.find((conocido): conocido is TipoInvitacion => conocido === valor);
  if (!tipo) throw fallo('tipo de invitación no válido', 400);
  if (linea.invitacion_tipo) throw fallo('Esta línea ya está invitada: quita primero la invitación', 409);
  const unidades =
    cantidad === undefined || cantidad === null ? linea.cantidad : Math.trunc(Number(cantidad));
  if (!(unidades >= 1 && unidades <= linea.cantidad)) {
    throw fallo(`Las unidades a invitar deben estar entre 1 y ${linea.cantidad}`, 400);
  }
  const regalo = {
    precio_unitario: 0,
    invitacion_tipo: tipo,
    precio_original: precioDeCarta(linea),
    invitacion_usuario_id: usuarioIdActual(),
    invitacion_motivo: motivoActual(),
  };
  if (unidades === linea.cantidad) {
    db.sql.run`UPDATE items_pedido SET precio_unitario = 0, precio_sin_dto = NULL, invitacion_tipo = ${tipo},
      precio_original = ${regalo.precio_original}, invitacion_usuario_id = ${regalo.invitacion_usuario_id},
      invitacion_motivo = ${regalo.invitacion_motivo} WHERE id = ${linea.id}`;
    return;
  }
  db.sql.run`UPDATE items_pedido SET cantidad = cantidad - ${unidades} WHERE id = ${linea.id}`;
  insertarLinea(db, linea.pedido_id, {
    ...regalo,
    producto_id: linea.producto_id,
    cantidad: unidades,
    notas: linea.notas,
    // The units that leave are the ones their kitchen has not printed, as when a line shrinks.
    pendiente_cocina: Math.min(unidades, linea.pendiente_cocina),
  });
}

function quitarInvitacion(db: Base, linea: FilaLinea): void {
  if (!linea.invitacion_tipo) throw fallo('Esta línea no está invitada', 409);
  const precio = linea.precio_original ?? 0;
  const gemela = db.sql.get<{ id: number }>`SELECT id FROM items_pedido
    WHERE pedido_id = ${linea.pedido_id} AND producto_id = ${linea.producto_id} AND id <> ${linea.id}
      AND invitacion_tipo IS NULL AND coalesce(precio_sin_dto, precio_unitario) = ${precio}
      AND coalesce(notas, '') = ${linea.notas ?? ''}
    ORDER BY id LIMIT 1`;
  if (!gemela) {
    db.sql
      .run`UPDATE items_pedido SET precio_unitario = ${precio}, invitacion_tipo = NULL, precio_original = NULL
      WHERE id = ${linea.id}`;
    return;
  }
  db.sql.run`UPDATE items_pedido SET cantidad = cantidad + ${linea.cantidad},
    pendiente_cocina = pendiente_cocina + ${linea.pendiente_cocina} WHERE id = ${gemela.id}`;
  db.sql.run`DELETE FROM items_pedido WHERE id = ${linea.id}`;
}
