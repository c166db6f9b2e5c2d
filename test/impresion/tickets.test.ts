/*
 * Follows printing jobs from an order to the paper, through their stored state, their retries and
 * the terminals that have a printer of their own. Each order has a row with its state, failed
 * attempts and last error; the tests read it next to what the fake printers received. The retry
 * job is run by hand, so a test decides when a pass happens and can make passes overlap with each
 * other or with a person's request. Orders held back by the mobile app and the driver's route
 * sheet close the set.
 */
import { beforeEach, expect, test } from 'vitest';
import type { TrabajoImpresion } from '../../comun/tipos/puente.ts';
import { reintentarImpresiones } from '../../server/jobs/retryImpresiones.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import { enviarATerminal } from '../../server/services/impresion/destinoImpresion.ts';
import { imprimirHojaRuta } from '../../server/services/impresion/impresionReparto.ts';
import { getImpresion } from '../../server/services/impresion/impresionService.ts';
import {
  apuntarAlReparto,
  imprimirAlReparto,
  imprimirTicketDeCobro,
} from '../../server/services/impresion/momentosImpresion.ts';
import { guardar } from '../../server/services/impresion/politicaImpresion.ts';
import { abrirEnCadaPrueba, ana, carta, imprenta, local, reabrir } from '../elenco/escena.ts';
import { leerPapel } from '../elenco/papel.ts';
import { emparejar } from '../elenco/terminales.ts';
import { abrirCentral } from '../terceros/central.ts';

abrirEnCadaPrueba();
beforeEach(() => setConfig(local.db, 'impresora_nombre', 'Tickets'));

const unAgua = () => ({ items: [{ producto_id: carta.agua.id }] });
const reintentar = () => reintentarImpresiones(local.db, local.servidor.io, null);
const fila = (id: number) => getImpresion(local.db, id);

/**
 * Waits for background work first, since a ticket may still be on its way when the response
 * arrives. Without a name it counts the outputs of all printers together.
 */
async function salidas(impresora?: string): Promise<number> {
  await local.todoHecho();
  return imprenta.salidas(impresora).length;
}

test('a counter sale prints its ticket as the customer reads it', async () => {
  // Two of these values are reshaped on paper: the address is split at its comma into two centred
  // lines, and the final slash of the public URL must not be doubled in the QR link.
  for (const [clave, valor] of [
    ['local_nombre', 'Bar Ejemplo'],
    ['local_nif', 'B00000000'],
    ['local_direccion', 'Calle Mayor 1, Pueblo Nuevo'],
    ['url_publica', 'https://bar.example/'],
  ] as const) {
    setConfig(local.db, clave, valor);
  }
  // The screen is connected before the order is created, or the event of its printing could be
  // missed.
  const pantalla = await local.pantalla();
  const { id } = await ana.crearPedido({
    mesa_numero: '4',
    avisador: 7,
    items: [
      { producto_id: carta.hamburguesa.id, cantidad: 2, sin: ['Queso'], extras: ['Huevo'] },
      { producto_id: carta.agua.id },
    ],
  });
  expect(await pantalla.espera('impresion:actualizada')).toMatchObject({
    pedido_id: id,
    estado: 'enviado',
    impresora_nombre: 'Tickets',
  });
  const [papel, ...otros] = imprenta.salidas();
  expect(otros).toEqual([]);
  expect(papel).toMatchObject({ cortes: 1, qr: [`https://bar.example/pago/${id}`] });
  // The date and time are replaced because they change with each run. In the sums, 2 × 9,50 + 1,50
  // = 20,50, whose base at 10 % is 18,64, leaving 1,86 of VAT. The line break added in front lets
  // the expected text start on its own line.
  expect(`\n${papel?.texto.replace(/\d\d\/\d\d\/\d{4} \d\d:\d\d/, '(día y hora)')}`).toBe(`
                  Bar Ejemplo
                   B00000000
                 Calle Mayor 1
                  Pueblo Nuevo

                  Pedido Nº 1
                     AV: 7
                     MESA 4
                (día y hora)
------------------------------------------------
Cant Descripción                  Precio   Total
------------------------------------------------
  2 Hamburguesa (sin queso)        9,50   19,00
     (extra huevo)
  1 Agua                           1,50    1,50
================================================
TOTAL            20,50 €
Base imponible                           18,64 €
IVA 10 %                                  1,86 €



             Gracias por su pedido`);
});

