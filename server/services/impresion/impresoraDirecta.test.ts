/*
 * Runs the direct printing code against a shell script that takes the place of PowerShell, so no
 * Windows or real printer is needed. The tests and the script talk through files in one temporary
 * folder: a test writes what the script should answer, calls the module, then reads what the
 * script kept. That folder outlives each test, so what one leaves there is seen by the next.
 */
import { chmodSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { comprobarImpresoraConectada, imprimirBuffer, listarImpresoras } from './impresoraDirecta.ts';

// Stands in for PowerShell: it lists what `lista` holds, and keeps what is printed and how it was called.
const POWERSHELL = `#!/bin/sh
cd "$(dirname "$0")"
for argumento; do
  [ "$anterior" = -FilePath ] && archivo=$argumento
  anterior=$argumento
done
if [ -z "$archivo" ]; then echo >> listados; cat lista; exit; fi
echo "$archivo" > archivo
cat "$archivo" > impreso
[ -e fallo ] && cat fallo >&2 && exit 1
echo OK
`;

const carpeta = mkdtempSync(join(tmpdir(), 'powershell-'));
const poner = (archivo: string, texto: string) => writeFileSync(join(carpeta, archivo), texto);
const leer = (archivo: string) => readFileSync(join(carpeta, archivo));

beforeAll(() => {
  poner('powershell.exe', POWERSHELL);
  chmodSync(join(carpeta, 'powershell.exe'), 0o755);
  vi.stubEnv('PATH', carpeta + delimiter + process.env.PATH);
  vi.stubEnv('TMPDIR', carpeta);
  // With this set, the module would print to a folder and PowerShell would not be called.
  vi.stubEnv('TAVOL_IMPRESORAS_CARPETA', undefined);
});
afterAll(() => {
  vi.unstubAllEnvs();
  rmSync(carpeta, { recursive: true, force: true });
});

test('Windows tells which printers there are, and only its offline mark disconnects one', async () => {
  // Empty output must give an empty list before `JSON.parse`, which throws on an empty string.
  poner('lista', '');
  expect(await listarImpresoras()).toEqual([]);
  poner('lista', '{"Name":"Térmica","WorkOffline":false,"DetectedErrorState":4,"Default":true}\r\n');
  expect(await listarImpresoras()).toEqual([
    { nombre: 'Térmica', porDefecto: true, conectada: true, estado: 'Sin papel' },
  ]);
  await comprobarImpresoraConectada('Térmica');
  // A null `WorkOffline` counts as connected. Code 2 has no text of its own, so B's state comes
  // from its offline mark.
  poner('lista', '[{"Name":"A","WorkOffline":null},{"Name":"B","WorkOffline":true,"DetectedErrorState":2}]');
  await comprobarImpresoraConectada('A');
  await expect(comprobarImpresoraConectada('B')).rejects.toMatchObject({
    status: 409,
    message: expect.stringContaining('la reporta como "Sin conexión"'),
  });
});

test('those who ask at the same moment share one PowerShell', async () => {
  poner('lista', '');
  // Each listing appends one newline byte, so the length counts the runs; emptying it drops those
  // of earlier tests.
  poner('listados', '');
  await Promise.all([listarImpresoras(), listarImpresoras(), listarImpresoras()]);
  expect(leer('listados')).toHaveLength(1);
});

test('the bytes reach the spooler untouched, and its refusal comes back in its own words', async () => {
  const bytes = Buffer.from([0x1b, 0x40, 0x00, 0xff, 0x0a]);
  await imprimirBuffer('Térmica', bytes);
  expect(leer('impreso')).toEqual(bytes);
  // Polled because `imprimirBuffer` does not wait for its file to be deleted.
  await expect.poll(() => existsSync(leer('archivo').toString().trim())).toBe(false);

  // From here on every print fails, as this file stays in the folder.
  poner('fallo', 'No se pudo abrir la impresora "Térmica" (codigo 1801)\r\n');
  await expect(imprimirBuffer('Térmica', bytes)).rejects.toThrow(
    /^No se pudo abrir la impresora "Térmica" \(codigo 1801\)$/,
  );
});
