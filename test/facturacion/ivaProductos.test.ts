/*
 * Covers the VAT rate of products: the rate suggested from names alone, by a function that needs
 * no database, and the saving of rates through the API, which is all or nothing and audited.
 */
import { expect, test } from 'vitest';
import { sugerirIva } from '../../server/services/facturacion/ivaProductos.ts';
import { abrirEnCadaPrueba, ana, carta, local } from '../elenco/escena.ts';

abrirEnCadaPrueba();

const RUTA = '/api/facturacion/iva-productos';

test('the suggested rate goes by whole words of the product and its family', () => {
  // Macarrones contains "ron" but not as a word, so it stays at 10. The product outweighs its
  // family, as with Café among Copas, and bags and delivery take their rate from the settings.
  const casos = [
    ['Macarrones', 'Pasta', 10],
    ['Ron añejo', 'Bebidas', 21],
    ['Caña', 'Bebidas', 21],
    ['Cerveza 0,0', 'Cervezas', 10],
    ['Rioja', 'Vinos', 21],
    ['Café', 'Copas', 10],
    ['Bolsas', 'Costes extras', 4],
    ['Envío', 'Otros', 5],
  ] as const;
  const ajustes = { ivaBolsa: 4, ivaEnvio: 5 };
  expect(
    casos.map(([producto, familia]) => [producto, familia, sugerirIva(producto, familia, ajustes)]),
  ).toEqual(casos);
});

test('rates are saved whole or not at all, and only real changes are counted and recorded', async () => {
  local.db.sql.run`UPDATE productos SET iva_porcentaje = NULL WHERE categoria_id = ${carta.bebidas.id}`;
  const cambios = [
    { producto_id: carta.agua.id, iva: '21' },
    { producto_id: carta.menu.id, iva: 10 },
  ];
  // The bad change goes last, after valid ones. The counter still at 2 afterwards shows that those
  // were not kept.
  for (const [malo, status] of [
    [{ producto_id: carta.cola.id, iva: 15 }, 400],
    [{ producto_id: 999, iva: 4 }, 404],
  ] as const) {
    expect((await ana.put(RUTA, { cambios: [...cambios, malo] })).status).toBe(status);
  }
  expect((await ana.lograr('GET', RUTA)).contadores).toEqual({ total: 4, sin_iva: 2 });

  // The menu already had 10, so only the water counts as changed. Repeating the request changes
  // nothing and adds no audit entry.
  expect(await ana.lograr('PUT', RUTA, { cambios })).toMatchObject({
    cambiados: 1,
    contadores: { sin_iva: 1 },
  });
  expect((await ana.lograr('PUT', RUTA, { cambios })).cambiados).toBe(0);
  expect(local.db.sql.all`SELECT accion, motivo FROM fact_auditoria`).toEqual([
    { accion: 'iva', motivo: 'IVA de 1 producto' },
  ]);

  await ana.lograr('POST', '/api/supervisores/supervisor', { pin: '5820' });
  await ana.lograr('PUT', '/api/supervisores/pin/facturas', { pin: '7391' }, { 'X-Pin-Supervisor': '5820' });
  // Once invoices have a PIN, the request is stopped before it matters that it would change
  // nothing.
  expect((await ana.put(RUTA, { cambios })).cuerpo.codigo).toBe('PIN_REQUERIDO');
});