test('a printer that is off loses no ticket, and its return brings one', async () => {
  imprenta.impresoras([{ nombre: 'Tickets', conectada: false }]);
  const { id } = await ana.crearPedido(unAgua());
  expect(await salidas()).toBe(0);
  // The order itself succeeds although its ticket fails; the failure is kept in the row, with a
  // message that a person can act on.
  expect(fila(id)).toMatchObject({
    estado: 'error',
    intentos: 1,
    ultimo_error:
      'La impresora «Tickets» está desconectada (Windows la reporta como "Sin conexión"). Comprueba que esté encendida y enchufada.',
  });

  // The program is started again; then two passes and a person's tap come together.
  imprenta.impresoras(['Tickets']);
  // Reopening proves that the pending ticket lives in the database and not in memory.
  await reabrir();
  const tocar = () => ana.lograr('POST', `/api/pedidos/${id}/reimprimir`, { solo_pendientes: true });
  // Four callers want the same pending ticket at the same time, and one output is allowed. Whoever
  // prints has to claim the row first; if state were merely read before printing, several could
  // find it pending. The attempts stay at 1, since a success adds none.
  await Promise.all([reintentar(), reintentar(), tocar(), tocar()]);
  expect(await salidas()).toBe(1);
  expect(fila(id)).toMatchObject({ estado: 'enviado', intentos: 1 });
  await reintentar();
  expect(await salidas()).toBe(1);
});

test('after five failures only a person tries again', async () => {
  imprenta.impresoras([]);
  const { id } = await ana.crearPedido(unAgua());
  await local.todoHecho();
  // Creating the order was the first failure, so passes one to four bring the count to 5 and the
  // last two must leave the row alone.
  for (let pase = 0; pase < 6; pase++) await reintentar();
  expect(fila(id)).toMatchObject({ estado: 'error', intentos: 5 });
  imprenta.impresoras(['Tickets']);
  // The printer is back, but a row with five failures is no longer picked up by the job. The
  // explicit reprint that follows ignores that limit.
  await reintentar();
  expect(await salidas()).toBe(0);
  await ana.lograr('POST', `/api/pedidos/${id}/reimprimir`, { solo_principal: true });
  expect(await salidas()).toBe(1);
});

test('a ticket that is due on preparing comes out once, however often the order passes there', async () => {
  guardar(local.db, 'recogida', { ticket_cuando: 'preparar', ticket_copias: 2, impresora: 'Mostrador' });
  const { id } = await ana.crearPedido({ tipo: 'recogida', ...unAgua() });
  // A ticket that is not yet due must not look like a failed one to the retry job.
  await reintentar();
  expect(await salidas()).toBe(0);
  // Two changes to the same state arrive together. The two outputs are the two copies of one
  // ticket; printing for each change would give four.
  await Promise.all([ana.ponerEstado(id, 'en_preparacion'), ana.ponerEstado(id, 'en_preparacion')]);
  expect(await salidas('Mostrador')).toBe(2);
  await ana.ponerEstado(id, 'listo');
  // Going back from 'listo' enters preparation a second time, and the ticket already counts as
  // printed.
  await ana.ponerEstado(id, 'en_preparacion');
  await reintentar();
  expect(await salidas()).toBe(2);
});

test('going out prints only kitchens, and a payment only a ticket with its invoice', async () => {
  const { db, servidor } = local;
  setConfig(db, 'cocina1_impresora', 'Horno');
  guardar(db, 'delivery', { ticket_cuando: 'reparto', cocina1_cuando: 'reparto' });
  // Puts the categories in kitchen 1; the water needs this for the order to have a kitchen slip at
  // all.
  db.sql.run`UPDATE categorias SET cocina = 1`;
  const { id } = await ana.crearPedido({ tipo: 'delivery', direccion: 'Plaza Sol 1', ...unAgua() });
  expect(await salidas()).toBe(0);
  // The printing that falls due is noted before it is attempted. Run twice at once, the pair must
  // still give one slip.
  const salir = () => {
    apuntarAlReparto(db, id);
    return imprimirAlReparto(db, servidor.io, id, 4000);
  };
  await Promise.all([salir(), salir()]);
  // One output at the kitchen printer and one in total: no ticket came out here, even with
  // `ticket_cuando` on 'reparto'.
  expect([await salidas('Horno'), await salidas()]).toEqual([1, 1]);

  const cobrar = () => imprimirTicketDeCobro(db, servidor.io, id, 4000);
  // Three steps up to a printed ticket: an unpaid order gives false, a paid one without an invoice
  // gives false, and the issued invoice gives true. The paid ticket then carries no QR.
  expect(await cobrar()).toBe(false);
  db.sql.run`UPDATE pedidos SET estado_pago = 'pagado' WHERE id = ${id}`;
  expect(await cobrar()).toBe(false);
  db.sql.run`INSERT INTO facturas (pedido_id, estado, referencia_externa) VALUES (${id}, 'enviado', 'F-77')`;
  expect(await cobrar()).toBe(true);
  const [ticket] = imprenta.salidas('Tickets');
  expect(ticket?.texto).toContain('Factura F-77\n');
  expect(ticket?.qr).toEqual([]);
});

