// Fills a base with years of orders and prints how long the everyday requests take beside their budget.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { ESTADOS, type NuevoPedido } from '../comun/tipos/pedido.ts';
import { openDatabase } from '../server/db/connection.ts';
import { type Base, transaccion } from '../server/db/sqlite.ts';
import { crearCierre, resumenCajas } from '../server/services/caja/cajaService.ts';
import { crearFamilia } from '../server/services/catalogo/familiasService.ts';
import { crearProducto, listarProductos } from '../server/services/catalogo/productosService.ts';
import { createPedido } from '../server/services/pedidos/crearPedido.ts';
import { marcarPagado } from '../server/services/pedidos/estadosPedido.ts';
import {
  listarHistorial,
  listarPedidosCompletos,
  listarTablero,
} from '../server/services/pedidos/listasPedidos.ts';
import { getPedidoCompleto } from '../server/services/pedidos/pedidoCompleto.ts';
import { usoParaHeartbeat } from '../server/services/red/revocarTerminales.ts';
import { contar } from '../server/services/tunel/protocolo/colaEventos.ts';
import { estadoConfig } from '../server/services/tunel/protocolo/configRemota.ts';
import { puestaEnMarcha, ultimoPedido } from '../server/services/tunel/protocolo/puestaEnMarcha.ts';
import { hoyYMD } from '../server/utils/fechas.ts';

const PEDIDOS = 200_000;
const PEDIDOS_POR_DIA = 200;
const ABIERTOS = 300;
const PAGADOS = 500;
const PRODUCTOS = 400;

const carpeta = mkdtempSync(join(tmpdir(), 'rendimiento-'));
const db = openDatabase(join(carpeta, 'pos.db'));
try {
  const productos = llenarCarta(db);
  console.log(`Preparando ${PEDIDOS.toLocaleString('es-ES')} pedidos…`);
  llenarHistoria(db, productos);
  const pedido: NuevoPedido = {
    tipo: 'mesa',
    items: productos.slice(0, 10).map((producto_id) => ({ producto_id, notas: 'sin sal' })),
  };
  const abiertos = Array.from({ length: ABIERTOS }, () => createPedido(db, pedido).id);

  medir('Crear un pedido de diez líneas', 20, () => createPedido(db, pedido));
  medir('Leer un pedido', 3, () => getPedidoCompleto(db, abiertos[7] as number));
  medir(`El tablero con ${ABIERTOS} pedidos abiertos`, 100, () => listarTablero(db));
  medir('La lista de los pedidos de hoy', 100, () => [
    ...listarPedidosCompletos(db, { estados: [...ESTADOS], desde: hoyYMD() }),
  ]);
  medir('El historial de un día', 100, () => [...listarHistorial(db, { desde: hace(30) })]);
  medir(`La carta (${PRODUCTOS} productos, ${PRODUCTOS * 7.5} opciones)`, 100, () => listarProductos(db));
  medir('Las consultas de un latido al master', 5, () =>
    [estadoConfig, ultimoPedido, puestaEnMarcha, usoParaHeartbeat, contar].map((leer) => leer(db)),
  );

  for (let n = 0; n < PAGADOS; n++) marcarPagado(db, createPedido(db, pedido).id);
  medir('Los saldos de las cajas', 50, () => resumenCajas(db));
  medir(`Cerrar la caja de una noche de ${PAGADOS} pedidos`, 300, () => {
    db.exec('BEGIN');
    crearCierre(db, { efectivoContado: 0 });
    db.exec('ROLLBACK');
  });
} finally {
  db.close();
  rmSync(carpeta, { recursive: true, force: true });
}

/** The median, and the worst of all runs but the first, which warms up. */
function medir(que: string, presupuesto: number, trabajo: () => unknown): void {
  const tiempos = Array.from({ length: 31 }, () => {
    const inicio = performance.now();
    trabajo();
    return performance.now() - inicio;
  })
    .slice(1)
    .sort((a, b) => a - b);
  const [medio, peor] = [tiempos[15] as number, tiempos.at(-1) as number];
  const juicio = medio <= presupuesto ? 'dentro' : 'FUERA';
  console.log(
    `${que}: ${medio.toFixed(1)} ms (peor ${peor.toFixed(1)}), presupuesto ${presupuesto} ms: ${juicio}`,
  );
}

/** Half of the products have steps; gives the ids of the others, which can be ordered as they are. */
function llenarCarta(base: Base): number[] {
  return transaccion(base, () => {
    const familias = Array.from({ length: 20 }, (_, n) => crearFamilia(base, { nombre: `Familia ${n}` }).id);
    const productos = Array.from({ length: PRODUCTOS }, (_, n) => {
      const opciones = Array.from({ length: 5 }, (_, o) => ({
        texto: `Opción ${n}-${o}`,
        suplemento: o * 50,
      }));
      const pasos = n % 2 ? ['Tamaño', 'Masa', 'Salsa'] : [];
      return crearProducto(base, {
        categoria_id: familias[n % 20],
        nombre: `Producto ${n}`,
        precio: 500 + n,
        ingredientes: ['Queso', 'Tomate', `Salsa ${n % 30}`],
        alergenos: ['lacteos'],
        grupos: pasos.map((nombre) => ({ nombre, obligatorio: false, opciones })),
      });
    });
    return productos.filter(({ grupos }) => !grupos.length).map(({ id }) => id);
  });
}

/** Written straight into the tables: a thousand days of finished and paid orders of three lines. */
function llenarHistoria(base: Base, productos: number[]): void {
  transaccion(base, () => {
    base.sql.run`WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ${PEDIDOS})
      INSERT INTO pedidos (tipo, estado, estado_pago, metodo_pago, total, numero_dia, created_at, updated_at, pagado_at)
      SELECT 'mesa', 'entregado', 'pagado', 'efectivo', 1500, i % ${PEDIDOS_POR_DIA} + 1, momento, momento, momento
      FROM (SELECT i, datetime('now', '-' || (1 + (${PEDIDOS} - i) / ${PEDIDOS_POR_DIA}) || ' days') AS momento FROM n)`;
    for (const producto of productos.slice(0, 3)) {
      base.sql.run`INSERT INTO items_pedido (pedido_id, producto_id, cantidad, precio_unitario, venta_nombre)
        SELECT id, ${producto}, 1, 500, 'Producto' FROM pedidos`;
    }
    base.exec(`INSERT INTO impresiones (pedido_id, estado) SELECT id, 'enviado' FROM pedidos`);
  });
}

function hace(dias: number): string {
  return new Date(Date.now() - dias * 86_400_000).toISOString().slice(0, 10);
}
