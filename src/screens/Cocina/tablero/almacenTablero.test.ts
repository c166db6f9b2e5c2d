/*
 * Tests the board's store against a fake server: how loads mix with live events, when an order
 * beeps and which answers are too old to count. The fake changes the store from inside its own
 * read, which puts an event or a second load exactly between request and answer without timers.
 * Each test builds a new store, so their order does not matter.
 */
import { expect, test, vi } from 'vitest';
import type { PedidoListado, Tablero } from '../../../../comun/tipos/pedido.ts';
import { pedidoDePrueba as pedido } from '../pedidoDePrueba.ts';
import { type ApiDeTablero, crearTablero } from './almacenTablero.ts';

/** A server that keeps its drivers from this user, as it does from the kitchen. */
const servidor = (leer: () => PedidoListado[] | Promise<PedidoListado[]>): ApiDeTablero => ({
  getTablero: async (): Promise<Tablero> => ({ pedidos: await leer(), anteriores: 0 }),
  getRepartidores: () => Promise.reject(new Error('Tu usuario no tiene permiso para hacer esto.')),
});

function abrirTablero() {
  const pitar = vi.fn();
  const tablero = crearTablero(pitar);
  return { tablero, pitar, ids: () => tablero.datos.leer().pedidos.map(({ id }) => id) };
}

// With one disturbed answer the second is taken. With nine, the store gives up after its third try
// and takes that answer despite the event.
test.for([
  [0, 1],
  [1, 2],
  [9, 3],
] as const)(
  'with events during its first %i answers, a load takes answer %i',
  async ([conEvento, tomada]) => {
    const { tablero, ids } = abrirTablero();
    let vuelta = 0;
    await tablero.cargarTablero(
      servidor(() => {
        if (++vuelta <= conEvento) tablero.oir(pedido({ id: 99 }));
        return [pedido({ id: vuelta })];
      }),
    );
    expect(ids()).toEqual([tomada]);
  },
);

test('a slow load does not replace a later one', async () => {
  const { tablero, ids } = abrirTablero();
  const tardia = tablero.cargarTablero(
    servidor(async () => {
      // The second load begins and ends while the first still waits, so the first finds a newer
      // generation and writes nothing.
      await tablero.cargarTablero(servidor(() => [pedido({ id: 2 })]));
      return [pedido({ id: 1 })];
    }),
  );
  await tardia;
  expect(ids()).toEqual([2]);
});

test('a load keeps unchanged orders as they are; the open one follows, and outlives its card', async () => {
  const { tablero, ids } = abrirTablero();
  const quieto = pedido({ id: 2 });
  tablero.oir(quieto);
  tablero.abrir(pedido());
  await tablero.cargarTablero(servidor(() => [pedido({ id: 2 }), pedido({ total: 500 })]));
  // `toBe` compares identity: an equal copy from the server would fail here.
  expect(tablero.datos.leer().pedidos[0]).toBe(quieto);
  expect(tablero.datos.leer().abierto?.total).toBe(500);
  tablero.oir(pedido({ estado: 'cancelado' }));
  expect([ids(), tablero.datos.leer().abierto?.estado]).toEqual([[2], 'cancelado']);
});

test('a held order beeps once, when it is released', () => {
  const { tablero, pitar } = abrirTablero();
  tablero.oirNuevo(pedido({ cocina_retenida: 1 }));
  tablero.oir(pedido({ cocina_retenida: 1, total: 500 }));
  expect(pitar).not.toHaveBeenCalled();
  // This is the step from held to released, so it beeps; the next event finds the order already
  // released.
  tablero.fundir(pedido());
  tablero.oir(pedido());
  expect(pitar).toHaveBeenCalledOnce();
});

test('an answer that comes after its own event and a later one undoes nothing, nor does an old one; a later read does', () => {
  // A clock moved by hand, so that time can pass without waiting.
  let ahora = 0;
  const tablero = crearTablero(vi.fn(), () => ahora);
  tablero.oir(pedido({ estado: 'listo' }));
  tablero.oir(pedido({ estado: 'entregado' }));
  tablero.fundir(pedido({ estado: 'listo' }));
  expect(tablero.datos.leer().pedidos).toMatchObject([{ estado: 'entregado' }]);
  ahora += 5_000;
  tablero.fundir(pedido({ estado: 'listo' }));
  expect(tablero.datos.leer().pedidos).toMatchObject([{ estado: 'listo' }]);
  tablero.oir(pedido({ estado: 'entregado', updated_at: '2026-10-29 11:05:00' }));
  ahora += 5_000;
  // Time has passed here too, but this answer's `updated_at` is a minute behind the order on the
  // board.
  tablero.fundir(pedido({ estado: 'listo', updated_at: '2026-10-29 11:04:00' }));
  expect(tablero.datos.leer().pedidos).toMatchObject([{ estado: 'entregado' }]);
});
