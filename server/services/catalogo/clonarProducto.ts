// A new product made out of an existing one: beside it, or in another menu.

import { esCarta, flagsNuevosDeCarta } from '../../../comun/cartas.ts';
import { esCategoriaDeSistema, esProductoDeSistema } from '../../../comun/filasDeSistema.ts';
import { nombreDeCopia, sinMarcaDeCopia } from '../../../comun/nombres.ts';
import type { Producto, ProductoCompleto, ProductoCopiado } from '../../../comun/tipos/producto.ts';
import { type Base, lista, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { evaluarAuto } from '../stock/stockService.ts';
import { COLUMNAS } from './camposDeProducto.ts';
import { ponerFamiliaEnCarta } from './familiasService.ts';
import { leerProducto, productoCompleto } from './productoCompleto.ts';

type Canales = Pick<
  Producto,
  'canal_barra' | 'canal_kiosco' | 'canal_telefono' | 'canal_domicilio' | 'visible_web'
>;

/** Another product like this one, right behind it in its family. It is never published online by itself. */
export function clonarProducto(db: Base, productoId: number): ProductoCompleto {
  const origen = productoClonable(db, productoId);
  return transaccion(db, () => {
    const nombre = nombreLibre(db, origen.categoria_id, sinMarcaDeCopia(origen.nombre));
    const id = duplicar(db, origen, { categoriaId: origen.categoria_id, nombre });
    const familia = db.sql.all<{
      id: number;
    }>`SELECT id FROM productos WHERE categoria_id = ${origen.categoria_id}
        AND eliminado = 0 AND id <> ${id} ORDER BY orden, id`.map((fila) => fila.id);
    familia.splice(familia.indexOf(origen.id) + 1, 0, id);
    db.sql.run`UPDATE productos SET orden = key, updated_at = datetime('now')
      FROM json_each(${lista(familia)}) WHERE productos.id = value`;
    return productoCompleto(db, id) as ProductoCompleto;
  });
}

/** A separate product, at the end of the chosen family and offered only in the chosen menu. */
export function copiarProductoACarta(
  db: Base,
  productoId: number,
  { carta, categoria_id }: { carta?: unknown; categoria_id?: unknown },
): ProductoCopiado {
  const elegida = String(carta ?? '')
    .trim()
    .toLowerCase();
  if (!esCarta(elegida)) throw fallo('Elige la carta a la que copiar: local, kiosko, web o domicilio', 400);
  const origen = productoClonable(db, productoId);
  const familia = db.sql.get<{ id: number; nombre: string }>`SELECT id, nombre FROM categorias
    WHERE id = ${Number(categoria_id)} AND eliminado = 0`;
  if (!familia) throw fallo('Elige la familia a la que copiar', 400);
  if (esCategoriaDeSistema(familia.nombre)) throw fallo('No se puede copiar a una familia de sistema', 400);

  return transaccion(db, () => {
    const ocupado = nombresEnUso(db, familia.id).has(comparable(origen.nombre));
    const nombre = ocupado ? nombreLibre(db, familia.id, sinMarcaDeCopia(origen.nombre)) : origen.nombre;
    const ultimo = db.sql.get<{ orden: number }>`SELECT COALESCE(MAX(orden) + 1, 0) AS orden FROM productos
      WHERE categoria_id = ${familia.id}`;
    const id = duplicar(db, origen, {
      categoriaId: familia.id,
      nombre,
      canales: flagsNuevosDeCarta(elegida),
      orden: ultimo?.orden ?? 0,
    });
    ponerFamiliaEnCarta(db, familia.id, elegida, [id]);
    return { id, nombre, producto: productoCompleto(db, id) as ProductoCompleto };
  });
}

function productoClonable(db: Base, productoId: number): Producto {
  const producto = leerProducto(db, productoId);
  if (!producto || producto.eliminado) throw fallo('Producto no encontrado', 404);
  const familia = db.sql.get<{
    nombre: string;
  }>`SELECT nombre FROM categorias WHERE id = ${producto.categoria_id}`;
  if (esProductoDeSistema(producto.nombre) || esCategoriaDeSistema(familia?.nombre)) {
    throw fallo('Los productos de sistema no se pueden clonar', 400);
  }
  return producto;
}

const comparable = (nombre: string): string => nombre.trim().toLowerCase();

const nombresEnUso = (db: Base, categoriaId: number): Set<string> =>
  new Set(
    db.sql.all<{ nombre: string }>`SELECT nombre FROM productos
      WHERE categoria_id = ${categoriaId} AND eliminado = 0`.map((fila) => comparable(fila.nombre)),
  );

function nombreLibre(db: Base, categoriaId: number, base: string): string {
  const usados = nombresEnUso(db, categoriaId);
  return nombreDeCopia(base, (nombre) => usados.has(comparable(nombre)));
}

/** What the form writes, and what it leaves alone but goes along with a copy. */
const COPIADAS = [...COLUMNAS, 'titulos_pasos', 'agotado_auto', 'agotado_tavol'];

/** Copies the row and what hangs on it, but neither its stock nor its link to another product's stock. */
function duplicar(
  db: Base,
  origen: Producto,
  destino: { categoriaId: number; nombre: string; canales?: Canales; orden?: number },
): number {
  const { categoriaId, nombre, canales = { ...origen, visible_web: 0 }, orden = origen.orden } = destino;
  const propios = {
    categoria_id: categoriaId,
    nombre,
    orden,
    stock_actual: origen.stock_gestionado ? 0 : null,
    descuenta_de: null,
    canal_barra: canales.canal_barra,
    canal_kiosco: canales.canal_kiosco,
    canal_telefono: canales.canal_telefono,
    canal_domicilio: canales.canal_domicilio,
    visible_web: canales.visible_web,
  };
  const valores = COPIADAS.map((columna) => (columna in propios ? `:${columna}` : columna));
  const copia = db.prepare(`INSERT INTO productos (${COPIADAS.join(', ')})
    SELECT ${valores.join(', ')} FROM productos WHERE id = :id`);
  const id = Number(copia.run({ ...propios, id: origen.id }).lastInsertRowid);
  db.sql.run`INSERT INTO producto_opciones (producto_id, texto, orden)
    SELECT ${id}, texto, orden FROM producto_opciones WHERE producto_id = ${origen.id} ORDER BY orden, id`;
  db.sql.run`INSERT INTO producto_ingredientes (producto_id, texto, orden)
    SELECT ${id}, texto, orden FROM producto_ingredientes WHERE producto_id = ${origen.id} ORDER BY orden, id`;
  db.sql.run`INSERT INTO producto_alergenos (producto_id, alergeno)
    SELECT ${id}, alergeno FROM producto_alergenos WHERE producto_id = ${origen.id}`;
  copiarGrupos(db, origen.id, id);
  if (origen.descuenta_de !== null) evaluarAuto(db, `p${id}`);
  return id;
}

/** The copies go in without uid, so that the base gives them new ones. */
function copiarGrupos(db: Base, origenId: number, id: number): void {
  const grupos = db.sql.all<{ id: number }>`SELECT id FROM producto_grupos
    WHERE producto_id = ${origenId} ORDER BY orden, id`;
  for (const grupo of grupos) {
    const { lastInsertRowid } = db.sql.run`INSERT INTO producto_grupos
      (producto_id, nombre, obligatorio, max_selecciones, orden, solo_si_grupo, solo_si_opcion)
      SELECT ${id}, nombre, obligatorio, max_selecciones, orden, solo_si_grupo, solo_si_opcion
      FROM producto_grupos WHERE id = ${grupo.id}`;
    db.sql.run`INSERT INTO producto_grupo_opciones (grupo_id, texto, suplemento, orden, producto_id, articulo)
      SELECT ${lastInsertRowid}, texto, suplemento, orden, NULLIF(producto_id, ${origenId}), articulo
      FROM producto_grupo_opciones WHERE grupo_id = ${grupo.id} ORDER BY orden, id`;
  }
}
