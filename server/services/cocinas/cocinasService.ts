// The restaurant has two kitchens. Each has a name, a printer and the device that holds the printer.
import type { Cocina, IdCocina } from '../../../comun/tipos/cocina.ts';
import { PRINCIPAL } from '../../../comun/tipos/equipo.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { textoEscrito } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';
import { getConfig, setConfig } from '../config/configService.ts';
import { idDeTerminal } from '../equipos/equiposService.ts';
import { leerTerminal } from '../equipos/terminalesService.ts';

/**
 * Ids ascend, so a caller that takes the first match gets the lower kitchen.
 */
export const COCINAS: readonly IdCocina[] = [1, 2];

const MAX_NOMBRE = 40;

export const getCocinas = (db: Base): Cocina[] => COCINAS.map((id) => leerCocina(db, id));

/** The others look at the screen. */
export const cocinasConImpresora = (db: Base): Cocina[] =>
  getCocinas(db).filter(({ impresora }) => impresora);

/**
 * A setting that is missing or blank reads as an empty string, hence `||` for the defaults:
 * kitchen 2 without a name is «Cocina 2».
 */
function leerCocina(db: Base, id: IdCocina): Cocina {
  const leer = (campo: string): string => getConfig(db, `cocina${id}_${campo}`)?.trim() ?? '';
  return {
    id,
    nombre: leer('nombre') || `Cocina ${id}`,
    impresora: leer('impresora'),
    equipo: leer('equipo') || PRINCIPAL,
  };
}

/** Only the given fields change; an empty name goes back to the default one. */
export function guardarCocina(
  db: Base,
  cocina: unknown,
  cambios: { nombre?: unknown; impresora?: unknown; equipo?: unknown },
): Cocina {
  const id = exigirCocina(cocina);
  // One transaction, since the device is checked last, when the name and the printer are already
  // written.
  return transaccion(db, () => {
    const guardar = (campo: string, valor: string) => setConfig(db, `cocina${id}_${campo}`, valor);
    if (cambios.nombre !== undefined) guardar('nombre', textoEscrito(cambios.nombre).slice(0, MAX_NOMBRE));
    // An empty printer is accepted, and takes the kitchen out of `cocinasConImpresora`.
    if (cambios.impresora !== undefined) guardar('impresora', textoEscrito(cambios.impresora));
    if (cambios.equipo !== undefined) guardar('equipo', equipoParaGuardar(db, textoEscrito(cambios.equipo)));
    return leerCocina(db, id);
  });
}

export function exigirCocina(valor: unknown): IdCocina {
  // `Number` lets the text '2' of a form or an object key match; null becomes 0 and matches none.
  const id = COCINAS.find((cocina) => cocina === Number(valor));
  if (!id) throw fallo('La cocina debe ser 1 o 2', 400);
  return id;
}

/**
 * The main device is stored as an empty string, which `leerCocina` turns back into `PRINCIPAL`; a
 * terminal must exist, and is stored as «t» and its id.
 */
function equipoParaGuardar(db: Base, equipo: string): string {
  if (!equipo || equipo === PRINCIPAL) return '';
  const id = idDeTerminal(equipo);
  if (!id || !leerTerminal(db, id)) throw fallo('Ese equipo no existe', 400);
  return `t${id}`;
}
