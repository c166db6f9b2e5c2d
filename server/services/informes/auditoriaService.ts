// What the reports need and ordinary tables lose: deleted orders and gifts.
import {
  type FilaLinea,
  type FilaPedido,
  TIPOS_INVITACION,
  type TipoInvitacion,
} from '../../../comun/tipos/pedido.ts';
import { type Base, lista, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { exigirSinCobros } from '../caja/cuentaPedido.ts';
import { registrarPedidos } from '../pedidos/anulacionesService.ts';
import { exigirPedido } from '../pedidos/cambiarPedido.ts';
import { precioDeCarta, recalcularTotal } from '../pedidos/consumoPersonal.ts';
import { insertarLinea } from '../pedidos/lineaNueva.ts';
import { obtenerItem } from '../pedidos/lineasPedido.ts';
import { motivoActual, usuarioActual, usuarioIdActual } from '../personal/usuarioContexto.ts';

export const ELIMINADO = 'Eliminado';
const SQLITE_ERROR = 1;

/** Tables whose rows hang on an order. */
const TABLAS_DEL_PEDIDO = [
  'items_pedido',
  'cobros_pedido',
  'pagos',
  'pagos_master',
  'facturas',
  'verifactu_registros',
] as const;
export type TablaDelPedido = (typeof TABLAS_DEL_PEDIDO)[number];

/** A deleted order as it was: all that the recycle bin needs to bring it back. */
export interface CopiaDePedido {
  v: 1;
  pedido: FilaPedido;
  tablas: Partial<Record<TablaDelPedido, Record<string, unknown>[]>>;
  /** Ids of the rows that outlive the order without their link to it; absent in older copies. */
  facturas_propias?: number[];
  pedidos_web?: number[];
}

/** Writes orders down before they are deleted, inside the deletion's transaction. */
export function registrarAnulaciones(db: Base, pedidos: { id: number; motivo: string }[]): void {
  const usuario = usuarioActual();
  const anuladas = db.sql.all<{ id: number; pedido_id: number }>`
    INSERT INTO pedidos_anulados (pedido_id, numero_dia, tipo, mesa_numero, cliente_nombre, cliente_telefono, total,
      estado_previo, estado_pago, metodo_pago, factura, pedido_creado_en, motivo, items_json, usuario_id,
      usuario_nombre)
    SELECT p.id, p.numero_dia, p.tipo, p.mesa_numero, nullif(c.nombre, ''), nullif(c.telefono, ''), p.total,
      p.estado, p.estado_pago, p.metodo_pago,
      coalesce(
        (SELECT num_serie_factura FROM verifactu_registros WHERE pedido_id = p.id ORDER BY id DESC LIMIT 1),
        (SELECT referencia_externa FROM facturas WHERE pedido_id = p.id AND estado = 'enviado'
          ORDER BY id DESC LIMIT 1)),
      p.created_at, iif(e.value ->> 'motivo' = ${ELIMINADO}, ${motivoActual() ?? ELIMINADO}, e.value ->> 'motivo'),
      (SELECT json_group_array(json_object('producto', a.nombre, 'cantidad', i.cantidad, 'precio_unitario',
          i.precio_unitario, 'notas', i.notas, 'invitacion_tipo', i.invitacion_tipo, 'precio_original',
          i.precio_original) ORDER BY i.id)
        FROM items_pedido i JOIN productos a ON a.id = i.producto_id WHERE i.pedido_id = p.id),
      ${usuario?.id ?? null}, ${usuario?.nombre ?? null}
    FROM json_each(${JSON.stringify(pedidos)}) e JOIN pedidos p ON p.id = e.value ->> 'id'
      LEFT JOIN clientes c ON c.id = p.cliente_id
    ORDER BY p.id RETURNING id, pedido_id`;
  guardarCopias(db, anuladas);
  registrarPedidos(
    db,
    'pedido',
    anuladas.map(({ id, pedido_id }) => ({ pedido_id, pedido_anulado_id: id })),
  );
}

/** A failed copy never stops a deletion: that order can then only come back in part. */
function guardarCopias(db: Base, anuladas: { id: number; pedido_id: number }[]): void {
  try {
    db.prepare(
      `UPDATE pedidos_anulados SET datos_json = (SELECT ${copiaCompleta(db)} FROM pedidos p WHERE p.id = pedido_id)
        WHERE id IN (SELECT value FROM json_each(?))`,
    ).run(lista(anuladas.map(({ id }) => id)));
  } catch (error) {
    // Only what has no JSON form: with a full disk, going on would delete orders that nothing remembers.
    if ((error as { errcode?: number }).errcode !== SQLITE_ERROR) throw error;
    if (anuladas.length > 1) {
      for (const una of anuladas) guardarCopias(db, [una]);
      return;
    }
    console.error(
      `[papelera] no se pudo guardar la copia completa del pedido ${anuladas[0]?.pedido_id} (se borra igualmente):`,
      (error as Error).message,
    );
  }
}

/** SQL of the copy as JSON text, for the order `p`. Tables without rows of the order are left out. */
function copiaCompleta(db: Base): string {
  const fila = (tabla: string, alias: string): string => {
    const columnas = db.sql.all<{ name: string }>`SELECT name FROM pragma_table_info(${tabla})`;
    return `json_object(${columnas.map(({ name }) => `'${name}', ${alias}.${name}`).join(', ')})`;
  };
  const filas = (tabla: string, valor: string): string =>
    `json((SELECT json_group_array(${valor} ORDER BY f.id) FROM ${tabla} f WHERE f.pedido_id = p.id HAVING count(*)))`;
  const tablas = TABLAS_DEL_PEDIDO.map((tabla) => `'${tabla}', ${filas(tabla, fila(tabla, 'f'))}`).join(', ');
  return `json_object('v', 1, 'pedido', ${fila('pedidos', 'p')},
    'tablas', json_patch('{}', json_object(${tablas})),
    'facturas_propias', ${filas('fact_facturas', 'f.id')}, 'pedidos_web', ${filas('pedidos_web', 'f.id')})`;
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
    // What their options took off the stock comes back with them, should they be taken off the order.
    detalle_json: linea.detalle_json,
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
