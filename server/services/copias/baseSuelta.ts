// A base that is not the live one: a snapshot, a copy, a staged restore. All of this is for a thread.
import type { ResumenDeCopia } from '../../../comun/tipos/copias.ts';
import { abrirArchivo, type Base, motivoDeFallo } from '../../db/sqlite.ts';

const TABLAS_DEL_RESUMEN = ['pedidos', 'productos', 'categorias', 'clientes', 'facturas', 'cobros_pedido'];

/** Runs the work on that file, which then stands alone, without log. Damage is thrown as `siDanada`. */
export function conBaseSuelta<T>(
  ruta: string,
  comprobacion: 'quick_check' | 'integrity_check',
  siDanada: Error,
  trabajo: (db: Base) => T,
): T {
  const db = abrirArchivo(ruta);
  try {
    // With the lock held no shared memory is needed, which a network folder would not give.
    db.exec('PRAGMA locking_mode = EXCLUSIVE');
    if (db.prepare(`PRAGMA ${comprobacion}(1)`).get()?.[comprobacion] !== 'ok') throw siDanada;
    db.exec('PRAGMA journal_mode = DELETE');
    return trabajo(db);
  } catch (error) {
    throw estaDanada(error) ? siDanada : error;
  } finally {
    db.close();
  }
}

export const estaDanada = (error: unknown): boolean => motivoDeFallo(error) === 'está dañada';

export const hayTabla = (db: Base, tabla: string): boolean =>
  !!db.sql.get`SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = ${tabla}`;

export function resumir(db: Base, mas: string[] = []): ResumenDeCopia {
  const contar = (tabla: string) =>
    hayTabla(db, tabla) ? Number(db.prepare(`SELECT COUNT(*) AS n FROM ${tabla}`).get()?.n) : 0;
  const cuentas = [...TABLAS_DEL_RESUMEN, ...mas].map((tabla) => [tabla, contar(tabla)]);
  const resumen: ResumenDeCopia = Object.fromEntries(cuentas);
  // The table `facturas` holds only those that are registered outside, and most restaurants issue their own.
  return { ...resumen, facturas: resumen.facturas + contar('fact_facturas') };
}

export const estaVacia = ({ productos, pedidos }: ResumenDeCopia): boolean => !productos && !pedidos;

export const BASE_VACIA = 'La base de datos está vacía: se conserva la copia que ya había';
