/*
 * Checks which method an order paid in one go ends up with, and how money from whole and split
 * payments adds up by method and till. Every test gets its own database with four unpaid orders of
 * 1000, so no write reaches the next test.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { openDatabase } from '../../db/connection.ts';
import type { Base } from '../../db/sqlite.ts';
import { ejecutarCon } from '../personal/usuarioContexto.ts';
import { pagosDePedidos, sumarPagos } from './importesCobrados.ts';
import { aplicarCobro } from './reglaPago.ts';

let db: Base;
beforeEach(() => {
  db = openDatabase(':memory:');
  for (const id of [1, 2, 3, 4])
    db.sql.run`INSERT INTO pedidos (id, tipo, total) VALUES (${id}, 'mesa', 1000)`;
  db.sql.run`INSERT INTO terminales (id, nombre, token_hash) VALUES (3, 'Barra', 'x')`;
});
afterEach(() => db.close());

test('only the gateway makes an order paid by card, and cash never replaces it', () => {
  const fila = () =>
    db.sql.get`SELECT metodo_pago, pagado_at, cobrado_equipo, cobrado_caja FROM pedidos WHERE id = 1`;
  const enBarra = () => ejecutarCon({ equipo: 't3' }, () => aplicarCobro(db, 1, { redsysConfirmado: false }));
  expect(enBarra()).toEqual({ metodo_pago: 'efectivo', nuevo: true });
  // A fixed past instant makes it visible that the gateway's confirmation keeps the first
  // `pagado_at`.
  db.sql.run`UPDATE pedidos SET pagado_at = '2026-01-02 03:04:05' WHERE id = 1`;
  expect(aplicarCobro(db, 1, { redsysConfirmado: true })).toEqual({ metodo_pago: 'tarjeta', nuevo: false });
  // Cash on a paid order returns early with the stored method and writes nothing.
  expect(enBarra()).toEqual({ metodo_pago: 'tarjeta', nuevo: false });
  expect(fila()).toEqual({
    metodo_pago: 'tarjeta',
    pagado_at: '2026-01-02 03:04:05',
    cobrado_equipo: 't3',
    cobrado_caja: 't3',
  });
  expect(() => aplicarCobro(db, 99, { redsysConfirmado: true })).toThrow('pedido no encontrado');
});

test('money counts by the part, in its method and its till', () => {
  // Order 2 stays unpaid, so only its part of 400 counts, not its total.
  db.sql.run`INSERT INTO cobros_pedido (pedido_id, importe, metodo, caja) VALUES
    (1, 300, 'efectivo', 't3'), (1, 200, 'tarjeta', 't3'), (1, 100, 'efectivo', NULL), (2, 400, 'efectivo', 't3')`;
  // Paid without parts, orders 3 and 4 count their whole total; with no method or till, 4 falls to
  // cash in 'principal'.
  db.sql.run`UPDATE pedidos SET estado_pago = 'pagado', metodo_pago = iif(id = 3, 'tarjeta', NULL),
    cobrado_caja = iif(id = 3, 't3', NULL) WHERE id >= 3`;
  const pagos = pagosDePedidos(db, [{ id: 1 }, { id: 2 }, { id: 3 }, { id: 4 }]);
  // Each pair is cash, then card; without a till, order 1 gives 300 + 100 = 400 in cash.
  const importes = (caja?: string) =>
    [1, 2, 3, 4].map((id) => Object.values(sumarPagos(pagos.get(id), caja)));
  expect(importes()).toEqual([
    [400, 200],
    [400, 0],
    [0, 1000],
    [1000, 0],
  ]);
  expect(importes('principal')).toEqual([
    [100, 0],
    [0, 0],
    [0, 0],
    [1000, 0],
  ]);
  expect(importes('t3')).toEqual([
    [300, 200],
    [400, 0],
    [0, 1000],
    [0, 0],
  ]);
});
