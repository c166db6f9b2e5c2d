/*
 * Runs the firewall query against a shell script that takes the place of PowerShell, to see that
 * accents survive the way back, and checks how `literal` doubles quotes.
 */
import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { estadoFirewall } from '../services/red/cortafuegos.ts';
import { literal } from './powershell.ts';

// Answers as Windows does: in the console's old letters unless it is asked for UTF-8.
const POWERSHELL = `#!/bin/sh
case "$*" in *UTF8Encoding*) e='\\303\\251' ;; *) e='\\202' ;; esac
printf "REGLA=si\\nHABILITADA=True\\nPROGRAMA=C:\\\\\\\\Users\\\\\\\\Jos$e\\\\\\\\Tavol.exe\\n"
`;

test('a folder with an accent comes back as it is', async () => {
  const carpeta = mkdtempSync(join(tmpdir(), 'powershell-'));
  onTestFinished(() => {
    vi.unstubAllEnvs();
    rmSync(carpeta, { recursive: true, force: true });
  });
  writeFileSync(join(carpeta, 'powershell.exe'), POWERSHELL);
  chmodSync(join(carpeta, 'powershell.exe'), 0o755);
  // The folder goes first in PATH, so the script is found before any real program of that name.
  vi.stubEnv('PATH', carpeta + delimiter + process.env.PATH);
  const estado = await estadoFirewall({ plataforma: 'win32', ruta: 'C:\\Users\\José\\Tavol.exe' });
  expect(estado.estado).toBe('activa');
});

test('no quote ends a text, not even a curly one', () => {
  // Each quote is doubled as itself: the straight one gives two straight ones, the curly one two
  // curly ones.
  expect(literal("L'Escala d’en Pau")).toBe("'L''Escala d’’en Pau'");
});
