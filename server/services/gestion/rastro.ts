// What the management web last asked for and sent, for the owner to see.

import { compararNombres } from '../../../comun/orden.ts';
import type { EstadoGestion, ProductoNombrado } from '../../../comun/tipos/gestion.ts';
import { type Base, lista, transaccion } from '../../db/sqlite.ts';
import { leerJson } from '../../utils/json.ts';
import { getConfig, setConfig } from '../config/configService.ts';
import { aIsoZ } from '../tunel/protocolo/protocolo.ts';
import { estaActiva, hayConcesion, K, tieneClave } from './enlace.ts';
import { tavolId } from './tavolId.ts';

/** The web asks several times a minute, and each note is a write to the disk. */
const ENTRE_CONSULTAS_MS = 10_000;

/**
 * This lives in memory, one entry per open base, so the first query after a restart is noted at
 * once.
 */
const anotadas = new WeakMap<Base, number>();

/**
 * A missing or non-numeric setting reads as 0, and below an empty text reads as null, so the
 * screen can tell that nothing has come yet.
 */
const numero = (db: Base, clave: string): number => Number(getConfig(db, clave)) || 0;
const texto = (db: Base, clave: string): string | null => getConfig(db, clave) || null;

export function estadoAjustes(db: Base): EstadoGestion {
  const puerto = numero(db, 'tunel_puerto_asignado');
  const costes = costesDeEstado(db);
  return {
    activo: estaActiva(db),
    tiene_clave: tieneClave(db),
    por_administrador: hayConcesion(db),
    tavol_id: tavolId(db),
    puerto_tunel: Number.isInteger(puerto) && puerto > 0 ? puerto : null,
    ultima_consulta: texto(db, K.ultimaConsulta),
    ultima_consulta_ruta: texto(db, K.ultimaRuta),
    ultima_recepcion_costes: costes.recibido,
    costes_version: costes.version,
    costes_productos: costes.productos,
    costes_opciones: costes.opciones,
    agotados: db.sql.all<ProductoNombrado>`SELECT id, nombre FROM productos
      WHERE id IN (SELECT value FROM json_each(${lista(leerAgotados(db))}))`.sort((a, b) =>
      compararNombres(a.nombre, b.nombre),
    ),
    stock: {
      controlados: contarControlados(db),
      niveles_en: texto(db, K.stockNivelesEn),
      niveles_aplicados: numero(db, K.stockNivelesN),
      entradas_en: texto(db, K.stockEntradasEn),
      entradas_aplicadas: numero(db, K.stockEntradasN),
    },
  };
}

const contarControlados = (db: Base): number =>
  db.sql.get<{ n: number }>`SELECT (SELECT count(*) FROM ingredientes WHERE gestionar_stock = 1)
    + (SELECT count(*) FROM insumos WHERE gestionar_stock = 1)
    + (SELECT count(*) FROM productos WHERE stock_gestionado = 1 AND eliminado = 0) AS n`?.n ?? 0;

/**
 * The owner's screen and the status answer both take their figures from here, so they cannot
 * differ in how they read them.
 */
export const costesDeEstado = (db: Base) => ({
  version: numero(db, K.costesVersion),
  recibido: texto(db, K.costesRecibidos),
  productos: numero(db, K.costesProductos),
  opciones: numero(db, K.costesOpciones),
});

export function leerAgotados(db: Base): number[] {
  const ids = leerJson(getConfig(db, K.agotados));
  // Anything but a list counts as empty and values that are not integers are dropped, so one odd
  // entry does not spoil the rest.
  return Array.isArray(ids) ? ids.filter(Number.isInteger) : [];
}

export function anotarConsulta(db: Base, ruta: string, ahora = Date.now()): void {
  // A query within 10 seconds of the last note leaves no trace, not even its route. The absolute
  // difference keeps a clock that was set back from silencing the notes until it catches up.
  if (Math.abs(ahora - (anotadas.get(db) ?? 0)) < ENTRE_CONSULTAS_MS) return;
  // It is set before the write, so a write that fails is not tried again at the next query but
  // after the interval.
  anotadas.set(db, ahora);
  // Both settings change together, so the time and route shown belong to the same query.
  transaccion(db, () => {
    setConfig(db, K.ultimaConsulta, aIsoZ(ahora));
    setConfig(db, K.ultimaRuta, ruta.slice(0, 60));
  });
}

export function anotarStock(db: Base, tipo: 'niveles' | 'entradas', aplicados: number): void {
  // Levels and delivery notes have separate pairs of settings, so one kind does not overwrite the
  // other. The count is that of the last call, not a running total.
  const [cuando, cuantos] =
    tipo === 'niveles' ? [K.stockNivelesEn, K.stockNivelesN] : [K.stockEntradasEn, K.stockEntradasN];
  setConfig(db, cuando, aIsoZ(Date.now()));
  setConfig(db, cuantos, aplicados);
}
