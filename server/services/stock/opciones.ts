// Step options that take stock off an article: what a sold line consumes, and bringing options under control.
import { clave, colapsar } from '../../../comun/nombres.ts';
import { compararNombres } from '../../../comun/orden.ts';
import {
  type ArticuloDeInventario,
  type ArticuloStock,
  NINGUNO,
  type OpcionSinArticulo,
} from '../../../comun/tipos/stock.ts';
import { type Base, lista, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { leerDetalleGuardado } from '../catalogo/detalleGuardado.ts';
import { idSinPrefijo, ingredienteId } from '../catalogo/idsEstables.ts';
import { articulosDeOpciones, type OpcionConEnlace } from './articuloDeOpcion.ts';
import { guardarStock, leerArticulo, leerUnidad, normalizarUnidad, redondear } from './articulos.ts';
import { categoriaSugerida, clasificarOpcion } from './clasificacion.ts';
import { registrarVenta } from './movimientos.ts';

const MAX_NOMBRES = 500;
const MAX_NOMBRE = 120;

/** Article reference → times that one unit of the line consumes it through its chosen options. */
export function consumosDeOpciones(db: Base, detalle: unknown, productoId: number): Map<string, number> {
  const consumos = new Map<string, number>();
  const entradas = leerDetalleGuardado(detalle)?.opciones;
  if (!Array.isArray(entradas) || !entradas.length) return consumos;
  const uids = entradas.flatMap((entrada) => idSinPrefijo(entrada?.opcion_id, 'o') ?? []);
  const filas = db.sql.all<{
    uid: number;
    texto: string;
    producto_id: number | null;
    articulo: string | null;
  }>`
    SELECT uid, texto, producto_id, articulo FROM producto_grupo_opciones
    WHERE uid IN (SELECT value FROM json_each(${lista(uids)}))`;
  const articulos = articulosDeOpciones(db, filas);
  const refs = new Map(
    filas.map(({ uid, producto_id }, i) => [uid, producto_id ? `p${producto_id}` : articulos[i]?.efectivo]),
  );
  for (const uid of uids) {
    const ref = refs.get(uid);
    if (ref && ref !== `p${productoId}`) consumos.set(ref, (consumos.get(ref) ?? 0) + 1);
  }
  return consumos;
}

/**
 * Takes units off an ingredient or supply (below 0), or gives them back. Only those counted in units: the
 * management web works the others out from its recipes. True when stock changed.
 */
export function ajustarPorVentaDeOpcion(db: Base, ref: string, delta: number): boolean {
  const articulo = leerArticulo(db, ref);
  if (!delta || !articulo?.gestionar_stock || articulo.tipo === 'producto') return false;
  if (articulo.stock === null || normalizarUnidad(articulo.unidad_guardada) !== 'ud') return false;
  guardarStock(db, ref, redondear(articulo.stock + delta));
  registrarVenta(db, ref, delta);
  return true;
}

interface OpcionLibre extends OpcionConEnlace {
  id: number;
  grupo: string;
  producto: string;
}

/** Options that consume nothing although nobody has said so. */
function opcionesLibres(db: Base): OpcionLibre[] {
  const opciones = db.sql.all<OpcionLibre>`
    SELECT o.id, o.texto, o.articulo, g.nombre AS grupo, p.nombre AS producto
    FROM producto_grupo_opciones o JOIN producto_grupos g ON g.id = o.grupo_id
    JOIN productos p ON p.id = g.producto_id
    WHERE p.eliminado = 0 AND o.producto_id IS NULL AND o.articulo IS NOT ${NINGUNO}
    ORDER BY p.orden, p.id, g.orden, g.id, o.orden, o.id`;
  const articulos = articulosDeOpciones(db, opciones);
  return opciones.filter((_, i) => !articulos[i]?.efectivo);
}

export function opcionesSinArticulo(db: Base): OpcionSinArticulo[] {
  const grupos = Map.groupBy(opcionesLibres(db), ({ texto }) => clave(texto));
  grupos.delete('');
  return [...grupos.values()]
    .map((opciones): OpcionSinArticulo => {
      const modificadores = opciones.filter(
        ({ texto, grupo }) => clasificarOpcion(texto, grupo) === 'modificador',
      );
      return {
        nombre: (opciones[0]?.texto ?? '').trim(),
        veces: opciones.length,
        productos: [...new Set(opciones.map(({ producto }) => producto))].slice(0, 6),
        grupos: [...new Set(opciones.map(({ grupo }) => grupo))].slice(0, 4),
        sugerencia: modificadores.length * 2 > opciones.length ? 'modificador' : 'consumible',
      };
    })
    .sort((a, b) => compararNombres(a.nombre, b.nombre));
}

/**
 * Links every text option of those names to an article, or marks it as consuming nothing; what the owner
 * chose before stays. Null takes every link away. Answers how many options were written.
 */
export function vincularOpciones(db: Base, nombres: readonly unknown[], articulo: string | null): number {
  const ref = articulo === null || articulo === NINGUNO ? articulo : leerArticulo(db, articulo)?.ref;
  if (ref === undefined) throw fallo('Ese artículo no existe.', 404);
  const claves = new Set(nombres.map((nombre) => clave(nombre)).filter(Boolean));
  if (!claves.size) throw fallo('Indica al menos un nombre.', 400);
  return transaccion(db, () => {
    const opciones = db.sql.all<{ id: number; texto: string; articulo: string | null }>`
      SELECT id, texto, articulo FROM producto_grupo_opciones WHERE producto_id IS NULL`;
    const ids = opciones
      .filter((opcion) => claves.has(clave(opcion.texto)) && (ref === null || opcion.articulo === null))
      .map(({ id }) => id);
    return enlazar(db, ids, ref);
  });
}

const enlazar = (db: Base, ids: readonly number[], ref: string | null): number =>
  db.sql.run`UPDATE producto_grupo_opciones SET articulo = ${ref}
    WHERE id IN (SELECT value FROM json_each(${lista(ids)}))`.changes;

/** One controlled ingredient per name; options of that name that consumed nothing start taking stock off it. */
export function crearArticulos(
  db: Base,
  nombres: readonly unknown[],
  { unidad }: { unidad?: unknown } = {},
): ArticuloDeInventario[] {
  const limpios = [...new Set(nombres.map(colapsar).filter(Boolean))].slice(0, MAX_NOMBRES);
  if (!limpios.length) throw fallo('Escribe al menos un nombre.', 400);
  if (limpios.some((nombre) => nombre.length > MAX_NOMBRE))
    throw fallo(`Un nombre es demasiado largo (máximo ${MAX_NOMBRE} caracteres).`, 400);
  const suUnidad = (typeof unidad === 'string' && leerUnidad(unidad)) || 'ud';
  return transaccion(db, () => {
    const libres = opcionesLibres(db);
    const refs = new Map(
      limpios.map((nombre) => [clave(nombre), controlarIngrediente(db, nombre, suUnidad)]),
    );
    // A name such as «+ queso» is not the one by which its options look for their article.
    const propios = articulosDeOpciones(db, libres);
    const sueltas = libres.filter(({ texto }, i) => refs.get(clave(texto)) !== propios[i]?.efectivo);
    for (const [nombre, opciones] of Map.groupBy(sueltas, ({ texto }) => clave(texto))) {
      const ref = refs.get(nombre);
      if (ref)
        enlazar(
          db,
          opciones.map(({ id }) => id),
          ref,
        );
    }
    return limpios.map((nombre) => ({
      ...(leerArticulo(db, refs.get(clave(nombre))) as ArticuloStock),
      usos: 0,
    }));
  });
}

function controlarIngrediente(db: Base, nombre: string, unidad: string): string {
  const id = ingredienteId(db, nombre);
  const clase = categoriaSugerida(nombre) === 'producto' ? 'producto' : null;
  db.sql.run`UPDATE ingredientes SET gestionar_stock = 1, unidad = COALESCE(NULLIF(unidad, ''), ${unidad}),
    clase = COALESCE(clase, ${clase}) WHERE id = ${id}`;
  return `i${id}`;
}
