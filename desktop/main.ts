// Starts the program on this PC: `npm start`.
import { join } from 'node:path';
import { crearCascaron } from './cascaron/cascaron.ts';
import { ORIGEN_PANTALLAS } from './cascaron/pantallas.ts';
import { crearPrograma } from './programa.ts';

const pantallas = join(import.meta.dirname, '..', 'dist');
const desarrollo = process.env.TAVOL_DESARROLLO === '1';

const programa = crearPrograma(await crearCascaron({ pantallas, kiosco: !desarrollo }), {
  pantallas,
  urlPantallas: (desarrollo && process.env.TAVOL_PANTALLAS_URL) || `${ORIGEN_PANTALLAS}/`,
  pedirAsistente: process.argv.includes('--asistente') || process.env.TAVOL_ASISTENTE === '1',
});
// A fault in some background work must not stop the tills of the whole restaurant.
process.on('unhandledRejection', (error) => console.error('[tavol]', error));
process.on('uncaughtException', (error) => console.error('[tavol]', error));
process.on('SIGINT', programa.terminar);
process.on('SIGTERM', programa.terminar);
// npm passes a signal on to its shell alone: the program notices that it has lost it. A restart has no npm.
if (process.env.npm_lifecycle_event) {
  delete process.env.npm_lifecycle_event;
  const consola = process.ppid;
  setInterval(() => process.ppid !== consola && programa.terminar(), 500).unref();
}
await programa.arrancar();
