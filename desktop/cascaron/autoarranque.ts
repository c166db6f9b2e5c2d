/*
 * Opens the program at sign-in through a value in the user's Run key, handled with reg.exe.
 * Nothing is cached: poner answers with what leer then finds in the registry, whatever was asked
 * for.
 */
import { spawnSync } from 'node:child_process';
import type { Autoarranque } from './tipos.ts';

const CLAVE = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Run';
const NOMBRE = 'Tavol';

/** Opening at the Windows sign-in; only the installed program on Windows has it. */
export function crearAutoarranque(disponible: boolean): Autoarranque {
  const reg = (...argumentos: string[]) =>
    spawnSync('reg.exe', argumentos, { windowsHide: true }).status === 0;
  const leer = () => disponible && reg('query', CLAVE, '/v', NOMBRE);
  return {
    disponible,
    leer,
    poner(activo) {
      if (!disponible) return false;
      // Quoted because the path may contain spaces.
      const orden = `"${process.execPath}"`;
      if (activo) reg('add', CLAVE, '/v', NOMBRE, '/t', 'REG_SZ', '/d', orden, '/f');
      else reg('delete', CLAVE, '/v', NOMBRE, '/f');
      return leer();
    },
  };
}