test('a terminal with its own printer gets its tickets there, also when a retry brings them', async () => {
  const { db, servidor } = local;
  const barra = await emparejar(local, await abrirCentral(local), 'Barra');
  const { equipo } = barra;
  const impresora = { imprime_tickets: true, impresora_nombre: 'TM de la barra' };
  await ana.lograr('PUT', `/api/equipos/${equipo}`, impresora);

  // The terminal is paired but has no open connection yet, so its ticket fails and is not diverted
  // to a printer of this PC. The row keeps the terminal, so that a retry knows where to go.
  const { id: pedido } = await barra.crearPedido(unAgua());
  await local.todoHecho();
  expect(fila(pedido)).toMatchObject({
    equipo,
    impresora_nombre: 'TM de la barra',
    ultimo_error: 'El equipo «Barra» no está conectado: no se ha podido imprimir allí',
  });

  // Connecting with the terminal's own headers makes this screen the one that receives its
  // printing jobs.
  const pantalla = await local.pantalla({}, barra.cabeceras);
  const trabajos: TrabajoImpresion[] = [];
  // What the pretended terminal answers to a job. With null it stays silent, and `contestar` keeps
  // the callback so that the test can answer later.
  let acuse: unknown = { ok: false, error: 'sin papel' };
  let contestar = (_acuse: unknown) => {};
  pantalla.socket.on('impresion:trabajo', (trabajo: TrabajoImpresion, responder: (a: unknown) => void) => {
    trabajos.push(trabajo);
    contestar = responder;
    if (acuse) responder(acuse);
  });
  await reintentar();
  // The second attempt did reach the terminal; its own reason replaces the one about the missing
  // connection.
  expect(fila(pedido)).toMatchObject({ equipo, intentos: 2, ultimo_error: 'sin papel' });
  acuse = { ok: true };
  await reintentar();
  expect(fila(pedido)).toMatchObject({ equipo, estado: 'enviado' });
  // The bytes are taken apart from the rest, so that the job's other fields can be compared
  // exactly and the paper read as text.
  const { datos, ...trabajo } = trabajos.at(-1) as TrabajoImpresion;
  expect(trabajo).toEqual({ tipo: 'imprimir', impresora: 'TM de la barra' });
  expect(leerPapel(Buffer.from(datos ?? '', 'base64')).texto).toContain('Agua');
  expect(await salidas()).toBe(0);

  // While that printer takes its time, the kitchen already has its reprint.
  acuse = null;
  setConfig(db, 'cocina1_impresora', 'Horno');
  db.sql.run`UPDATE categorias SET cocina = 1`;
  // Not awaited on purpose: the request stays open until the terminal answers. Awaiting it here
  // would block before `contestar` is reached.
  const reimpresion = barra.lograr('POST', `/api/pedidos/${pedido}/reimprimir`);
  await pantalla.espera('pedido:actualizado');
  expect(imprenta.salidas('Horno')).toHaveLength(1);
  // Even a refusal lets the request end well: a failed print does not make the reprint an error.
  contestar({ ok: false });
  await reimpresion;

  // `acuse` is still null, so nobody answers and the one millisecond runs out.
  await expect(
    enviarATerminal(db, servidor.io, equipo, { tipo: 'listar' }, { timeoutMs: 1 }),
  ).rejects.toMatchObject({ status: 504, message: 'El equipo «Barra» no ha respondido a tiempo' });
});

