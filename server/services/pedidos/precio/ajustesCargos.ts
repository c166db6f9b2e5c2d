// The automatic charges as the settings show and change them.
import type { Cargo } from '../../../../comun/tipos/cargo.ts';
import { type Base, transaccion } from '../../../db/sqlite.ts';
import { fallo } from '../../../utils/fallo.ts';
import { setConfig } from '../../config/configService.ts';
import {
  CARGOS_AUTOMATICOS,
  type CargoAutomatico,
  cargoActivo,
  IMPORTE_MAXIMO,
  importeCargo,
  importeGuardadoCargo,
} from './cargosAutomaticos.ts';

/**
 * Lists the automatic charges with their current settings and saves changes to them. A save first
 * collects the changes in a map, checking the amounts, then writes them in one transaction and
 * returns the list read afresh. In that list the effective amount is 0 while a charge is off, next
 * to the stored one, which switching off leaves alone.
 */
export const listarCargos = (db: Base): Cargo[] =>
  CARGOS_AUTOMATICOS.map((cargo) => ({
    id: cargo.id,
    concepto: cargo.concepto,
    importe: importeCargo(db, cargo),
    activo: cargoActivo(db, cargo),
    importe_guardado: importeGuardadoCargo(db, cargo),
    aplicaA: cargo.aplicaA,
    tipos: cargo.tipos,
  }));

/** `bolsa` and `domicilio` are cents; `activos` switches each on or off. What is absent stays. */
export function guardarCargos(db: Base, datos: Record<string, unknown>): Cargo[] {
  // Object() turns a missing `activos` into an empty object, on which `in` does not throw.
  const activos: Record<string, unknown> = Object(datos.activos);
  const cambios = new Map<string, string>();
  for (const cargo of CARGOS_AUTOMATICOS) {
    if (cargo.id in activos) cambios.set(cargo.claveActivo, activos[cargo.id] ? 'si' : 'no');
    // A bad amount throws here, before anything is written, so the switches sent with it are not
    // saved either.
    if (cargo.id in datos) cambios.set(cargo.clave, String(leerImporte(cargo, datos[cargo.id])));
  }
  return transaccion(db, () => {
    for (const [clave, valor] of cambios) setConfig(db, clave, valor);
    return listarCargos(db);
  });
}

function leerImporte({ concepto }: CargoAutomatico, valor: unknown): number {
  // " 25 " gives 25 and null gives 0, but a blank string stays a string and is refused.
  const importe = typeof valor === 'string' && valor.trim() ? Number(valor) : (valor ?? 0);
  if (typeof importe === 'number' && Number.isInteger(importe) && importe >= 0 && importe <= IMPORTE_MAXIMO) {
    return importe;
  }
  throw fallo(`El importe de "${concepto}" debe ser un número de céntimos entre 0 y ${IMPORTE_MAXIMO}`, 400);
}
