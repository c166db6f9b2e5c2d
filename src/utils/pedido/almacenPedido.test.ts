/*
 * Exercises the order in progress against a fake local storage and a fake copy, both held in
 * memory. Building a second store on the same fakes plays a reload, and building it on an older
 * snapshot of the storage plays a killed browser. The last test uses the module's shared store
 * instead, because clavePedido reads its key from there, and empties it when done.
 */
import { expect, test, vi } from 'vitest';
import { producto } from '../../../test/elenco/productoSuelto.ts';
import type { Copia } from '../copiaFirme.ts';
import { huellaTexto } from '../servidor/idempotencia.ts';
import { almacenPedido, clavePedido, crearAlmacenPedido } from './almacenPedido.ts';
import { anadirProducto, PEDIDO_VACIO } from './pedidoEnCurso.ts';

/**
 * Must equal the key that almacenPedido.ts keeps to itself, since the tests plant and look for
 * saved text under it.
 */
const CLAVE = 'tavol_pedido_en_curso';

/** Local storage, and the copy that a killed browser leaves behind. */
function deposito(guardado: Record<string, string> = {}) {
  const valores = new Map(Object.entries(guardado));
  let copia: Copia | undefined;
  return {
    valores,
    getItem: (clave: string) => valores.get(clave) ?? null,
    setItem: (clave: string, valor: string) => void valores.set(clave, valor),
    removeItem: (clave: string) => void valores.delete(clave),
    copia: {
      // Only the latest copy is held; each one replaces the one before.
      guardar: (nueva: Copia) => {
        copia = nueva;
      },
      leer: async () => copia,
    },
  };
}

/**
 * Carries just what the reader demands of a line: a lineaId, a quantity above 0 and a product id.
 * Each broken line above spoils one of them.
 */
const linea = { lineaId: 'a', cantidad: 1, nota: '', producto: { id: 1 } };

test.each([
  ['nothing', undefined, []],
  ['no JSON', '{', []],
  ['no list of extras', JSON.stringify({ items: [linea] }), []],
  [
    'broken lines',
    JSON.stringify({
      extras: [],
      items: [linea, { ...linea, cantidad: 0 }, { ...linea, lineaId: '' }, { ...linea, producto: {} }],
    }),
    [linea],
  ],
])('reads a saved order: %s', (_, texto, items) => {
  const almacen = crearAlmacenPedido(deposito(texto === undefined ? {} : { [CLAVE]: texto }));
  expect(almacen.leer()).toMatchObject({ ...PEDIDO_VACIO, items });
});

test('keeps what is not blank, and tells of changes only', () => {
  const guardado = deposito();
  const almacen = crearAlmacenPedido(guardado);
  const oyente = vi.fn();
  almacen.suscribir(oyente);
  // Returning the same object counts as no change, so nothing is saved or announced.
  almacen.poner((pedido) => pedido);
  expect(oyente).not.toHaveBeenCalled();
  almacen.poner((pedido) => ({ ...pedido, mesaNumero: 'T3', descuentoPersonal: true }));
  // The store takes the personal discount off an order without lines.
  expect(almacen.leer()).toMatchObject({ mesaNumero: 'T3', descuentoPersonal: false });
  expect(crearAlmacenPedido(guardado).leer()).toEqual(almacen.leer());
  // Without its table the order is blank again, so its entry is removed rather than saved. With
  // the T3 change this makes the two calls expected below.
  almacen.poner((pedido) => ({ ...pedido, mesaNumero: '' }));
  expect(guardado.valores.has(CLAVE)).toBe(false);
  expect(oyente).toHaveBeenCalledTimes(2);
});

test('a killed browser loses no line, and its order keeps its request key', async () => {
  const guardado = deposito();
  const antes = crearAlmacenPedido(guardado, guardado.copia);
  // Recovery must end before the first change: a change made meanwhile makes the store ignore the
  // copy.
  await antes.recuperado;
  antes.poner(anadirProducto(producto()));
  // Taken after the first product only, as if the second never reached the disk. Its stamp is
  // therefore older than the copy's.
  const enDisco = new Map(guardado.valores);
  antes.poner(anadirProducto(producto({ id: 2 })));

  const despues = crearAlmacenPedido(deposito(Object.fromEntries(enDisco)), guardado.copia);
  await despues.recuperado;
  // The comparison takes in `envio`, so the recovered order is sent under the same request key.
  expect(despues.leer()).toEqual(antes.leer());

  // Emptying also writes a copy, with a later stamp and no text. It beats the old order still on
  // disk, which would otherwise come back.
  antes.vaciar();
  const otraVez = crearAlmacenPedido(deposito(Object.fromEntries(enDisco)), guardado.copia);
  await otraVez.recuperado;
  expect(otraVez.leer().items).toEqual([]);
});

test('the request key follows the body, and changes once what was sent is settled', () => {
  almacenPedido.poner(anadirProducto(producto()));
  const cuerpo = { items: [{ producto_id: 1, cantidad: 1 }] };
  const primera = clavePedido.para(cuerpo);
  // A clone has the same content but another identity, so the key must depend on content.
  expect(clavePedido.para(structuredClone(cuerpo))).toBe(primera);
  expect(clavePedido.para({ items: [{ producto_id: 1, cantidad: 2 }] })).not.toBe(primera);
  // Going back to the first body gives the first key again, as nothing has been settled yet.
  expect(clavePedido.para(cuerpo)).toBe(primera);
  clavePedido.olvidar();
  expect(clavePedido.para(cuerpo)).not.toBe(primera);
  almacenPedido.vaciar();
  expect(huellaTexto('abc')).toBe('3772q3');
});
