// Stands in for printers where there are none: each job becomes a file, and a list in the same folder says
// which printers exist and which are off.
import { mkdirSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { ImpresoraWindows } from '../../../comun/tipos/puente.ts';

type Apunte = string | ({ nombre: string } & Partial<ImpresoraWindows>);

/** `impresoras.json`: names, or records with what differs from a connected printer. Null without that file. */
export function listarDeCarpeta(carpeta: string): ImpresoraWindows[] | null {
  let apuntes: Apunte[];
  try {
    apuntes = JSON.parse(readFileSync(join(carpeta, 'impresoras.json'), 'utf8'));
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
    throw error;
  }
  return apuntes.map((apunte) => {
    const impresora = typeof apunte === 'string' ? { nombre: apunte } : apunte;
    const { conectada = true } = impresora;
    return { porDefecto: false, conectada, estado: conectada ? 'Normal' : 'Sin conexión', ...impresora };
  });
}

/** `<ordinal>-<printer>.bin`; whoever watches the folder never sees half a file. */
export function imprimirEnCarpeta(carpeta: string, impresora: string, datos: Buffer): void {
  mkdirSync(carpeta, { recursive: true });
  const ultimo = Math.max(0, ...readdirSync(carpeta).map((nombre) => Number.parseInt(nombre, 10) || 0));
  const archivo = join(carpeta, `${String(ultimo + 1).padStart(4, '0')}-${nombreDeArchivo(impresora)}.bin`);
  writeFileSync(`${archivo}.tmp`, datos);
  renameSync(`${archivo}.tmp`, archivo);
}

export const nombreDeArchivo = (impresora: string): string => impresora.replace(/[\\/:*?"<>|]/g, '_');
