// The server alone, without the desktop program: `npm run servidor`.
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { startServer } from './index.ts';

const raiz = join(import.meta.dirname, '..');
const pantallas = join(raiz, 'dist');

const servidor = startServer({
  port: process.env.PORT || 4000,
  dbPath: join(raiz, 'data', 'pos.dev.db'),
  // Copies of a development base must not take the place of a restaurant's.
  documentos: process.env.TAVOL_DOCUMENTOS || join(raiz, 'data'),
  ...(existsSync(pantallas) ? { pantallas } : {}),
  alFallar(error) {
    console.error('[server] no se pudo abrir el puerto:', error.message);
    process.exit(1);
  },
});

for (const senal of ['SIGINT', 'SIGTERM'] as const) {
  process.on(senal, () => {
    servidor.close();
    process.exit(0);
  });
}
