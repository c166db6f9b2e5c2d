// What tells this PC from the others. The machine id alone would make the PCs cloned from one disk a single one,
// and a network card's address changes with the adapter.
import { execFileSync } from 'node:child_process';
import { createHash, randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { hostname } from 'node:os';
import type { Base } from '../../db/sqlite.ts';
import { getConfig, setConfig } from '../config/configService.ts';

/** A terminal sends it when it pairs, so that the principal gives it its earlier till again. */
export const huellaDeMaquina = (carpetaDatos: string): string => huellaCon(carpetaDatos);

/** A principal shows it on the local network, so that it never takes itself for another. */
export function huellaCortaEquipo(db: Base): string {
  let instalacion = getConfig(db, 'instalacion_id');
  if (!instalacion) {
    instalacion = randomUUID();
    setConfig(db, 'instalacion_id', instalacion);
  }
  return huellaCon(instalacion);
}

let idDeMaquina: string | undefined;

function huellaCon(texto: string): string {
  idDeMaquina ??= leerIdDeMaquina();
  return createHash('sha256').update([idDeMaquina, hostname(), texto].join('\n')).digest('hex').slice(0, 16);
}

function leerIdDeMaquina(): string {
  try {
    if (process.platform !== 'win32') return readFileSync('/etc/machine-id', 'utf8').trim();
    const consulta = ['query', 'HKLM\\SOFTWARE\\Microsoft\\Cryptography', '/v', 'MachineGuid', '/reg:64'];
    const salida = execFileSync('reg.exe', consulta, { encoding: 'utf8', windowsHide: true, timeout: 5000 });
    return /REG_SZ\s+(\S+)/.exec(salida)?.[1] ?? '';
  } catch {
    return '';
  }
}
