/*
 * Asks SQLite's planner how it would run several filters on orders and expects a given index for
 * each, then checks that asegurarIndices replaces an index whose stored definition differs. Every
 * test opens its own in-memory base, which openDatabase has already given its indexes.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openDatabase } from './connection.ts';
import { asegurarIndices } from './migraciones/indices.ts';

const indices = readFileSync(join(import.meta.dirname, 'indices.sql'), 'utf8');

// Without its index each of these reads every order of the restaurant's life.
test.each([
  ["estado_pago = 'pagado' AND coalesce(pagado_at, updated_at) > '2026'", 'idx_pedidos_pagado'],
  ["estado = 'entregado' AND estado_pago <> 'pagado'", 'idx_pedidos_sin_pagar'],
  ["estado = 'entregado' AND created_at < '2026' ORDER BY created_at DESC", 'idx_pedidos_estado'],
  ["avisador IS NOT NULL AND created_at > '2026' ORDER BY avisador", 'idx_pedidos_avisador'],
  ["evento IS NOT NULL AND estado_pago <> 'pagado' ORDER BY created_at DESC", 'idx_pedidos_evento'],
  ["repartidor_id = 1 AND hora_salida > '2026'", 'idx_pedidos_repartidor'],
  ["repartidor_id = 1 AND estado = 'en_reparto'", 'idx_pedidos_repartidor_estado'],
])('orders where %s are found by %s', (condicion, indice) => {
  const db = openDatabase(':memory:');
  const plan = db.prepare(`EXPLAIN QUERY PLAN SELECT * FROM pedidos WHERE ${condicion}`).all();
  // Compares whole words: idx_pedidos_repartidor is also the start of
  // idx_pedidos_repartidor_estado, so a substring match would accept the wrong one.
  expect(String(plan[0]?.detail).split(' ')).toContain(indice);
  db.close();
});

test('an index that an older version defined otherwise is made anew', () => {
  const db = openDatabase(':memory:');
  const definicion = () => db.sql.get`SELECT sql FROM sqlite_schema WHERE name = 'idx_pedidos_estado'`?.sql;
  const actual = definicion();
  // Same name, fewer columns: CREATE INDEX IF NOT EXISTS alone would keep this one, so only the
  // comparison of stored SQL can notice it.
  db.exec('DROP INDEX idx_pedidos_estado; CREATE INDEX idx_pedidos_estado ON pedidos (estado)');
  asegurarIndices(db, indices);
  expect(definicion()).toBe(actual);
  db.close();
});