test("the mobile app's orders: a kiosk gets its ticket to print, a waiter prints on closing", async () => {
  // For a kiosk nothing is printed here, even on request. It fetches the ticket instead: as text
  // with a mark where the QR goes, and as printer bytes in which that QR is already drawn and
  // leads to the same `qr_url`.
  const kiosko = await ana.crearPedido({ origen: 'kiosko', ...unAgua() });
  await ana.lograr('POST', `/api/pedidos/${kiosko.id}/reimprimir`);
  expect(await salidas()).toBe(0);
  const ticket = await ana.lograr('GET', `/api/pedidos/${kiosko.id}/ticket`);
  expect(Object.keys(ticket).sort()).toEqual(['escpos_base64', 'qr_url', 'texto']);
  expect(ticket.texto).toContain('[CENTRAR]{{qr}}[/CENTRAR]');
  expect(leerPapel(Buffer.from(ticket.escpos_base64, 'base64')).qr).toEqual([ticket.qr_url]);

  // While the kitchen is held, a reprint gives nothing. Closing delivers the order, releases the
  // kitchen and prints the ticket; closing again is allowed and prints another.
  const mesa = await ana.crearPedido({ origen: 'camarero', retener_cocina: true, ...unAgua() });
  await ana.lograr('POST', `/api/pedidos/${mesa.id}/reimprimir`);
  expect(await salidas()).toBe(0);
  const cerrar = () => ana.lograr('POST', `/api/pedidos/${mesa.id}/cerrar-comanda`);
  expect(await cerrar()).toMatchObject({ estado: 'entregado', cocina_retenida: 0 });
  expect(await salidas('Tickets')).toBe(1);
  await cerrar();
  expect(await salidas('Tickets')).toBe(2);
  for (const accion of ['cerrar-comanda', 'imprimir-pendientes', 'reimprimir']) {
    expect(await ana.post(`/api/pedidos/999/${accion}`), accion).toMatchObject({
      status: 404,
      cuerpo: { error: 'no encontrado' },
    });
  }
});

test('a menu warning of a voice order is cleared once looked at', async () => {
  const { id } = await ana.crearPedido(unAgua());
  local.db.sql.run`UPDATE pedidos SET aviso_menu = 'sin' WHERE id = ${id}`;
  const revisar = () => ana.lograr('PATCH', `/api/pedidos/${id}/aviso-menu`);
  // The repeated call finds no warning left and must not add a second entry to the history.
  await revisar();
  const { aviso_menu, historial } = await revisar();
  expect(aviso_menu).toBeNull();
  expect(historial).toMatchObject([
    {
      evento: 'menu_revisado',
      detalle: 'Aviso de menú (un «sin» que no es ingrediente) marcado como revisado.',
    },
  ]);
});

test('a driver gets a sheet with the orders on the road, on the main ticket printer', async () => {
  const { db } = local;
  // The sheet follows the printer of the 'mesa' rule, which here replaces the general one.
  guardar(db, 'mesa', { impresora: 'Barra' });
  const eva = db.sql.run`INSERT INTO repartidores (nombre) VALUES ('Eva')`.lastInsertRowid;
  const { id } = await ana.crearPedido({ tipo: 'delivery', direccion: 'Plaza Sol 1', ...unAgua() });
  await ana.crearPedido({ tipo: 'delivery', direccion: 'Otra calle', ...unAgua() });
  // Just the first order is put on the road, hence 'Pedidos: 1'. The departure is stored in UTC:
  // 18:30 in April is printed as 20:30 local time.
  db.sql.run`UPDATE pedidos SET estado = 'en_reparto', repartidor_id = ${eva},
    hora_salida = '2026-04-05 18:30:00' WHERE id = ${id}`;
  await imprimirHojaRuta(db, eva);
  expect(imprenta.salidas('Barra')[0]?.texto).toMatch(
    /Repartidor: Eva\nSalida: 5\/4\/26, 20:30\nPedidos: 1\n-+\n1\. Pedido 1 +1,50 EUR\n {3}Plaza Sol 1\n/,
  );
  await expect(imprimirHojaRuta(db, 99)).rejects.toMatchObject({ status: 404 });
  // With no printer left, a driver who exists also gets a 404.
  imprenta.impresoras([]);
  await expect(imprimirHojaRuta(db, eva)).rejects.toMatchObject({ status: 404 });
});
