// The customer ticket's layout is a text file that the owner may edit; nothing of it is kept in memory.
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { esProgramaInstalado } from '../../utils/instalacion.ts';
import { PLANTILLA_POR_DEFECTO, PLANTILLAS_POR_DEFECTO_ANTERIORES } from './plantillasPorDefecto.ts';

const ARCHIVO = 'ticket-plantilla.txt';
const RAIZ = join(import.meta.dirname, '../../..');

/** Beside the program, where it is easy to find; but an update replaces the files of an installed one. */
export const elegirRutaPlantilla = ({
  carpetaDatos,
  instalado = esProgramaInstalado(),
}: {
  carpetaDatos?: string;
  instalado?: boolean;
} = {}): string => join(instalado && carpetaDatos ? carpetaDatos : RAIZ, ARCHIVO);

let ruta = elegirRutaPlantilla();

export const rutaPlantilla = (): string => ruta;

export function fijarCarpetaDatos(carpetaDatos?: string): void {
  ruta = elegirRutaPlantilla({ carpetaDatos });
}

/** The text of the file; a missing one is created, and one that nobody edited follows the current default. */
export function leerPlantilla(archivo = ruta): string {
  if (!existsSync(archivo)) return escribir(archivo, 'crear');
  // Some editors begin the file with a mark that no printer knows.
  const actual = readFileSync(archivo, 'utf8').replace(/^\uFEFF/, '');
  const sinEditar = normalizarPlantilla(actual);
  const esAnterior = PLANTILLAS_POR_DEFECTO_ANTERIORES.some((p) => normalizarPlantilla(p) === sinEditar);
  return esAnterior ? escribir(archivo, 'actualizar') : actual;
}

const normalizarPlantilla = (texto: string): string => texto.replaceAll('\r\n', '\n').trimEnd();

function escribir(archivo: string, accion: 'crear' | 'actualizar'): string {
  try {
    mkdirSync(dirname(archivo), { recursive: true });
    writeFileSync(archivo, PLANTILLA_POR_DEFECTO);
  } catch (error) {
    console.error(`[plantilla] no se pudo ${accion} la plantilla del ticket:`, (error as Error).message);
  }
  return PLANTILLA_POR_DEFECTO;
}
