// Stock between this system and the management web. That one keeps the recipes, so it sends the levels of
// ingredients and supplies; products are counted here, and only their delivery notes come from it.
import type { ArticuloStock } from '../../../comun/tipos/stock.ts';
import { type Base, lista, transaccion } from '../../db/sqlite.ts';
import { huellaDeJson } from '../../utils/huella.ts';
import { cursorDe } from '../config/secuencias.ts';
import { estaAgotado, evaluarAuto } from './agotados.ts';
import {
  escribirArticulo,
  guardarStock,
  leerArticulo,
  leerUnidad,
  normalizarUnidad,
  redondear,
} from './articulos.ts';
import { listarArticulos } from './inventario.ts';
import { registrarMovimiento } from './movimientos.ts';

/**
 * Applies the levels and delivery notes that the management web sends, and prepares the articles
 * and movements that it reads. Both kinds of input take the same path, one transaction per batch:
 * read the article, look for a reason to ignore the item, else write it and run the stock rule. An
 * ignored item is returned with its reason and does not stop the others. Levels are refused for
 * products and delivery notes for everything else, so no article is fed by both.
 */
export interface Nivel {
  articulo: string;
  cantidad: number;
  unidad?: string | null;
  calculado_at: string;
  minimo?: number;
}

export interface Entrada {
  /** Each id is applied once, ever. */
  id: string;
  articulo: string;
  /** Below 0 it undoes a delivery note. */
  cantidad: number;
  unidad?: string | null;
  fecha_hora: string;
  motivo?: string | null;
}

/** `cambios` names the articles that sold out or came back. `completo`: those left out have no level any more. */
export function aplicarNiveles(db: Base, niveles: readonly Nivel[], { completo = false } = {}) {
  return transaccion(db, () => {
    const ignorados: { articulo: string; motivo: string }[] = [];
    const cambios: string[] = [];
    const enviados: string[] = [];
    for (const nivel of niveles) {
      const articulo = leerArticulo(db, nivel.articulo);
      // Noted before the checks, so an article whose level is ignored still counts as sent and
      // keeps its nivel_at when the list is complete.
      if (articulo) enviados.push(articulo.ref);
      const motivo = articulo ? reparoAlNivel(articulo, nivel) : 'desconocido';
      if (motivo) ignorados.push({ articulo: nivel.articulo, motivo });
      else if (articulo && ponerNivel(db, articulo, nivel)) cambios.push(nivel.articulo);
    }
    if (completo) quitarNivelesSalvo(db, enviados);
    return { aplicados: niveles.length - ignorados.length, ignorados, cambios };
  });
}

function reparoAlNivel(articulo: ArticuloStock, { unidad, calculado_at }: Nivel): string | null {
  const { tipo, unidad_guardada, nivel_at, recuento_at } = articulo;
  const calculado = Date.parse(calculado_at);
  if (tipo === 'producto') return 'desconocido';
  // Units are compared only when both sides have one, and in their normal form, so "kilos" matches
  // "kg".
  if (unidad && unidad_guardada && normalizarUnidad(unidad) !== normalizarUnidad(unidad_guardada))
    return 'unidad';
  // An equal instant is refused too, so sending the same level twice applies it once. Against a
  // count the test is strict: a level calculated at 10:00 loses to a count made at 10:05 but
  // replaces one made at 10:00.
  if (nivel_at && Date.parse(nivel_at) >= calculado) return 'anterior';
  return recuento_at && Date.parse(recuento_at) > calculado ? 'recuento_posterior' : null;
}

function ponerNivel(
  db: Base,
  articulo: ArticuloStock,
  { cantidad, calculado_at, unidad, minimo }: Nivel,
): boolean {
  // A negative level is stored as 0. The sent unit only fills a gap and never replaces a stored
  // one, and an absent minimum leaves the current one. No movement is registered for a level.
  escribirArticulo(db, articulo.ref, {
    stock_actual: Math.max(0, redondear(cantidad)),
    nivel_at: calculado_at,
    ...(unidad && !articulo.unidad_guardada && { unidad: leerUnidad(normalizarUnidad(unidad)) }),
    ...(minimo !== undefined && { minimo: Math.max(0, redondear(minimo)) }),
  });
  return cambiaElAgotado(db, articulo);
}

/**
 * evaluarAuto runs first because it writes the state. Its true is not enough: a product already
 * sold out by the web's list that reaches 0 gets its own mark, yet it was sold out before and
 * after, so it is not reported.
 */
const cambiaElAgotado = (db: Base, antes: ArticuloStock): boolean =>
  evaluarAuto(db, antes.ref) && estaAgotado(db, antes.ref) !== antes.agotado;

/**
 * Only the mark of the level goes; the quantity stays. With no references at all, NOT IN holds for
 * every row and all levels lose their mark.
 */
