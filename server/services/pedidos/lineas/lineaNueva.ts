// How a product of the menu becomes a line of an order.
import type { FilaLinea } from '../../../../comun/tipos/pedido.ts';
import type { Producto } from '../../../../comun/tipos/producto.ts';
import type { Base } from '../../../db/sqlite.ts';
import { listaOpcional, numeroDe, sinValor, textoOpcional } from '../../../utils/entradas.ts';
import { fallo } from '../../../utils/fallo.ts';
import { precioYNotasDeLinea } from '../../catalogo/precioLinea.ts';
import { precioDeCarta } from '../precio/consumoPersonal.ts';
import { exigirCabida } from './limitesPedido.ts';

/** A line as a request brings it. */
export interface LineaPedida {
  producto_id?: unknown;
  /** 1 when absent or not above 0. */
  cantidad?: unknown;
  selecciones?: unknown;
  notas?: unknown;
  sin?: unknown;
  extras?: unknown;
  precio_libre?: unknown;
  invitacion?: unknown;
}

export type LineaPorGuardar = Pick<FilaLinea, 'producto_id' | 'cantidad' | 'precio_unitario'> &
  Partial<Omit<FilaLinea, 'id' | 'pedido_id'>>;

/** Beyond any real order: a barcode read into the quantity would give a total that the base cannot read back. */
export const MAX_UNIDADES = 100_000;

export function leerCantidad(valor: unknown): number {
  const cantidad = numeroDe(valor);
  if (!Number.isSafeInteger(cantidad)) throw fallo('cantidad debe ser un número entero', 400);
  if (cantidad > MAX_UNIDADES) throw fallo(`cantidad no puede pasar de ${MAX_UNIDADES}`, 400);
  return cantidad;
}

export function leerLineas(valor: unknown): LineaPedida[] {
  const lineas = listaOpcional(valor, 'items') as LineaPedida[];
  exigirCabida(lineas.length);
  return lineas;
}

export function productoPedible(db: Base, productoId: unknown): Producto {
  const producto = db.sql.get<Producto>`SELECT * FROM productos WHERE id = ${numeroDe(productoId)}`;
  if (!producto || producto.eliminado) throw fallo(`producto ${String(productoId)} no existe`, 400);
  if (!producto.disponible) throw fallo(`producto "${producto.nombre}" no está disponible`, 409);
  return producto;
}

/** Prices and words the line by the menu; what it costs never comes from the request. */
export function valorarLinea(
  db: Base,
  producto: Producto,
  linea: LineaPedida,
  opciones?: Parameters<typeof precioYNotasDeLinea>[3],
): LineaPorGuardar & { notas: string | null; detalle_json: string | null } {
  const cantidad = sinValor(linea.cantidad) ? 1 : Math.max(leerCantidad(linea.cantidad), 0) || 1;
  textoOpcional(linea.notas, 'notas');
  const { precio, notas, detalle } = precioYNotasDeLinea(db, producto, linea, opciones);
  return {
    producto_id: producto.id,
    cantidad,
    precio_unitario: precio,
    notas: notas || null,
    detalle_json: detalle ? JSON.stringify(detalle) : null,
  };
}

/** Adds the units to a line of the order that says, costs and was worth the same: its id, if there is one. */
export const sumarAIgual = (db: Base, pedidoId: number, linea: LineaPorGuardar): number | undefined =>
  db.sql.get<{ id: number }>`UPDATE items_pedido SET cantidad = cantidad + ${linea.cantidad},
      pendiente_cocina = pendiente_cocina + ${linea.pendiente_cocina ?? 0},
      adelantado_cocina = min(adelantado_cocina, cantidad - pendiente_cocina) + ${linea.adelantado_cocina ?? 0}
    WHERE id = (SELECT id FROM items_pedido WHERE pedido_id = ${pedidoId} AND producto_id = ${linea.producto_id}
      AND coalesce(precio_sin_dto, precio_unitario) = ${precioDeCarta(linea)}
      AND invitacion_tipo IS ${linea.invitacion_tipo ?? null} AND precio_original IS ${linea.precio_original ?? null}
      AND coalesce(notas, '') = ${linea.notas ?? ''}
      ORDER BY id LIMIT 1) RETURNING id`?.id;

/** Takes units off a line for one of their own, first those that their kitchen does not have. */
export function separarUnidades<L extends FilaLinea>(db: Base, linea: L, unidades: number): L {
  const pendiente_cocina = Math.min(unidades, linea.pendiente_cocina);
  const impresasQueQuedan = linea.cantidad - linea.pendiente_cocina - (unidades - pendiente_cocina);
  const adelantado_cocina = Math.max(0, linea.adelantado_cocina - impresasQueQuedan);
  db.sql.run`UPDATE items_pedido SET cantidad = cantidad - ${unidades},
    adelantado_cocina = adelantado_cocina - ${adelantado_cocina} WHERE id = ${linea.id}`;
  return { ...linea, cantidad: unidades, pendiente_cocina, adelantado_cocina };
}

export const insertarLinea = (db: Base, pedidoId: number, linea: LineaPorGuardar): number =>
  db.sql.run`INSERT INTO items_pedido (pedido_id, producto_id, cantidad, precio_unitario, notas, detalle_json,
      invitacion_tipo, precio_original, precio_sin_dto, pendiente_cocina, adelantado_cocina, invitacion_usuario_id,
      invitacion_motivo)
    VALUES (${pedidoId}, ${linea.producto_id}, ${linea.cantidad}, ${linea.precio_unitario}, ${linea.notas ?? null},
      ${linea.detalle_json ?? null}, ${linea.invitacion_tipo ?? null}, ${linea.precio_original ?? null},
      ${linea.precio_sin_dto ?? null}, ${linea.pendiente_cocina ?? 0}, ${linea.adelantado_cocina ?? 0},
      ${linea.invitacion_usuario_id ?? null}, ${linea.invitacion_motivo ?? null})`.lastInsertRowid;
