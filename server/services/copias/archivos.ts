// The files that a copy holds, and where they wait. Terminals load this too: it needs no base.
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';

/** Names inside the data folder. The first three are also those inside a full copy and a staged restore. */
export const BASE = 'pos.db';
export const FOTOS = 'uploads';
export const PLANTILLA = 'ticket-plantilla.txt';
export const EN_CURSO = 'copia-en-curso';
export const PENDIENTE = 'restauracion-pendiente';
export const ANTES_DE_RESTAURAR = 'antes-de-restaurar';
export const ANTES_DE_SER_TERMINAL = 'antes-de-pasar-a-terminal';

/** A path inside a copy, joined by «/», that cannot leave the folder into which it is written. */
export const esRutaSegura = (ruta: string): boolean =>
  ruta.split('/').every((tramo) => !['', '.', '..'].includes(tramo) && !/[\\:\0]/.test(tramo));

export const esRutaDeFoto = (ruta: string): boolean => ruta.startsWith(`${FOTOS}/`) && esRutaSegura(ruta);

export interface ArchivoDeCopia {
  /** Its path inside the copy. */
  nombre: string;
  origen: string;
}

/** Every regular file at any depth. A folder that cannot be read gives nothing. */
export async function listarFotos(carpeta: string, prefijo = FOTOS): Promise<ArchivoDeCopia[]> {
  const fotos: ArchivoDeCopia[] = [];
  for (const entrada of await readdir(carpeta, { withFileTypes: true }).catch(() => [])) {
    const nombre = `${prefijo}/${entrada.name}`;
    const origen = join(carpeta, entrada.name);
    if (entrada.isDirectory()) fotos.push(...(await listarFotos(origen, nombre)));
    else if (entrada.isFile() && esRutaSegura(nombre)) fotos.push({ nombre, origen });
  }
  return fotos;
}
