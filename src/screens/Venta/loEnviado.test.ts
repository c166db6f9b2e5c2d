/*
 * Checks how an order that has been sent is told apart from what was chosen or altered afterwards.
 * One order and its snapshot, `enviado`, are shared: each case changes a copy of the order and
 * compares it with the snapshot. Additions have to pass to the next order, while changes to what
 * left have to be reported. The last tests cover rewriting a stored note and the hash that
 * recognises the same order.
 */
import { expect, test } from 'vitest';
import { producto } from '../../../test/elenco/productoSuelto.ts';
import {
  anadirConOpciones,
  anadirExtra,
  anadirProducto,
  cambiarLinea,
  invitarLinea,
  type PedidoEnCurso,
  pedidoEnBlanco,
  pedidoNuevo,
  quitarLinea,
} from '../../utils/pedido/pedidoEnCurso.ts';
import { cambiosTardios, huellaDePedido, loEnviado, loQueQueda, loQueSigue, notaAlDia } from './loEnviado.ts';

const menu = { ids: [7], textos: ['Alioli'], precio: 450, notas: ['sin sal'], extras: [] };
const [cola, agua] = [producto({ id: 2, nombre: 'Cola' }), producto({ id: 3, nombre: 'Agua' })];
/** Line 0 has choices and the note «sin sal»; line 1 is a cola. */
const pedido: PedidoEnCurso = {
  ...anadirProducto(cola)(anadirConOpciones(producto({ nombre: 'Bravas' }), menu)(pedidoNuevo())),
  mesaNumero: 'T3',
  avisador: 7,
  alergias: ['gluten'],
};
const enviado = loEnviado(pedido);
type Cambio = (pedido: PedidoEnCurso) => PedidoEnCurso;
/**
 * The line id is read from `pedido` when the row is built, so the change only finds its line in an
 * order derived from that one.
 */
const enLinea = (lugar: number, cambio: (lineaId: string) => Cambio) =>
  cambio(pedido.items[lugar]?.lineaId ?? '');
const poner =
  (cambio: Partial<PedidoEnCurso>): Cambio =>
  (antes) => ({ ...antes, ...cambio });

// Cola was in the order already: with one unit sent and one more added, 2 − 1 leaves one for the
// next order.
test.each<[string, Cambio[], object]>([
  ['nothing', [], {}],
  [
    'products',
    [anadirProducto(cola), anadirProducto(agua)],
    { items: [{ producto: cola, cantidad: 1 }, { producto: agua }] },
  ],
  ['an extra charge', [anadirExtra('Vela', 100)], { extras: [{ concepto: 'Vela' }] }],
  ['a table and a pager', [poner({ mesaNumero: 'S1', avisador: 8 })], { mesaNumero: 'S1', avisador: 8 }],
  ['another kind of order', [poner({ destino: 'recogida' })], { destino: 'recogida' }],
])('chosen while an order is on its way, it stays for the next: %s', (_, cambios, queda) => {
  const ahora = cambios.reduce((antes, cambio) => cambio(antes), pedido);
  // Matching against a new order as well proves that the table, pager and allergies that were sent
  // do not linger.
  expect(loQueSigue(ahora, enviado)).toMatchObject({ ...pedidoNuevo(), ...queda });
  expect(cambiosTardios(ahora, enviado)).toEqual({ notas: [], otros: [] });
});

// The treat keeps its quantity and is noticed through the line's choices, which include
// `invitacion`. The discount is reported only because no lines remain for a next order that it
// could belong to.
test.each<[string, Cambio, { notas?: object[]; otros?: string[] }]>([
  [
    'a note',
    enLinea(1, (id) => cambiarLinea(id, { nota: 'sin hielo' })),
    { notas: [{ lugar: 1, nota: 'sin hielo' }] },
  ],
  ['a unit less', enLinea(1, quitarLinea), { otros: ['«Cola»'] }],
  ['a treat', enLinea(0, (id) => invitarLinea(id, 'invitacion')), { otros: ['«Bravas»'] }],
  ['the staff discount', poner({ descuentoPersonal: true }), { otros: ['el consumo personal'] }],
  ['the name of its account', poner({ cumpleanosNombre: 'Pía' }), { otros: ['el nombre de la cuenta'] }],
])(
  'changed in what has left, it has to go after it or be told: %s',
  (_, cambio, { notas = [], otros = [] }) => {
    expect(cambiosTardios(cambio(pedido), enviado)).toMatchObject({ notas, otros });
  },
);

test('an allergy declared while an order is on its way may be of either customer: it stays, and is told', () => {
  // Gluten left with the order, so only huevo counts as new.
  const ahora = { ...pedido, alergias: ['gluten', 'huevo'] };
  expect(loQueSigue(ahora, enviado).alergias).toEqual(['huevo']);
  expect(cambiosTardios(ahora, enviado).otros).toEqual(['alergias: Huevo']);
});

test('what was added to an order that had got through unknown stays at its table; nobody else gets the table', () => {
  expect(loQueQueda(anadirProducto(agua)(pedido), enviado)).toMatchObject({
    items: [{ producto: agua }],
    mesaNumero: 'T3',
    alergias: ['gluten'],
  });
  // With a unit less there is nothing over to keep at the table, so the result is the next order,
  // which is blank.
  const conUnaMenos = enLinea(1, quitarLinea)(pedido);
  expect(pedidoEnBlanco(loQueQueda(conUnaMenos, enviado))).toBe(true);
});

test('another note leaves the choices of its line as they are', () => {
  // The old note's part is taken out wherever it stands, and the new parts go at the end, after
  // the choices.
  expect(notaAlDia('Alioli, sin sal, extra huevo +1,00 €', 'sin sal', 'sin sal, poco hecha')).toBe(
    'Alioli, extra huevo +1,00 €, sin sal, poco hecha',
  );
  expect(notaAlDia(null, '', 'sin hielo')).toBe('sin hielo');
  // Clearing the only note gives an empty string, not null.
  expect(notaAlDia('sin hielo', 'sin hielo', '')).toBe('');
});

test('an order says the same when the menu gives its options other ids, and another thing with another note', () => {
  // Both orders derive from `pedido` and share its line ids, which the hash takes in too; only the
  // change under test can make it differ.
  const con = (cambio: object) => huellaDePedido(enLinea(0, (id) => cambiarLinea(id, cambio))(pedido));
  expect(con({ menu: { ...menu, ids: [9] } })).toBe(huellaDePedido(pedido));
  expect(con({ nota: 'con sal' })).not.toBe(huellaDePedido(pedido));
});
