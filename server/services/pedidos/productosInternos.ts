// Products that carry order lines which are no articles of the menu. They are found by their exact names.
import type { Base } from '../../db/sqlite.ts';

export const NOMBRE_PRODUCTO_VOZ = 'Pedido telefónico (automático)';
export const NOMBRE_PRODUCTO_ENVIO_WEB = 'Gastos de envío (web)';
export const NOMBRE_PRODUCTO_COSTE_EXTRA = 'Coste extra';

export const obtenerProductoPlaceholderVoz = (db: Base): number =>
  obtenerProducto(
    db,
    NOMBRE_PRODUCTO_VOZ,
    'Pedidos por teléfono (no tocar)',
    'Generado automáticamente para pedidos por voz (Retell). No pedir manualmente.',
  );

export const obtenerProductoEnvioWeb = (db: Base): number =>
  obtenerProducto(
    db,
    NOMBRE_PRODUCTO_ENVIO_WEB,
    'Pedidos de la web (no tocar)',
    'Generado automáticamente para los pedidos de la web. No tocar.',
  );

export const obtenerProductoCosteExtra = (db: Base): number =>
  obtenerProducto(
    db,
    NOMBRE_PRODUCTO_COSTE_EXTRA,
    'Costes extras (no tocar)',
    'Generado automáticamente para los costes extras de los pedidos. No tocar.',
  );

function obtenerProducto(db: Base, nombre: string, familia: string, descripcion: string): number {
  const producto = db.sql.get<{ id: number }>`SELECT id FROM productos WHERE nombre = ${nombre} ORDER BY id`;
  if (producto) return producto.id;
  const familiaId =
    db.sql.get<{ id: number }>`SELECT id FROM categorias WHERE nombre = ${familia} ORDER BY id`?.id ??
    db.sql.run`INSERT INTO categorias (nombre, orden, activo) VALUES (${familia}, 999, 1)`.lastInsertRowid;
  return db.sql.run`INSERT INTO productos (categoria_id, nombre, descripcion, precio, disponible, orden)
    VALUES (${familiaId}, ${nombre}, ${descripcion}, 0, 0, 999)`.lastInsertRowid;
}
