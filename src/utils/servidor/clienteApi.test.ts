/*
 * Runs the client object over a fake transport that keeps each request instead of sending it, so
 * what a screen's call becomes can be compared as plain data. The table turns one call at a time
 * into its method, path and query, and JSON body. The tests after it cover what a path cannot
 * show: the key and PIN headers of an order, the PIN handed back through a callback, and the
 * second request made when the board route is unknown. `responder` decides each answer, and by
 * default it gives null.
 */
import { expect, test } from 'vitest';
import { ErrorApi } from '../errores.ts';
import { type ClienteApi, crearClienteApi } from './clienteApi.ts';
import type { OpcionesPeticion } from './pedirApi.ts';

type Peticion = { ruta: string } & OpcionesPeticion;

/** A client whose requests are kept; `responder` plays the server. */
function cliente(responder: (peticion: Peticion) => unknown = () => null) {
  // Every client gets its own list, so one test's requests never show up in another's.
  const peticiones: Peticion[] = [];
  // The request is kept before `responder` runs, so even one that is made to fail is on record. An
  // error thrown by `responder` becomes a rejected promise, just as a failed request would be.
  const api = crearClienteApi(async <T>(ruta: string, opciones: OpcionesPeticion = {}) => {
    peticiones.push({ ruta, ...opciones });
    return responder({ ruta, ...opciones }) as T;
  });
  return { api, peticiones };
}

// A row without a body expects that none is sent, while a row with `{}` expects a body that really
// holds an empty object.
test.each<[nombre: string, llamada: (api: ClienteApi) => unknown, peticion: string, cuerpo?: object]>([
  ['an order list without filters', (a) => a.getPedidos(), 'GET /api/pedidos'],
  [
    'an order list by state',
    (a) => a.getPedidos(['pendiente', 'listo'], { desde: '2026-01-01' }),
    'GET /api/pedidos?estados=pendiente%2Clisto&desde=2026-01-01',
  ],
  [
    'reprinting: the narrowest wish wins',
    (a) => a.reimprimirPedido(3, { soloCocinas: true, soloPendientes: true }),
    'POST /api/pedidos/3/reimprimir',
    { solo_pendientes: true },
  ],
  ['reprinting everything', (a) => a.reimprimirPedido(3), 'POST /api/pedidos/3/reimprimir', {}],
  [
    'a delivery without pays-with',
    (a) => a.moverADelivery(3, { direccion: 'Sol, 1', nombre: 'Iván', telefono: '600', paga_con: 0 }),
    'POST /api/pedidos/3/mover-a-delivery',
    { direccion: 'Sol, 1', nombre: 'Iván', telefono: '600' },
  ],
  [
    'the end of a shift carries no float',
    (a) => a.setTurnoRepartidor(2, false, 5000),
    'POST /api/repartidores/2/turno',
    { en_turno: false },
  ],
  [
    'going out without a driver',
    (a) => a.salirPedidoARepartir(9),
    'POST /api/repartidores/pedidos/9/salir',
    {},
  ],
  [
    'the history of any origin',
    (a) => a.getHistorial({ desde: '', hasta: '2026-01-02', origen: '', limite: 300 }),
    'GET /api/historial?hasta=2026-01-02&limite=300',
  ],
  [
    'a till with a blank in its id',
    (a) => a.getCajaDia('2026-01-01', 'caja 2'),
    'GET /api/caja/dia?fecha=2026-01-01&caja=caja+2',
  ],
  ['families of every channel', (a) => a.getCategorias(), 'GET /api/categorias'],
  ['families of a channel', (a) => a.getCategorias({ canal: 'kiosco' }), 'GET /api/categorias?canal=kiosco'],
  [
    'a family goes with its products',
    (a) => a.deleteCategoria(4),
    'DELETE /api/categorias/4?con_productos=1',
  ],
  [
    'suppliers of one day',
    (a) => a.getProveedores({ desde: '2026-01-01' }),
    'GET /api/proveedores?desde=2026-01-01&hasta=2026-01-01',
  ],
  [
    'invoices: empty filters stay out, a zero does not',
    (a) => a.getFacturas({ tipo: '', cliente: undefined, offset: 0 }),
    'GET /api/facturas?offset=0',
  ],
  [
    'the supervisor PIN alone',
    (a) => a.ponerPinSupervisor({ pin: '1234' }),
    'POST /api/supervisores/supervisor',
    { pin: '1234' },
  ],
  [
    'the supervisor PIN and an empty phone',
    (a) => a.ponerPinSupervisor({ pin: '1234', telefono: '' }),
    'POST /api/supervisores/supervisor',
    { pin: '1234', telefono: '' },
  ],
])('%s', (_, llamada, peticion, cuerpo) => {
  const { api, peticiones } = cliente();
  // The promise is not awaited: the transport records the request synchronously, before its first
  // await, so it is already in the list on the next line.
  llamada(api);
  // If the call sent nothing, the default gives the text 'GET ' and a readable mismatch instead of
  // a destructuring error.
  const [{ ruta, method, body } = { ruta: '' }] = peticiones;
  // A request without a method counts as GET. The body is parsed, so the order of its keys does
  // not matter.
  expect([`${method ?? 'GET'} ${ruta}`, body && JSON.parse(String(body))]).toEqual([peticion, cuerpo]);
});

// Without PINs the headers must be absent altogether; an empty object would fail here.
test('an order carries its key, and the PINs already typed for it', async () => {
  const { api, peticiones } = cliente();
  await api.createPedido({ tipo: 'mesa', items: [] }, 'clave-1', { supervisor: '1234' });
  await api.createPedido({ tipo: 'mesa', items: [] }, 'clave-2');
  expect(peticiones.map(({ clave, headers }) => [clave, headers])).toEqual([
    ['clave-1', { 'X-Pin-Supervisor': '1234' }],
    ['clave-2', undefined],
  ]);
});

test('checking a PIN gives what was typed, or null when none was asked', async () => {
  // The PIN arrives through `alPinAceptado` and not in the answer. The second client never calls
  // it, which stands for a server that asked for no PIN, hence null.
  const conPin = cliente(({ alPinAceptado }) => alPinAceptado?.({ invitaciones: '4321' }));
  expect(await conPin.api.comprobarPin('invitaciones')).toBe('4321');
  expect(await cliente().api.comprobarPin('supervisor')).toBeNull();
});

test('the board falls back to the order list only where the principal does not know the board', async () => {
  const falla = (status: number) =>
    cliente(({ ruta }) => {
      // Only the board route fails; the order list that takes its place gets an empty array, which
      // comes out as no orders and zero earlier ones. With 500 the error must reach the caller,
      // since the route does exist.
      if (ruta.includes('tablero')) throw new ErrorApi('No', { status });
      return [];
    }).api.getTablero(20);
  expect(await falla(404)).toEqual({ pedidos: [], anteriores: 0 });
  await expect(falla(500)).rejects.toMatchObject({ status: 500 });
});
