import { copyFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { instantanea } from '../../server/db/sqlite.ts';
import type { Lector } from '../../server/lector/lector.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import { fallo } from '../../server/utils/fallo.ts';
import { amueblarCarta } from '../elenco/carta.ts';
import { central, enlazarEnCadaPrueba, local, reabrir, reloj } from '../elenco/escenaEnlazada.ts';
import { paginasDe } from '../elenco/pdf.ts';
import { type Llamada, negar, saturado } from '../terceros/central.ts';
import { crearWeb, permitirGestion } from '../terceros/gestion.ts';
import { abrirOficina, CURSORES, LOTES, type Oficina } from '../terceros/oficina.ts';

enlazarEnCadaPrueba();

let oficina: Oficina;
beforeEach(async () => {
  oficina = abrirOficina(central);
  // The first round is over before a test begins, so the batches counted later are those of the
  // test's own changes.
  await ciclo();
});

/**
 * Moves the clock 15 seconds, which is enough for a sync round.
 */
const ciclo = () => reloj.avanzar(15_000);
const ana = () => local.persona('Ana');
const estado = () => ana().lograr('GET', '/api/oficina/estado');
/**
 * The size of each batch in the order sent, refused ones included. It shows how the records were
 * split up and whether any went twice.
 */
const lotes = () => central.llamadas(LOTES).map(({ cuerpo }) => cuerpo.items.length);
const cambiar = (id: number, cambio: string) =>
  local.db.exec(`UPDATE pedidos SET ${cambio} WHERE id = ${id}`);

/** Sales of 10,00 € without invoice, which cost no PDF. */
const vender = (cuantas: number, hace = '0 days') =>
  local.db.sql.run`WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ${cuantas})
    INSERT INTO pedidos (tipo, estado_pago, total, pagado_at)
    SELECT 'mesa', 'pagado', 1000, datetime('now', ${`-${hace}`}) FROM n`;

test('a sale, its invoice and its deletion reach the office, and the screens are told', async () => {
  const pantalla = await local.pantalla();
  const { cola } = amueblarCarta(local.db);
  const { id } = await ana().crearPedido({ items: [{ producto_id: cola.id }] });
  await ana().cobrar(id);
  // Two records wait: the sale and its invoice.
  expect(await estado()).toMatchObject({ activa: true, pendientes: 2 });
  await ciclo();

  const factura = oficina.facturas.get('P-1');
  expect(oficina.ventas.get('T-1')).toMatchObject({ estado: 'cobrada', factura_numero: factura.numero });
  expect(paginasDe(Buffer.from(factura.pdf_base64, 'base64'))[0]).toContain(factura.numero);
  expect(await pantalla.espera('oficina:estado')).toEqual({
    ...{ activa: true, pendientes: 0, error: null },
    ultimo_sync: expect.stringMatching(/^\d{4}-.*\d\dZ$/),
  });

  // Written again as they were: nothing goes.
  local.db.exec('UPDATE fact_facturas SET estado = estado');
  await ciclo();
  expect(lotes()).toEqual([1, 1]);

  await ana().borrarPedido(id);
  await ciclo();
  // Deleting does not take the sale out of the office: it stays there as 'anulada' with its total,
  // and a void that points to it is added.
  expect(oficina.ventas.get('T-1')).toMatchObject({ estado: 'anulada', total: 2.5 });
  expect(oficina.anulaciones.get('A-1')).toMatchObject({ venta_id: 'T-1', importe: 2.5 });
});

test('a sale goes again when the tax agency gets a record of it later, or a full invoice in its place', async () => {
  vender(1);
  const numeros: unknown[] = [];
  for (const [numero, tipo] of [
    [1, 'F2'],
    [2, 'F3'],
  ]) {
    // The number is read before the next record goes in, so each pass sees the effect of the one
    // before: none, then A1. The round after the loop brings A2.
    await ciclo();
    numeros.push(oficina.ventas.get('T-1').factura_numero);
    local.db.sql.run`INSERT INTO verifactu_registros (pedido_id, serie, numero, num_serie_factura,
        fecha_expedicion, tipo_factura, cuota_total, importe_total, huella_actual, fecha_hora_huso_gen_registro,
        xml_firmado, qr_url)
      VALUES (1, 'A', ${numero ?? 0}, ${`A${numero}`}, '27-12-2026', ${tipo ?? ''}, 91, 1000, 'h', '', '', '')`;
  }
  await ciclo();
  expect([...numeros, oficina.ventas.get('T-1').factura_numero]).toEqual([undefined, 'A1', 'A2']);
});

type Importe = { id: string; importe: number };
const importe = (uno: Importe) => uno.importe;
const porId = (uno: Importe, otro: Importe) => uno.id.localeCompare(otro.id);
/**
 * Voids of a whole order have ids with 'A-'; the others are left out of the sum.
 */
const esPedido = ({ id }: Importe) => id.startsWith('A-');
const sumar = (todos: Importe[]) => todos.reduce((suma, uno) => suma + uno.importe, 0);

test('office and management web count a gift, a discount or a void only for as long as the till does', async () => {
  await permitirGestion(local);
  const web = crearWeb(() => local);
  const { cola, agua } = amueblarCarta(local.db);
  const { id, items } = await ana().crearPedido({
    items: [{ producto_id: cola.id, invitacion: 'invitacion' }, { producto_id: agua.id }],
  });
  const [regalo, normal] = items.map((linea) => `/api/pedidos/${id}/items/${linea.id}`);
  const consumo = (activo: boolean) =>
    ana().lograr('POST', `/api/pedidos/${id}/consumo-personal`, { activo });
  const borrar = () => ana().borrarPedido(id);
  const recuperar = () => ana().lograr('POST', '/api/pedidos/borrados/1/recuperar');

  // Each step starts from the state that the one before left. A discount that no longer holds
  // stays in the list with 0 instead of disappearing. The staff discount is 0.6 for one water and
  // 1.8 for three. The 4.5 voided is the price of the three waters, without the cola that was
  // given away.
  const pasos: [que: string, () => unknown, descuentos: number[], anulado: number][] = [
    ['a gift', () => {}, [2.5], 0],
    ['taken back', () => ana().lograr('POST', `${regalo}/invitacion`), [0], 0],
    ['given again', () => ana().lograr('POST', `${regalo}/invitacion`, { tipo: 'invitacion' }), [2.5], 0],
    ['a staff discount', () => consumo(true), [2.5, 0.6], 0],
    ['on more units', () => ana().lograr('PATCH', normal ?? '', { cantidad: 3 }), [2.5, 1.8], 0],
    ['removed', () => consumo(false), [2.5, 0], 0],
    ['cancelled', () => ana().ponerEstado(id, 'cancelado'), [0, 0], 0],
    ['taken up again', () => ana().ponerEstado(id, 'pendiente'), [2.5, 0], 0],
    ['deleted, long after its version was confirmed', borrar, [0, 0], 4.5],
    ['brought back', recuperar, [2.5, 0], 0],
    ['deleted again', borrar, [0, 0], 4.5],
  ];
  for (const [que, hacer, descuentos, anulado] of pasos) {
    await hacer();
    await ciclo();
    // Makes the confirmed versions look years old, so that they can be purged and the next step
    // has to manage without them.
    local.db.exec("UPDATE oficina_cambios SET confirmado_at = '2020-01-01T00:00:00Z'");
    const enLaOficina = [[...oficina.descuentos.values()], [...oficina.anulaciones.values()]];
    const enLaWeb = [await web.items('descuentos'), await web.items('anulaciones')];
    for (const [dados = [], quitados = []] of [enLaOficina, enLaWeb]) {
      // The name of the step is on both sides only so that a failure tells which step it was.
      expect([que, dados.sort(porId).map(importe), sumar(quitados.filter(esPedido))]).toEqual([
        que,
        descuentos,
        anulado,
      ]);
    }
  }
});

test('nothing is kept without enrolment, and a new one sends the last thirty days', async () => {
  vender(1);
  setConfig(local.db, 'slave_token', '');
  await ciclo();
  // Sale 2 lies within the thirty days and sale 3 outside, so only T-1 and T-2 go out after the
  // new enrolment.
  vender(1, '6 days');
  vender(1, '98 days');
  expect(await estado()).toMatchObject({ activa: false, pendientes: 0 });
  expect(local.db.sql.all`SELECT ref FROM oficina_marcas UNION SELECT seq FROM oficina_cambios`).toEqual([]);

  central.enlazar(local);
  await ciclo();
  expect([...oficina.ventas.keys()]).toEqual(['T-1', 'T-2']);
});

test('the office ends equal to the base through lost answers, a restart and a restore', async () => {
  const iguales = async () => {
    // Two minutes leave time for the waits after a failure and for several batches.
    await reloj.avanzar(120_000);
    const enLaBase = local.db.sql.all`SELECT 'T-' || id AS id, total / 100.0 AS total,
      iif(estado_pago = 'pagado', 'cobrada', 'anulada') AS estado FROM pedidos ORDER BY pedidos.id`;
    // Goes through the sales in the local database only. What the office still has from before a
    // restore, and the base no longer knows, is not compared.
    expect(enLaBase.map(({ id }) => oficina.ventas.get(String(id)))).toMatchObject(
      enLaBase.map((f) => ({ ...f })),
    );
    expect(await estado()).toMatchObject({ pendientes: 0, error: null });
  };

  // The office takes a batch whose answer is lost: the cursor confirms it, and it does not go again.
  vender(150);
  // The office keeps the batch first and only then does the 502 go back. A batch holds at most 100
  // sales, so 150 make 100 and 50; a repeat of the lost one would add a third.
  central.atenderUnaVez(LOTES, (llamada) => oficina.guardar(llamada) && negar(502, 'GATEWAY'));
  await iguales();
  expect(lotes()).toEqual([100, 50]);

  // A sale changes while its version is in flight, and the confirmation of that one names the same record.
  cambiar(1, 'total = 1100');
  const enVuelo = Promise.withResolvers<void>();
  // The office answers only when enVuelo is resolved, so the version with 1100 stays on its way
  // while the sale changes to 1200. Its confirmation must not settle the later version, although
  // both are T-1.
  central.atenderUnaVez(LOTES, (llamada) => enVuelo.promise.then(() => oficina.guardar(llamada)));
  // Asked for before the clock moves, so that the arrival of the batch is not missed.
  const sale = central.espera(LOTES);
  await reloj.saltar(15_000);
  await sale;
  cambiar(1, 'total = 1200');
  await reloj.saltar(15_000);
  enVuelo.resolve();
  await iguales();

  // A batch never arrives, and the program restarts.
  cambiar(2, "estado_pago = 'pendiente'");
  central.atenderUnaVez(LOTES, () => negar(503, 'DOWN'));
  await ciclo();
  await reabrir();
  await iguales();

  // The numbers run far ahead of the clock, and a copy from before that is restored.
  const copia = join(local.carpeta, 'copia.db');
  // The copy has 150 sales. Those added afterwards push the version numbers in the office beyond
  // what the copy knows.
  await instantanea(local.db, copia);
  vender(900);
  await ciclo();
  cambiar(3, 'total = 1300');
  await iguales();
  const { ruta } = local.db;
  const { close } = local.servidor;
  // Swaps the database at the one moment when nobody has it open, between closing and starting
  // again. The -wal and -shm files have to go as well, or SQLite could apply the newer journal to
  // the older copy.
  vi.spyOn(local.servidor, 'close').mockImplementation(() => {
    close();
    for (const resto of ['-wal', '-shm']) rmSync(ruta + resto, { force: true });
    copyFileSync(copia, ruta);
  });
  // While the cursors are refused, the restored program cannot learn how far the office had got.
  // The changes below are made in that state, and only then is the refusal lifted.
  const quitar = central.atender(CURSORES, () => negar(503, 'DOWN'));
  await reabrir();
  expect(local.db.sql.get`SELECT count(*) AS n FROM pedidos`).toEqual({ n: 150 });
  cambiar(3, 'total = 1400');
  // This sale gets id 151, which the office already knows from a sale that the restore wiped out.
  // The 1500 shows that the new one takes its place.
  vender(1);
  cambiar(151, 'total = 1500');
  await ciclo();
  quitar();
  await iguales();
});

test('an invoice that is edited while its PDF is being drawn goes with the later paper', async () => {
  const { cola } = amueblarCarta(local.db);
  await ana().cobrar((await ana().crearPedido({ items: [{ producto_id: cola.id }] })).id);
  const lector = local.servidor.app.get('lector');
  const { cuerpo } = lector;
  // The real drawing finishes first and the invoice is edited before the paper is handed over, so
  // the PDF returned is already out of date. Only the first drawing is treated so; the next one
  // shows the note.
  vi.spyOn(lector, 'cuerpo').mockImplementationOnce(async (...encargo) => {
    const pdf = await cuerpo(...encargo);
    await ana().lograr('POST', '/api/facturas/1/editar', { nota: 'Comida de empresa' });
    return pdf;
  });
  await ciclo();
  expect(paginasDe(Buffer.from(oficina.facturas.get('P-1').pdf_base64, 'base64'))[0]).toContain(
    'Comida de empresa',
  );
});

test.each([
  ['an own invoice', 'P-1', 'UPDATE fact_facturas SET estado = estado'],
  ["a provider's invoice", 'Q-1', "INSERT INTO facturas (pedido_id, estado) VALUES (1, 'enviado')"],
])('%s whose drawing is cut short goes later, with its PDF', async (_, id, marcar) => {
  const { cola } = amueblarCarta(local.db);
  await ana().cobrar((await ana().crearPedido({ items: [{ producto_id: cola.id }] })).id);
  // Charging has already left a mark for the own invoice. It is cleared and a new one is set, so
  // that what waits is the invoice of this row.
  local.db.exec(`DELETE FROM oficina_marcas WHERE tipo = 'factura'; ${marcar}`);
  const lector: Lector = local.servidor.app.get('lector');
  const cortado = vi.spyOn(lector, 'cuerpo').mockRejectedValue(fallo('La consulta se ha interrumpido.', 503));
  await ciclo();
  // The sale does not wait for the drawing: it goes without the invoice, which is not sent without
  // its PDF.
  expect([oficina.ventas.size, oficina.facturas.size]).toEqual([1, 0]);

  cortado.mockRestore();
  await ciclo();
  expect(atob(oficina.facturas.get(id).pdf_base64)).toMatch(/^%PDF/);
});

test('a sale that is undone or deleted after its version was purged still goes as cancelled', async () => {
  const { cola } = amueblarCarta(local.db);
  vender(5);
  local.db.sql.run`INSERT INTO items_pedido (pedido_id, producto_id, cantidad, precio_unitario)
    SELECT id, ${cola.id}, 4, 250 FROM pedidos`;
  await ciclo();
  // seq is left out because the cancelled version gets a new number; the rest has to stay as it
  // was sold.
  const { seq: _, ...vendida } = oficina.ventas.get('T-2');
  local.db.exec("UPDATE oficina_cambios SET confirmado_at = '2020-01-01T00:00:00Z'");
  await ciclo();
  // The purge has removed the versions of sales 1 to 4, so their cancellation can no longer be
  // built from what was sent.
  expect(local.db.sql.all`SELECT registro_id FROM oficina_cambios`).toEqual([{ registro_id: 'T-5' }]);

  vender(1);
  cambiar(1, "estado = 'cancelado'");
  for (const id of [2, 3, 6]) await ana().borrarPedido(id);
  // Sale 3 loses the copy kept of deleted orders as well, and must still go out cancelled with its
  // total and its line.
  local.db.exec('UPDATE pedidos_anulados SET datos_json = NULL WHERE pedido_id = 3');
  await ciclo();
  expect(oficina.ventas.get('T-2')).toEqual({ ...vendida, estado: 'anulada', seq: expect.any(Number) });
  // There are five sales and not six: number 6 was made and deleted between two rounds, so the
  // office never hears of it.
  expect(
    [...oficina.ventas.values()].map(({ estado, total, lineas }) => [estado, total, lineas[0].producto]),
  ).toEqual(['anulada', 'anulada', 'anulada', 'cobrada', 'cobrada'].map((estado) => [estado, 10, 'Cola']));
});

test('a central server that comes back empty gets the whole history', async () => {
  // 400 days is far beyond the thirty that a new enrolment sends, so T-1 and T-2 can only come
  // back if the whole history goes again.
  vender(2, '400 days');
  await ciclo();
  oficina.ventas.clear();
  vender(1);
  central.atenderUnaVez(LOTES, () => negar(503, 'DOWN'));
  await reloj.avanzar(30_000);
  expect([...oficina.ventas.keys()].sort()).toEqual(['T-1', 'T-2', 'T-3']);
});

const conTercera = ({ cuerpo }: Llamada) => cuerpo.items.findIndex(({ id }: { id: string }) => id === 'T-3');

// The numbers are the batch sizes expected for four sales. A named record is taken out and the
// other three go. Without a name, one goes alone and then the rest: 1 passes (T-1), 3 fail, 1
// passes (T-2), 2 fail, 1 fails (T-3, set aside), 1 passes (T-4). A batch that is too large is
// halved: 4 fail, 2 pass, 2 fail, T-3 fails alone and T-4 passes.
test.each<[string, (posicion: number) => Response, number[], string]>([
  [
    'is named',
    (i) => negar(400, 'BAD_REQUEST', { message: 'Mal', details: [`items[${i}].total no vale`] }),
    [4, 3],
    'Mal items[2].total no vale',
  ],
  ['is not named', () => negar(400, 'BAD_REQUEST', { message: 'Mal' }), [4, 1, 3, 1, 2, 1, 1], 'Mal '],
  ['is too large', () => negar(413, 'PAYLOAD_TOO_LARGE'), [4, 2, 2, 1, 1], 'demasiado grande'],
])('a refused record that %s is set aside and holds up no other', async (_, negativa, tamanos, motivo) => {
  central.atender(LOTES, (lote) =>
    conTercera(lote) < 0 ? oficina.guardar(lote) : negativa(conTercera(lote)),
  );
  vender(4);
  await reloj.avanzar(30_000);
  expect(lotes()).toEqual(tamanos);
  expect([...oficina.ventas.keys()]).toEqual(['T-1', 'T-2', 'T-4']);
  expect(
    local.db.sql.all`SELECT registro_id, ultimo_error FROM oficina_cambios WHERE estado = 'rechazado'`,
  ).toEqual([{ registro_id: 'T-3', ultimo_error: motivo }]);
  // A record set aside no longer counts as pending, nor does it leave the sync in error.
  expect(await estado()).toMatchObject({ pendientes: 0, error: null });
});

test.each<[string, () => unknown, string | null, number]>([
  ['a long Retry-After', () => saturado(100), 'RATE_LIMITED', 100],
  ['refused credentials', () => negar(401, 'UNAUTHENTICATED'), null, 5],
  ['an answer that confirms nothing', () => ({ confirmados: [] }), 'El master no confirmó ventas', 5],
  ['a central server without the sync', () => negar(404, 'NOT_FOUND'), null, 1800],
])('after %s the same batch goes again, past its wait', async (_, respuesta, error, segundos) => {
  // Sending is called directly, because a wait of 5 seconds would be hidden by rounds that are 15
  // seconds apart.
  const enviar = local.servidor.app.get('oficina').enviar;
  central.atenderUnaVez(LOTES, respuesta);
  vender(2);
  await enviar();
  expect(await estado()).toMatchObject({ pendientes: 2, error });
  // One millisecond before the wait ends a call sends nothing; one millisecond later the same
  // batch goes, with an identical body.
  await reloj.avanzar(segundos * 1000 - 1);
  await enviar();
  expect(lotes()).toEqual([2]);
  await reloj.avanzar(1);
  await enviar();
  const [primero, segundo] = central.llamadas(LOTES);
  expect(segundo?.cuerpo).toEqual(primero?.cuerpo);
  expect(await estado()).toMatchObject({ pendientes: 0, error: null });
});

test('no more than ninety requests go in a minute', async () => {
  // Only the first sale of each batch is confirmed, so a hundred sales need at least a hundred
  // requests and run into the limit.
  central.atender(LOTES, ({ cuerpo }) => ({ confirmados: [cuerpo.items[0].id] }));
  vender(100);
  await ciclo();
  // The pattern counts the other sync requests along with the batches, as they share the ninety.
  expect(central.llamadas('* /api/slave/sync/*')).toHaveLength(90);
  await reloj.avanzar(75_000);
  expect(await estado()).toMatchObject({ pendientes: 0, error: null });
});
