// Fills a base with years of orders and prints how long the everyday requests take beside their budget.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { NuevoPedido } from '../comun/tipos/pedido.ts';
import { openDatabase } from '../server/db/connection.ts';
import { instantanea } from '../server/db/sqlite.ts';
import { setConfig } from '../server/services/config/configService.ts';
import { llenarCarta, llenarHistoria, PEDIDOS } from './rendimiento/base.ts';
import { medirPorLaRed } from './rendimiento/porHttp.ts';
import { medirServicios } from './rendimiento/servicios.ts';

const carpeta = mkdtempSync(join(tmpdir(), 'rendimiento-'));
/**
 * Stays open for the services' measurements, while the server gets the copy made below.
 */
const db = openDatabase(join(carpeta, 'servicios.db'));
try {
  console.log(`Preparando ${PEDIDOS.toLocaleString('es-ES')} pedidos…`);
  const productos = llenarCarta(db);
  llenarHistoria(db, productos);
  setConfig(db, 'asistente_pendiente', 'no');
  setConfig(db, 'impresora_nombre', 'Barra');
  // Ten lines, taken from the products without steps, since no options are chosen here.
  const pedido: NuevoPedido = {
    tipo: 'mesa',
    items: productos.slice(0, 10).map((producto_id) => ({ producto_id, notas: 'sin sal' })),
  };
  // Taken once the menu, history and settings are in, so the copy has them all, and before the
  // services are measured, so it has nothing of what they may write.
  await instantanea(db, join(carpeta, 'pos.db'));

  console.log('\nPor la red, con el servidor en su propio proceso');
  await medirPorLaRed(carpeta, pedido);
  console.log('\nEn los servicios');
  await medirServicios(db, pedido);
} finally {
  // Closed before the folder goes, because Windows does not delete an open file.
  db.close();
  rmSync(carpeta, { recursive: true, force: true });
}
