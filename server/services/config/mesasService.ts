/*
 * Keeps how many tables each zone has in the settings, using the zone's default where none can be
 * read, and their sum under mesas_cantidad. That sum is a stored copy, so sincronizarTotalMesas
 * has to run after a zone's count changes, as asegurarMesasPorZonas does once it has filled in the
 * missing zones.
 */
import * as reglas from '../../../comun/mesas.ts';
import type { Base } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { getConfig, setConfig } from './configService.ts';

const CLAVE_TOTAL = 'mesas_cantidad';
const MAXIMO_MESAS_POR_ZONA = 200;

export const normalizarMesa = (mesa: unknown): string | null => reglas.normalizarMesa(mesa) || null;

const cantidadesMesas = (db: Base): (reglas.Zona & { cantidad: number })[] =>
  reglas.ZONAS.map((zona) => ({
    ...zona,
    cantidad: reglas.leerCantidad(getConfig(db, zona.clave)) ?? zona.defecto,
  }));

export const sumaMesas = (db: Base): number =>
  cantidadesMesas(db).reduce((total, zona) => total + zona.cantidad, 0);

export const sincronizarTotalMesas = (db: Base): void => setConfig(db, CLAVE_TOTAL, sumaMesas(db));

export function validarCantidadZona(valor: unknown): string {
  const cantidad = reglas.leerCantidad(valor);
  if (cantidad === null || cantidad > MAXIMO_MESAS_POR_ZONA) {
    throw fallo(`El número de mesas debe ser un entero entre 0 y ${MAXIMO_MESAS_POR_ZONA}`, 400);
  }
  return String(cantidad);
}

/** At every opening: gives a base from before the zones its three counts; what the owner set stays. */
export function asegurarMesasPorZonas(db: Base): boolean {
  const faltan = reglas.ZONAS.filter(
    ({ clave }) => !db.sql.get`SELECT 1 FROM configuracion WHERE clave = ${clave}`,
  );
  if (!faltan.length) return false;
  // Read first, because sincronizarTotalMesas overwrites this key below.
  const totalAntiguo = reglas.leerCantidad(getConfig(db, CLAVE_TOTAL));
  // With an old total of 30 and no zone rows, mesas_salon takes 30 and the others their defaults;
  // a total of 0 or none leaves the default there too.
  for (const { clave, defecto } of faltan) {
    setConfig(db, clave, clave === 'mesas_salon' && totalAntiguo ? totalAntiguo : defecto);
  }
  sincronizarTotalMesas(db);
  return true;
}
