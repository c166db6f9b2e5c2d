// What each write leaves noted for the three readers: office, management web and delivery web.
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { openDatabase } from '../../db/connection.ts';
import type { Base } from '../../db/sqlite.ts';
import { setConfig } from '../config/configService.ts';

/**
 * Runs plain SQL writes on an in-memory database and checks which marks appear for each reader.
 * The tests never insert a mark themselves: the database adds them as a side effect of the writes.
 * All tests share one connection, so the rows are rebuilt and the links switched off before each;
 * a test then switches them on, writes and compares.
 */
let db: Base;

beforeAll(() => {
  db = openDatabase(':memory:');
  db.exec(`INSERT INTO categorias (nombre) VALUES ('Bocadillos');
    INSERT INTO productos (categoria_id, nombre, precio) VALUES (1, 'Lomo', 550)`);
});
afterAll(() => db.close());

/** Order 1 is paid and eaten at a table, 2 is an unpaid delivery. */
beforeEach(() => {
  // Switched off before the rows are rebuilt, so that preparing the data leaves no marks.
  encender('no');
  db.exec(`DELETE FROM pedidos; DELETE FROM fact_facturas;
    INSERT INTO pedidos (id, tipo, estado_pago, total) VALUES (1, 'mesa', 'pagado', 550), (2, 'delivery', 'pendiente', 900);
    INSERT INTO items_pedido (id, pedido_id, producto_id, precio_unitario) VALUES (5, 1, 1, 550)`);
});

const LECTORES = ['oficina', 'gestion', 'reparto'] as const;

/**
 * Marks are deleted after the settings change, so a test counts only what its own writes leave.
 */
function encender(valor: 'si' | 'no'): void {
  setConfig(db, 'oficina_activa', valor);
  setConfig(db, 'gestion_activa', valor);
  setConfig(db, 'reparto_sync_activa', valor);
  for (const lector of LECTORES) db.exec(`DELETE FROM ${lector}_marcas`);
}

/**
 * Flattens each mark to its type and reference, as in `venta 1`; delivery marks are bare order
 * ids.
 */
const marcas = () => ({
  oficina: db.sql.all`SELECT tipo || ' ' || ref AS marca FROM oficina_marcas ORDER BY rowid`.map(
    (m) => m.marca,
  ),
  gestion: db.sql.all`SELECT tipo || ' ' || ref AS marca FROM gestion_marcas ORDER BY rowid`.map(
    (m) => m.marca,
  ),
  reparto: db.sql.all`SELECT pedido_id FROM reparto_marcas`.map((m) => m.pedido_id),
});

const FACTURA = `INSERT INTO fact_facturas (id, pedido_id, serie, anio, numero, numero_texto, tipo, fecha)
  VALUES (3, 1, 'A', 2026, 1, 'A-1', 'simplificada', '2026-01-01')`;

// Each case has a name, the SQL and the expected marks. A reader left out expects none, except
// `gestion`, which then expects the same as `oficina`. That is why the tip case spells out an
// empty `oficina`. The tip changes both orders, but only the paid order 1 gives a sale mark.
test.each<[string, string, { oficina?: string[]; gestion?: string[]; reparto?: number[] }]>([
  ['an unpaid order', "INSERT INTO pedidos (id, tipo) VALUES (8, 'mesa')", {}],
  [
    'a paid order',
    "INSERT INTO pedidos (id, tipo, estado_pago) VALUES (8, 'mesa', 'pagado')",
    { oficina: ['venta 8'] },
  ],
  ['a delivery', "INSERT INTO pedidos (id, tipo) VALUES (8, 'delivery')", { reparto: [8] }],
  ['payment undone', "UPDATE pedidos SET estado_pago = 'pendiente' WHERE id = 1", { oficina: ['venta 1'] }],
  ['a note', "UPDATE pedidos SET notas = 'x', cliente_id = NULL", {}],
  ['a tip', 'UPDATE pedidos SET propina = 100', { oficina: [], gestion: ['venta 1'] }],
  ['no more a delivery', "UPDATE pedidos SET tipo = 'recogida' WHERE id = 2", { reparto: [2] }],
  ['orders deleted with their payments', 'DELETE FROM pedidos', { oficina: ['venta 1'], reparto: [2] }],
  [
    'a partial payment',
    "INSERT INTO cobros_pedido (pedido_id, importe, metodo) VALUES (2, 100, 'efectivo')",
    { oficina: ['venta 2'], reparto: [2] },
  ],
  ['an invoice', FACTURA, { oficina: ['factura f3', 'venta 1'] }],
  [
    'an invitation given and taken back',
    `UPDATE items_pedido SET invitacion_tipo = 'invitacion'; UPDATE items_pedido SET invitacion_tipo = NULL`,
    { oficina: ['descuento 5'] },
  ],
  [
    'a void that is rescued',
    `INSERT INTO anulaciones_registro (id, tipo, nombre, cantidad, importe) VALUES (1, 'linea', 'Lomo', 1, 550);
     DELETE FROM gestion_marcas; UPDATE anulaciones_registro SET rescatada_at = datetime('now')`,
    { oficina: [], gestion: ['anulacion_linea 1'] },
  ],
])('%s', (_que, cambio, { oficina = [], gestion = oficina, reparto = [] }) => {
  encender('si');
  // A case may hold several statements. The rescued void clears the `gestion` marks halfway, so
  // that only the rescue itself is measured.
  db.exec(cambio);
  const tras = marcas();
  // Office and management marks are sorted before comparing, so expected lists must be in
  // alphabetical order: `factura f3` before `venta 1`.
  expect({ ...tras, oficina: tras.oficina.sort(), gestion: tras.gestion.sort() }).toEqual({
    oficina,
    gestion,
    reparto,
  });
});

test('many changes of an order leave one mark; with the links off, none', () => {
  db.exec('UPDATE pedidos SET total = total + 1');
  expect(marcas()).toEqual({ oficina: [], gestion: [], reparto: [] });
  encender('si');
  // Five rounds over two orders make ten row changes, yet one mark per order remains: order 1 as a
  // sale, order 2 for delivery.
  for (let i = 0; i < 5; i++) db.exec('UPDATE pedidos SET total = total + 1, propina = propina + 1');
  expect(marcas()).toEqual({ oficina: ['venta 1'], gestion: ['venta 1'], reparto: [2] });
});
