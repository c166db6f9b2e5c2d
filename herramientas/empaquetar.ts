// Builds the Windows installer of the version in package.json, on Linux, and adds it to the list of versions:
//   npm run empaquetar -- [--rapido] [--notas "Lo que trae"]
// The folder `instaladores`, served over https as it stands, is a server of updates.
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { parseArgs } from 'node:util';
import paquete from '../package.json' with { type: 'json' };
import { prepararArbol, sellarArbol } from './instalador/arbol.ts';
import { construirInstalador, entradaDe } from './instalador/construir.ts';

const { rapido, notas } = parseArgs({
  options: { rapido: { type: 'boolean', default: false }, notas: { type: 'string', default: '' } },
}).values;
const { version } = paquete;
const destino = join(import.meta.dirname, '../instaladores');
const lista = join(destino, 'versiones.json');

const anteriores: { tag_name: string }[] = existsSync(lista) ? JSON.parse(readFileSync(lista, 'utf8')) : [];
// A PC that has that number already would never unpack the new files.
if (anteriores.some(({ tag_name }) => tag_name === `v${version}`)) {
  console.error(`La versión ${version} ya está en ${lista}: sube el número en package.json.`);
  process.exit(1);
}

const taller = mkdtempSync(join(tmpdir(), 'tavol-paquete-'));
try {
  const [arbol, node] = [join(taller, 'arbol'), join(taller, 'node.exe')];
  await prepararArbol(arbol, node);
  sellarArbol(arbol, version);
  mkdirSync(destino, { recursive: true });
  const instalador = await construirInstalador({ version, arbol, node, destino, rapido });
  writeFileSync(lista, JSON.stringify([await entradaDe(version, instalador, notas), ...anteriores], null, 2));
  console.log(instalador);
} finally {
  rmSync(taller, { recursive: true, force: true });
}
