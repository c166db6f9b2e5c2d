// Opens a furnished restaurant in a folder of its own: `npm run demo`. Delete `data/demo` to start anew.
import { existsSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { abrirCasaPepa } from '../test/casaPepa.ts';
import { abrirRestaurante } from '../test/restaurante.ts';

const carpeta = join(import.meta.dirname, '..', 'data', 'demo');
const impresoras = join(carpeta, 'impresoras');
mkdirSync(impresoras, { recursive: true });
process.env.TAVOL_DATOS = carpeta;
process.env.TAVOL_DOCUMENTOS = carpeta;
process.env.TAVOL_IMPRESORAS_CARPETA = impresoras;

const dbPath = join(carpeta, 'pos.db');
if (!existsSync(dbPath)) {
  const local = await abrirRestaurante({ dbPath });
  await abrirCasaPepa(local);
  await local.cerrar();
}
console.log(`Los tickets se imprimen en ${impresoras}`);
await import('../desktop/main.ts');
