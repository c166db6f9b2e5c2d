// The printers of this PC. Everything Windows does is done by PowerShell in a process of its own.
import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { ImpresoraWindows } from '../../../comun/tipos/puente.ts';
import { fallo } from '../../utils/fallo.ts';
import { ejecutarPowerShell } from '../../utils/powershell.ts';
import * as escpos from './escpos.ts';
import { imprimirEnCarpeta, listarDeCarpeta } from './impresorasEnCarpeta.ts';

/** On a machine without printers, a folder that receives each print job as a file. */
const carpetaDeImpresoras = (): string | undefined => process.env.TAVOL_IMPRESORAS_CARPETA || undefined;

let enCurso: Promise<ImpresoraWindows[]> | undefined;

/** Whoever asks while Windows is being asked shares that answer: the tickets of one order, the settings' polls. */
export async function listarImpresoras(): Promise<ImpresoraWindows[]> {
  const carpeta = carpetaDeImpresoras();
  if (carpeta) return listarDeCarpeta(carpeta) ?? [];
  enCurso ??= listarDeWindows().finally(() => {
    enCurso = undefined;
  });
  return enCurso;
}

async function listarDeWindows(): Promise<ImpresoraWindows[]> {
  const salida = (await ejecutarPowerShell(LISTAR).catch(nadaFueraDeWindows)).trim();
  if (!salida) return [];
  const leido = JSON.parse(salida) as FilaWmi | FilaWmi[];
  return (Array.isArray(leido) ? leido : [leido]).map((fila) => ({
    nombre: fila.Name,
    porDefecto: fila.Default === true,
    conectada: fila.WorkOffline !== true,
    estado: describirEstado(fila.WorkOffline === true, fila.DetectedErrorState),
  }));
}

/** Another system has no PowerShell, and so no printers. */
function nadaFueraDeWindows(error: Error): string {
  if (process.platform !== 'win32' && (error.cause as NodeJS.ErrnoException)?.code === 'ENOENT') return '';
  throw error;
}

/** Fails unless the printer exists and is connected; one without paper counts as connected. */
export async function comprobarImpresoraConectada(nombre: string | null | undefined): Promise<void> {
  if (!nombre) throw sinImpresora();
  const carpeta = carpetaDeImpresoras();
  // A folder without a printer list takes whatever is printed.
  if (carpeta && !listarDeCarpeta(carpeta)) return;
  const impresora = (await listarImpresoras()).find((conocida) => conocida.nombre === nombre);
  if (!impresora) throw fallo(`No se encuentra la impresora "${nombre}" en Windows`, 404);
  if (!impresora.conectada) {
    throw fallo(
      `La impresora «${nombre}» está desconectada (Windows la reporta como "${impresora.estado}"). Comprueba que esté encendida y enchufada.`,
      409,
    );
  }
}

/** Sends the bytes untouched; resolves once the spooler has taken them all. */
export async function imprimirBuffer(nombre: string | null | undefined, datos: Buffer): Promise<void> {
  if (!nombre) throw sinImpresora();
  const carpeta = carpetaDeImpresoras();
  if (carpeta) return imprimirEnCarpeta(carpeta, nombre, datos);
  const archivo = join(tmpdir(), `ticket-${randomUUID()}.bin`);
  try {
    await writeFile(archivo, datos);
    await ejecutarPowerShell([
      SCRIPT,
      ...['-PrinterName', nombre],
      ...['-FilePath', archivo],
      ...['-HelperPath', rutaDelAyudante()],
    ]);
  } finally {
    void rm(archivo, { force: true }).catch(() => {});
  }
}

export async function probarImpresora(nombre: string | null | undefined): Promise<void> {
  await comprobarImpresoraConectada(nombre);
  await imprimirBuffer(nombre, ticketDePrueba());
}

export const ticketDePrueba = (): Buffer =>
  Buffer.concat([
    escpos.iniciar(),
    escpos.seleccionarCodepage(),
    escpos.centrar(true),
    escpos.negrita(true),
    escpos.texto('PRUEBA DE CONEXION\n'),
    escpos.negrita(false),
    escpos.texto('Si lees esto, la impresora\nesta bien configurada.\n'),
    escpos.centrar(false),
    escpos.avanzar(4),
    escpos.cortar(),
  ]);

const sinImpresora = () => fallo('No hay ninguna impresora seleccionada (ve a Ajustes)', 400);

interface FilaWmi {
  Name: string;
  WorkOffline: boolean | null;
  DetectedErrorState: number | null;
  Default: boolean | null;
}

const LISTAR = `Get-CimInstance -ClassName Win32_Printer | Select-Object Name,WorkOffline,DetectedErrorState,Default | ConvertTo-Json -Compress`;

const SCRIPT = join(import.meta.dirname, '../../native/print-raw.ps1');

let carpetaDelAyudante: string | undefined;

/** The script's compiled helper lasts as long as this process, in a folder that no one knew before. */
function rutaDelAyudante(): string {
  if (!carpetaDelAyudante) {
    const carpeta = mkdtempSync(join(tmpdir(), 'tavol-impresion-'));
    process.once('exit', () => rmSync(carpeta, { recursive: true, force: true }));
    carpetaDelAyudante = carpeta;
  }
  return join(carpetaDelAyudante, 'RawPrinterHelper.dll');
}

/** Windows keeps these apart from the connection, which only `WorkOffline` tells. */
const ERROR_DETECTADO: Readonly<Record<number, string>> = {
  1: 'Error',
  3: 'Poco papel',
  4: 'Sin papel',
  5: 'Poca tinta/tóner',
  6: 'Sin tinta/tóner',
  7: 'Tapa abierta',
  8: 'Atasco de papel',
  9: 'Sin conexión',
  10: 'Requiere servicio técnico',
  11: 'Bandeja de salida llena',
};

const describirEstado = (sinConexion: boolean, codigo: number | null | undefined): string =>
  ERROR_DETECTADO[Number(codigo) || 0] ?? (sinConexion ? 'Sin conexión' : 'Normal');
