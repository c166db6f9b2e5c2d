/*
 * Checks what the history returns for a span of local days, as a list, in parts with totals and as
 * a CSV file, and how the settings for charges reach later orders. Orders are made through the API
 * or written straight into the table when their date or number matters. Dates are stored in UTC
 * but asked for as local days, so the tests convert them or leave room around them.
 */
import { expect, test } from 'vitest';
import { crearPedidoVoz } from '../../server/services/telefono/pedidosVoz.ts';
import { textoUtc } from '../../server/utils/fechas.ts';
import { abrirEnCadaPrueba, ana, carta, local } from '../elenco/escena.ts';

abrirEnCadaPrueba();

test('the history of some local days, on screen and as a spreadsheet', async () => {
  // Month 0 is January. So late in the evening, a zone behind UTC already has the 6th in UTC, yet
  // the order must count as the 5th.
  const tarde = new Date(2026, 0, 5, 23, 30);
  const { id } = await ana.crearPedido({
    tipo: 'delivery',
    direccion: 'Calle Sol 4; 2º',
    cliente: { nombre: '=Luis', telefono: '600111222' },
    items: [{ producto_id: carta.cola.id, cantidad: 2, notas: 'sin hielo' }, { producto_id: carta.agua.id }],
  });
  // Has no WHERE because this is the only order so far; today's must be created afterwards to keep
  // its own date.
  local.db.sql.run`UPDATE pedidos SET created_at = ${textoUtc(tarde)}`;
  const hoy = await ana.crearPedido({ items: [{ producto_id: carta.agua.id }] });
  await ana.ponerEstado(hoy.id, 'cancelado');

  const ids = async (consulta: string) =>
    (await ana.lograr('GET', `/api/historial${consulta}`)).map((pedido: { id: number }) => pedido.id);
  expect(await ids('')).toEqual([hoy.id]);
  // With `desde` alone only that day comes back, without today's order; with `hasta` alone the
  // order of the 5th is not found.
  expect(await ids('?desde=2026-01-05')).toEqual([id]);
  expect(await ids('?hasta=2026-01-06')).toEqual([]);
  // That day does not exist, and a JavaScript date built from its parts would roll over to 2
  // March.
  expect((await ana.get('/api/historial?desde=2026-02-30')).status).toBe(400);

  // The name gains an apostrophe so that a spreadsheet does not take it for a formula, and the
  // address is quoted because it holds the separator. The total is 2 × 2,50 + 1,50 = 6,50.
  const { cuerpo, cabeceras } = await ana.get(
    '/api/historial/exportar.csv?desde=2026-01-01&hasta=2026-01-31',
  );
  expect(cabeceras.get('content-type')).toBe('text/csv; charset=utf-8');
  expect(cabeceras.get('content-disposition')).toBe(
    'attachment; filename="pedidos_2026-01-01_a_2026-01-31.csv"',
  );
  // Reading it as text takes the UTF-8 mark away.
  expect(cuerpo.split('\r\n')).toEqual([
    'ID;Fecha;Hora;Tipo;Cliente;Teléfono;Dirección;Productos;Total (€);Estado;Pago;Origen',
    `${id};5/1/2026;23:30;delivery;'=Luis;600111222;"Calle Sol 4; 2º";` +
      '2x Cola (sin hielo) | 1x Agua;6,50;pendiente;pendiente;Manual',
  ]);
});

test('dishes taken in words say how many they are', async () => {
  // A dish may be a record, written with its quantity and notes, or a plain phrase, which is
  // exported as it stands.
  crearPedidoVoz(local.db, {
    tipo: 'mesa',
    pedidoTexto: [{ producto: 'Pizza', cantidad: 3, notas: 'sin sal' }, 'una cola'],
  });
  const { cuerpo } = await ana.get('/api/historial/exportar.csv');
  expect(cuerpo).toContain(';3x Pizza (sin sal) | una cola;');
});

test('a year of orders arrives whole or in parts, newest first', async () => {
  // One order a minute, so a higher id is also a later one, and the last falls at 10:00 UTC on 2
  // January. The range asked for is wider, whatever the local zone.
  local.db.sql.run`WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 600)
    INSERT INTO pedidos (tipo, created_at) SELECT 'mesa', datetime('2026-01-02', '+' || i || ' minutes') FROM n`;
  const ids = Array.from({ length: 600 }, (_, i) => 600 - i);
  const ruta = '/api/historial';
  for (const lista of [`${ruta}?desde=2026-01-01&hasta=2026-01-09`, '/api/pedidos?estado=pendiente']) {
    expect((await ana.lograr('GET', lista)).map((pedido: { id: number }) => pedido.id)).toEqual(ids);
  }
  // Ids 501 to 600 are the hundred from the web. The cancelled one, 600, is counted in `cuantos`
  // but not in `facturado`, hence 99 × 150. Both figures cover the whole search, though `limite`
  // returns two orders.
  local.db.sql.run`UPDATE pedidos SET total = 150, origen = iif(id > 500, 'web', 'tpv'),
    estado = iif(id = 600, 'cancelado', estado)`;
  expect(
    await ana.lograr('GET', `${ruta}?desde=2026-01-01&hasta=2026-01-09&origen=web&limite=2`),
  ).toMatchObject({ pedidos: [{ id: 600, items: [] }, { id: 599 }], cuantos: 100, facturado: 99 * 150 });
  expect((await ana.get(`${ruta}?limite=-2`)).status).toBe(400);
  const { cuerpo } = await ana.get(`${ruta}/exportar.csv?desde=2026-01-01&hasta=2026-01-09`);
  const filas: string[] = cuerpo.split('\r\n').slice(1);
  // `parseInt` stops at the first semicolon, which leaves the ID of each row.
  expect(filas.map((fila) => Number.parseInt(fila, 10))).toEqual(ids);
});

test('the settings change the charges of the next orders, or nothing at all', async () => {
  const cargos = (lista: { importe: number; importe_guardado: number; activo: boolean }[]) =>
    lista.map(({ importe, importe_guardado, activo }) => [importe, importe_guardado, activo]);
  const guardar = async (datos: object) => cargos(await ana.lograr('PUT', '/api/cargos', datos));
  // The bag comes first, then delivery. A charge that is off applies 0 but keeps its saved amount.
  expect(cargos(await ana.lograr('GET', '/api/cargos'))).toEqual([
    [0, 15, false],
    [0, 150, false],
  ]);
  expect(await guardar({ bolsa: 25, activos: { bolsa: true } })).toEqual([
    [25, 25, true],
    [0, 150, false],
  ]);
  // `[5]` is here because `Number` would turn it into 5. Each body also carries a valid
  // `domicilio` and switches the bag off, which must not be saved either.
  for (const bolsa of [-1, 1.5, 'abc', 999_999_999, [5]]) {
    expect(await ana.put('/api/cargos', { bolsa, domicilio: 5, activos: { bolsa: false } })).toMatchObject({
      status: 400,
      cuerpo: { error: 'El importe de "Bolsa de plástico" debe ser un número de céntimos entre 0 y 100000' },
    });
  }
  const pedido = await ana.crearPedido({ tipo: 'recogida', items: [{ producto_id: carta.agua.id }] });
  // 150 for the water plus 25 for the bag: the refused changes left that charge on and at its
  // price.
  expect(pedido.total).toBe(175);
  // An empty amount becomes 0 without switching the charge off, and digits sent as text are
  // accepted.
  expect(await guardar({ bolsa: null, domicilio: '200' })).toEqual([
    [0, 0, true],
    [0, 200, false],
  ]);
});