function quitarNivelesSalvo(db: Base, refs: string[]): void {
  db.sql.run`UPDATE ingredientes SET nivel_at = NULL
    WHERE nivel_at IS NOT NULL AND 'i' || id NOT IN (SELECT value FROM json_each(${lista(refs)}))`;
  db.sql.run`UPDATE insumos SET nivel_at = NULL
    WHERE nivel_at IS NOT NULL AND 's' || id NOT IN (SELECT value FROM json_each(${lista(refs)}))`;
}

/** An ignored entry leaves no trace, so it can be sent again. */
export function aplicarEntradas(db: Base, entradas: readonly Entrada[]) {
  return transaccion(db, () => {
    const ignoradas: { id: string; motivo: string }[] = [];
    const cambios: string[] = [];
    for (const entrada of entradas) {
      const articulo = leerArticulo(db, entrada.articulo);
      const motivo = articulo ? reparoALaEntrada(db, articulo, entrada) : 'desconocido';
      if (motivo) ignoradas.push({ id: entrada.id, motivo });
      else if (articulo && sumarEntrada(db, articulo, entrada)) cambios.push(entrada.articulo);
    }
    return { aplicadas: entradas.length - ignoradas.length, ignoradas, cambios };
  });
}

function reparoALaEntrada(
  db: Base,
  articulo: ArticuloStock,
  { id, unidad, fecha_hora }: Entrada,
): string | null {
  // Its level already includes what was bought.
  if (articulo.tipo !== 'producto') return 'usa_niveles';
  // Ids are stored as the batch advances, so a duplicate within the same batch is caught as well.
  if (db.sql.get`SELECT 1 FROM stock_entradas_gestion WHERE id = ${id}`) return 'repetida';
  if (unidad && normalizarUnidad(unidad) !== 'ud') return 'unidad';
  // What arrived before the last count was already on the shelf when it was counted, so adding it
  // would count it twice.
  if (articulo.recuento_at && Date.parse(fecha_hora) < Date.parse(articulo.recuento_at))
    return 'anterior_a_recuento';
  return articulo.gestionar_stock ? null : 'sin_gestionar';
}

function sumarEntrada(
  db: Base,
  articulo: ArticuloStock,
  { id, cantidad, motivo, fecha_hora }: Entrada,
): boolean {
  // An unknown stock starts from 0, and the result may go below it: 2 in store and a note of -5
  // leave -3, which the stock rule treats as sold out.
  const stockDespues = redondear((articulo.stock ?? 0) + cantidad);
  // Saved without the count mark; otherwise other notes with earlier dates would then be refused
  // as anterior_a_recuento.
  guardarStock(db, articulo.ref, stockDespues);
  registrarMovimiento(db, {
    articulo: articulo.ref,
    tipo: cantidad > 0 ? 'entrada' : 'ajuste',
    cantidad,
    stockDespues,
    unidad: 'ud',
    motivo: motivo || 'Albarán',
    fecha: fecha_hora,
    origen: 'gestion',
  });
  db.sql.run`INSERT INTO stock_entradas_gestion (id) VALUES (${id})`;
  return cambiaElAgotado(db, articulo);
}

/** The web's own sold-out list does not come back to it as `agotado`. */
export const articulosParaGestion = (db: Base) =>
  listarArticulos(db).map((articulo) => ({
    articulo: articulo.ref,
    tipo: articulo.tipo,
    nombre: articulo.nombre,
    unidad: articulo.unidad_guardada,
    gestionar_stock: articulo.gestionar_stock,
    agotado: articulo.agotado_propio,
    cantidad: articulo.stock ?? undefined,
    minimo: articulo.minimo ?? undefined,
  }));

/**
 * A caller that already holds the list can pass it and spare the queries.
 */
export const hashStock = (db: Base, articulos = articulosParaGestion(db)): string => huellaDeJson(articulos);

/**
 * `desde` is exclusive, so passing the last seq received continues without repeating it. Null
 * columns are dropped from each row, and `contado` appears only for counts.
 */
export const listarMovimientosDesde = (db: Base, desde: number, limite: number) =>
  db.sql.all<{ seq: number }>`SELECT gseq AS seq, id, fecha_hora, articulo, tipo,
      coalesce(nullif(origen, ''), 'tavol') AS origen, cantidad, nullif(unidad, '') AS unidad,
      iif(tipo = 'recuento', stock_despues, NULL) AS contado, stock_despues, nullif(motivo, '') AS motivo
    FROM stock_movimientos WHERE gseq > ${desde} ORDER BY gseq LIMIT ${limite}`.map(
    (fila) => Object.fromEntries(Object.entries(fila).filter(([, valor]) => valor !== null)) as typeof fila,
  );

export const cursorMovimientos = (db: Base): number => cursorDe(db, 'stock', ['stock_movimientos']);
