// Products that carry order lines which are no articles of the menu. They are found by their exact names.
import {
  CATEGORIAS_DE_SISTEMA,
  PRODUCTO_TELEFONO,
  PRODUCTOS_DE_SISTEMA,
} from '../../../../comun/filasDeSistema.ts';
import type { Base } from '../../../db/sqlite.ts';

export const [, NOMBRE_PRODUCTO_ENVIO_WEB, NOMBRE_PRODUCTO_COSTE_EXTRA] = PRODUCTOS_DE_SISTEMA;
const [FAMILIA_VOZ, FAMILIA_ENVIO_WEB, FAMILIA_COSTE_EXTRA] = CATEGORIAS_DE_SISTEMA;

export const obtenerProductoPlaceholderVoz = (db: Base): number =>
  obtenerProducto(
    db,
    PRODUCTO_TELEFONO,
    FAMILIA_VOZ,
    'Generado automáticamente para pedidos por voz (Retell). No pedir manualmente.',
  );

export const obtenerProductoEnvioWeb = (db: Base): number =>
  obtenerProducto(
    db,
    NOMBRE_PRODUCTO_ENVIO_WEB,
    FAMILIA_ENVIO_WEB,
    'Generado automáticamente para los pedidos de la web. No tocar.',
  );

export const obtenerProductoCosteExtra = (db: Base): number =>
  obtenerProducto(
    db,
    NOMBRE_PRODUCTO_COSTE_EXTRA,
    FAMILIA_COSTE_EXTRA,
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
