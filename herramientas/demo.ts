// Opens a furnished restaurant in a folder of its own: `npm run demo`. Delete `data/demo` to start anew.
import { existsSync, mkdirSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { instantanea } from '../server/db/sqlite.ts';
import { abrirCasaPepa, IMPRESORAS } from '../test/elenco/casaPepa/casaPepa.ts';
import { abrirImprenta } from '../test/elenco/papel.ts';
import { abrirRestaurante } from '../test/elenco/restaurante.ts';

const DIAS = 35;
const carpeta = join(import.meta.dirname, '..', 'data', 'demo');
const impresoras = join(carpeta, 'impresoras');
mkdirSync(impresoras, { recursive: true });

const base = join(carpeta, 'pos.db');
if (!existsSync(base)) await prepararBase();

process.env.TAVOL_DATOS = carpeta;
process.env.TAVOL_DOCUMENTOS = carpeta;
process.env.TAVOL_IMPRESORAS_CARPETA = impresoras;
console.log(`Los tickets se imprimen en ${impresoras}`);
await import('../desktop/main.ts');

/** Made apart, so that neither the paper of the past nor a half-made base is left here. */
async function prepararBase(): Promise<void> {
  console.log(`Preparando ${DIAS} días de ventas…`);
  const imprenta = abrirImprenta();
  const local = await abrirRestaurante();
  local.db.exec('PRAGMA synchronous = OFF');
  await abrirCasaPepa(local, DIAS);
  await instantanea(local.db, `${base}.nueva`);
  await local.cerrar();
  imprenta.cerrar();
  writeFileSync(join(impresoras, 'impresoras.json'), JSON.stringify(IMPRESORAS));
  renameSync(`${base}.nueva`, base);
}
