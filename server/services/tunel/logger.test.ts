import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { crearLogger } from './logger.ts';

const SELLO = '2026-09-23T10:00:00.000Z';
const ahora = () => Date.parse(SELLO);
let dir: string;
beforeEach(() => {
  dir = mkdtempSync(join(tmpdir(), 'registro-'));
});
afterEach(() => rmSync(dir, { recursive: true }));

test.each([
  ['se usa s3cr3t0 y s3cr3t0, no abc', ['se usa *** y ***, no abc']],
  ['Authorization: bearer otro.valor fin', ['Authorization: bearer *** fin']],
  [
    '{"slave_token":"otro","API-Key": \'k\'} password: x',
    ['{"slave_token":"***","API-Key": \'***\'} password: ***'],
  ],
  ['una\r\n\n  otra\n \n', ['una', '  otra']],
  [' \n', []],
])('the log writes %j masked, a line at a time', (mensaje, lineas) => {
  const log = crearLogger({ dir, ahora, secretos: () => ['s3cr3t0', 'abc', null] });
  log.warn(mensaje);
  expect(log.leerUltimas()).toEqual(lineas.map((linea) => `${SELLO} WARN ${linea}`));
});

test('the log rotates within its number of files, and is read across them in order', () => {
  const log = crearLogger({ dir, ahora, maxBytes: 100, maxArchivos: 3 });
  for (let n = 1; n <= 60; n++) log.info(n);
  expect(readdirSync(dir)).toEqual(['tunel.log', 'tunel.log.1', 'tunel.log.2']);
  expect(log.leerUltimas(7).map((linea) => linea.slice(-2))).toEqual('54 55 56 57 58 59 60'.split(' '));
});

test('a log without a folder loses its lines and fails nobody', () => {
  writeFileSync(join(dir, 'logs'), '');
  const log = crearLogger({ dir: join(dir, 'logs') });
  log.error('se cayó');
  expect(log.leerUltimas(5)).toEqual([]);
});
