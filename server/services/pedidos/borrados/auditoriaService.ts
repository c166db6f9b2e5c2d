// Deleted orders, written down as they were for the reports and the recycle bin.
import type { FilaPedido } from '../../../../comun/tipos/pedido.ts';
import { type Base, lista } from '../../../db/sqlite.ts';
import { motivoActual, usuarioActual } from '../../personal/usuarioContexto.ts';
import { registrarPedidos } from './anulacionesService.ts';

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

/**
 * SQL of the copy as JSON text, for the order `p`. Tables without rows of the order are left out. A card payment
 * carries every number that its pages were opened with, besides the last.
 */
function copiaCompleta(db: Base): string {
  const fila = (tabla: string, alias: string): string => {
    const columnas = db.sql.all<{ name: string }>`SELECT name FROM pragma_table_info(${tabla})`;
    return `json_object(${columnas.map(({ name }) => `'${name}', ${alias}.${name}`).join(', ')})`;
  };
  const filas = (tabla: string, valor: string): string =>
    `json((SELECT json_group_array(${valor} ORDER BY f.id) FROM ${tabla} f WHERE f.pedido_id = p.id HAVING count(*)))`;
  const pago = `json_set(${fila('pagos', 'f')}, '$.referencias',
    json((SELECT json_group_array(referencia) FROM pagos_referencias WHERE pago_id = f.id)))`;
  const tablas = TABLAS_DEL_PEDIDO.map(
    (tabla) => `'${tabla}', ${filas(tabla, tabla === 'pagos' ? pago : fila(tabla, 'f'))}`,
  ).join(', ');
  return `json_object('v', 1, 'pedido', ${fila('pedidos', 'p')},
    'tablas', json_patch('{}', json_object(${tablas})),
    'facturas_propias', ${filas('fact_facturas', 'f.id')}, 'pedidos_web', ${filas('pedidos_web', 'f.id')})`;
}
