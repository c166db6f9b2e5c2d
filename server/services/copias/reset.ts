// The factory reset: a mark now, and at the next start the data are put aside and erased. Terminals run this
// too, so it loads nothing of the server.
import {
  chmodSync,
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
} from 'node:fs';
import { join } from 'node:path';
import {
  A_FONDO,
  escribirEntero,
  motivoLegible,
  PARCIAL,
  renombrarYa,
  volcarAlDisco,
} from '../../utils/disco.ts';
import { selloLocal } from '../../utils/fechas.ts';
import { leerJson } from '../../utils/json.ts';
import { intentar } from '../../utils/segundoPlano.ts';
import {
  ANTES_DE_RESTAURAR,
  ANTES_DE_SER_TERMINAL,
  BASE,
  EN_CURSO,
  FOTOS,
  PENDIENTE,
  PLANTILLA,
} from './archivos.ts';

const MARCA = 'reset-pendiente.json';
const PREFIJO = 'Antes del reset ';
/** Besides the base with its log and its `.bak` copies. */
const SE_GUARDA = [FOTOS, 'pantalla-cliente', PLANTILLA, ANTES_DE_RESTAURAR, ANTES_DE_SER_TERMINAL];
const SOLO_SE_BORRA = ['device-settings.json', 'ssh', PENDIENTE, EN_CURSO, 'navegador'];

export interface ResultadoReset {
  aplicado: boolean;
  /** Where the old data are; absent when there were none. */
  guardado?: string;
  error?: string;
}

/** Never throws. Nothing is erased unless all that is worth keeping has been copied. */
export function aplicarResetPendiente(datos: string, documentos: string): ResultadoReset {
  if (!hayResetPendiente(datos)) return { aplicado: false };
  const rutaMarca = join(datos, MARCA);
  const borrar = (nombre: string) =>
    intentar(`[reset] no se pudo borrar ${nombre}:`, () => rmSync(join(datos, nombre), A_FONDO));
  try {
    const marca = leerJson<{ guardado?: string }>(readFileSync(rutaMarca, 'utf8')) ?? {};
    const valiosos = readdirSync(datos).filter(
      (nombre) => nombre.startsWith(BASE) || SE_GUARDA.includes(nombre),
    );
    // With `guardado`, an earlier start was cut while erasing: what is left is only a part of that folder.
    let { guardado } = marca;
    if (!guardado && valiosos.length) {
      guardado = guardar(datos, valiosos, join(documentos, 'Tavol'));
      escribirEntero(rutaMarca, JSON.stringify({ ...marca, guardado }));
    }
    rmSync(join(datos, BASE), A_FONDO);
    for (const nombre of [...valiosos, ...SOLO_SE_BORRA]) borrar(nombre);
    return { aplicado: true, ...(guardado && { guardado }) };
  } catch (error) {
    return { aplicado: false, error: motivoLegible(error) };
  } finally {
    borrar(MARCA);
  }
}

export const marcarReset = (datos: string, extra: object): void =>
  escribirEntero(join(datos, MARCA), JSON.stringify({ pedido: new Date().toISOString(), ...extra }));

export const hayResetPendiente = (datos: string): boolean => existsSync(join(datos, MARCA));

function guardar(datos: string, nombres: string[], carpeta: string): string {
  const destino = join(carpeta, PREFIJO + selloLocal());
  const parcial = join(carpeta, PREFIJO.trimEnd() + PARCIAL);
  mkdirSync(carpeta, { recursive: true });
  rmSync(parcial, A_FONDO);
  try {
    mkdirSync(parcial);
    for (const nombre of nombres) copiar(join(datos, nombre), join(parcial, nombre));
    renombrarYa(parcial, destino);
    return destino;
  } finally {
    rmSync(parcial, A_FONDO);
  }
}

function copiar(origen: string, destino: string): void {
  if (statSync(origen).isDirectory()) {
    mkdirSync(destino);
    for (const nombre of readdirSync(origen)) copiar(join(origen, nombre), join(destino, nombre));
    return;
  }
  copyFileSync(origen, destino);
  // The copy of a read-only file could not be flushed.
  chmodSync(destino, 0o600);
  volcarAlDisco(destino);
}
