/*
 * Runs the waste service against a real database in memory, with one product that has managed
 * stock. Refused input comes first, then a record with a product, one without, and the undoing of
 * the first. The steps share the same base and build on each other, so their order matters: each
 * expected stock follows from the calls before it. The last part repeats small fractions to check
 * the rounding of the stock.
 */
import { expect, test } from 'vitest';
import { amueblarCarta } from '../../../test/elenco/carta.ts';
import { openDatabase } from '../../db/connection.ts';
import { desactivarSinGestion } from '../stock/sinInventarioService.ts';
import { crearMerma, eliminarMerma } from './mermasService.ts';

test('waste leaves the stock, is worth what it cost, and can be undone', () => {
  const db = openDatabase(':memory:');
  const { cola } = amueblarCarta(db);
  desactivarSinGestion(db);
  // Sets the figures that the rest relies on: ten units at a cost of 150, so two of them are worth
  // 300.
  db.sql.run`UPDATE productos SET stock_gestionado = 1, stock_actual = 10, coste = 150 WHERE id = ${cola.id}`;
  const quedan = () =>
    db.sql.get<{ n: number }>`SELECT stock_actual AS n FROM productos WHERE id = ${cola.id}`?.n;

  // Each case gets past the checks that come before its own, so the list also pins down their
  // order in crearMerma.
  for (const [datos, error] of [
    [{ cantidad: 0, motivo: 'Rotura' }, 'La cantidad debe ser mayor que cero'],
    [{ cantidad: 8437001234567, motivo: 'Rotura' }, 'La cantidad no puede pasar de 100000'],
    [{ cantidad: 1, motivo: ' ' }, 'Indica el motivo'],
    [{ cantidad: 1, motivo: 'Rotura', valor: -1 }, 'El valor debe estar entre 0 y un millón de euros'],
    [{ cantidad: 1, motivo: 'Rotura' }, 'Indica el producto o el concepto'],
    [{ cantidad: 1, motivo: 'Rotura', producto_id: 999 }, 'El producto no existe'],
  ] as const) {
    expect(() => crearMerma(db, datos)).toThrow(error);
  }
  // Both a product and a concept are given, and the name of the product wins.
  const merma = crearMerma(db, { producto_id: cola.id, cantidad: 2, motivo: 'Rotura', concepto: 'Vasos' });
  expect(merma).toMatchObject({ concepto: 'Cola', valor: 300, descontado_stock: 1 });
  expect(quedan()).toBe(8);
  // Without a product the given value counts: 250 for each of 3 units makes 750, and no stock
  // moves.
  expect(crearMerma(db, { concepto: 'Vasos', cantidad: 3, valor: 250, motivo: 'Rotura' })).toMatchObject({
    valor: 750,
    descontado_stock: 0,
  });
  eliminarMerma(db, merma.id);
  expect(quedan()).toBe(10);
  expect(db.sql.all`SELECT id FROM mermas_eliminadas`).toEqual([{ id: merma.id }]);
  // A second removal has to fail, or the two units would come back twice.
  expect(() => eliminarMerma(db, merma.id)).toThrow('La merma no existe');

  // Eight tenths taken off 0.8 leave nothing to sell, whatever the sums of fractions say.
  db.sql.run`UPDATE productos SET stock_actual = 0.8 WHERE id = ${cola.id}`;
  for (let i = 0; i < 8; i++) crearMerma(db, { producto_id: cola.id, cantidad: 0.1, motivo: 'Rotura' });
  expect(db.sql.get`SELECT stock_actual, disponible FROM productos WHERE id = ${cola.id}`).toEqual({
    stock_actual: 0,
    disponible: 0,
  });
  db.close();
});
