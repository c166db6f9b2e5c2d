// Sales channels: an article is available in one when both its family and itself allow it.
import { nombresAlergenos } from '../../../comun/alergenos.ts';
import { CATEGORIAS_DE_SISTEMA, PRODUCTOS_DE_SISTEMA } from '../../../comun/filasDeSistema.ts';
import type { Canal, CartaDelCanal } from '../../../comun/tipos/canales.ts';
import type { Producto } from '../../../comun/tipos/producto.ts';
import { leerTitulosPasos } from '../../../comun/titulosPasos.ts';
import { type Base, lista } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { alergenosDeProductos } from './alergenosService.ts';
import { extrasDeProductos } from './extrasService.ts';
import { ingredientesDeProductos } from './ingredientesService.ts';
import { columnaDeProducto } from './matrizCanales.ts';

export { crearCategoriaCumpleanos, guardarCanales, matrizCanales } from './matrizCanales.ts';

const ETIQUETAS: Record<Canal, string> = {
  barra: 'la barra',
  kiosco: 'los kioscos',
  web: 'la carta web',
  telefono: 'el teléfono',
  domicilio: 'el reparto a domicilio',
};

const ALIAS: Record<string, Canal> = {
  barra: 'barra',
  tpv: 'barra',
  kiosco: 'kiosco',
  kioscos: 'kiosco',
  kiosk: 'kiosco',
  web: 'web',
  cartaweb: 'web',
  telefono: 'telefono',
  teléfono: 'telefono',
  voz: 'telefono',
  retell: 'telefono',
  domicilio: 'domicilio',
  reparto: 'domicilio',
  adomicilio: 'domicilio',
};

/** Only staff can type the price of a free-price article. */
const PRECIO_LIBRE: readonly Canal[] = ['barra', 'domicilio'];

const literales = (nombres: readonly string[]): string =>
  nombres.map((nombre) => `'${nombre.replaceAll("'", "''")}'`).join(', ');

export const normalizarCanal = (valor: unknown): Canal | null => {
  const escrito = String(valor ?? '')
    .toLowerCase()
    .replace(/[\s_-]/g, '');
  return Object.hasOwn(ALIAS, escrito) ? (ALIAS[escrito] ?? null) : null;
};

/** SQL that holds for what the channel may order; for a query with `productos p` and its family `categorias c`. */
export function condicionSql(valor: unknown): string {
  const canal = normalizarCanal(valor);
  if (!canal) return '1 = 1';
  return `c.canal_${canal} = 1 AND p.${columnaDeProducto(canal)} = 1
    ${PRECIO_LIBRE.includes(canal) ? '' : 'AND p.precio_libre = 0'}
    AND p.eliminado = 0 AND c.eliminado = 0
    AND p.nombre NOT IN (${literales(PRODUCTOS_DE_SISTEMA)}) AND c.nombre NOT IN (${literales(CATEGORIAS_DE_SISTEMA)})`;
}

/** The same for the families that the channel shows; for `categorias` without alias. */
export function condicionFamiliaSql(valor: unknown): string {
  const canal = normalizarCanal(valor);
  if (!canal) return '1 = 1';
  return `eliminado = 0 AND canal_${canal} = 1 AND nombre NOT IN (${literales(CATEGORIAS_DE_SISTEMA)})`;
}

/** Refuses the whole order when the channel may not order one of its products. Call it before writing. */
export function exigirDisponiblesEnCanal(db: Base, valor: unknown, productoIds: readonly unknown[]): void {
  const canal = normalizarCanal(valor);
  if (!canal) return;
  const ids = [...new Set(productoIds.map(Number))];
  const disponibles = disponiblesEn(db, canal, ids);
  const rechazados = ids.filter((id) => !disponibles.has(id));
  if (!rechazados.length) return;
  const nombres = db.sql.all<{ nombre: string }>`SELECT nombre FROM productos
      WHERE id IN (SELECT value FROM json_each(${lista(rechazados)})) ORDER BY id`.map(
    ({ nombre }) => `"${nombre}"`,
  );
  const quienes = nombres.join(', ') || 'Un producto que no existe';
  const verbo = nombres.length > 1 ? 'no están disponibles en' : 'no está disponible en';
  throw fallo(`${quienes} ${verbo} ${ETIQUETAS[canal]}`, 409, 'NO_DISPONIBLE_EN_CANAL');
}

function disponiblesEn(db: Base, canal: Canal, productoIds: readonly number[]): Set<number> {
  if (!productoIds.length) return new Set();
  const filas = db
    .prepare(
      `SELECT p.id FROM productos p JOIN categorias c ON c.id = p.categoria_id
      WHERE p.id IN (SELECT value FROM json_each(?)) AND ${condicionSql(canal)}`,
    )
    .all(lista(productoIds)) as { id: number }[];
  return new Set(filas.map(({ id }) => id));
}

/** What the channel offers of its active families, sold out or not, in the menu's order. */
export const productosDelCanal = (db: Base, canal: Canal) =>
  db
    .prepare(
      `SELECT p.*, c.nombre AS familia FROM productos p JOIN categorias c ON c.id = p.categoria_id
      WHERE c.activo = 1 AND ${condicionSql(canal)} ORDER BY c.orden, c.id, p.orden, p.id`,
    )
    .all() as unknown as (Producto & { familia: string })[];

/** The menu of one channel, for consumers outside. */
export function cartaDelCanal(db: Base, valor: unknown): CartaDelCanal {
  const canal = normalizarCanal(valor);
  if (!canal) throw fallo('Canal desconocido', 409, 'NO_DISPONIBLE_EN_CANAL');
  const filas = productosDelCanal(db, canal);
  const ids = filas.map(({ id }) => id);
  const ingredientes = ingredientesDeProductos(db, ids);
  const extras = extrasDeProductos(db, ids);
  const alergenos = alergenosDeProductos(db, ids);
  const familias = [...Map.groupBy(filas, ({ categoria_id }) => categoria_id)];
  return {
    canal,
    categorias: familias.map(([id, productos]) => ({
      id,
      nombre: productos[0]?.familia ?? '',
      productos: productos.map((producto) => ({
        id: producto.id,
        nombre: producto.nombre,
        descripcion: producto.descripcion,
        precio: producto.precio,
        foto_path: producto.foto_path,
        disponible: producto.disponible === 1,
        ingredientes: ingredientes.get(producto.id) ?? [],
        extras_disponibles: extras.get(producto.id) ?? [],
        titulos_pasos: leerTitulosPasos(producto.titulos_pasos),
        alergenos: alergenos.get(producto.id) ?? [],
        alergenos_nombres: nombresAlergenos(alergenos.get(producto.id) ?? []),
      })),
    })),
  };
}
