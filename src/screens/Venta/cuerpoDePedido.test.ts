import { expect, test } from 'vitest';
import { producto } from '../../../test/elenco/productoSuelto.ts';
import {
  anadirConOpciones,
  anadirProducto,
  type PedidoEnCurso,
  pedidoNuevo,
} from '../../utils/pedido/pedidoEnCurso.ts';
import { cuerpoDePedido, huellaDePedido, sobrante } from './cuerpoDePedido.ts';

const menu = {
  ids: [7, 7],
  textos: ['Alioli x2'],
  precio: 450,
  notas: ['sin sal'],
  extras: [{ texto: 'Huevo', veces: 2, suplemento: 100 }],
};
const pedido: PedidoEnCurso = {
  ...anadirConOpciones(producto(), menu)(pedidoNuevo()),
  mesaNumero: 'T3 ',
  extras: [{ id: 'x', concepto: 'Tarta', importe: 500 }],
};
const items = [
  {
    producto_id: 1,
    cantidad: 1,
    notas: 'sin sal',
    selecciones: [7, 7],
    extras: [{ texto: 'Huevo', cantidad: 2 }],
  },
];
const extras = [{ concepto: 'Tarta', importe: 500 }];

test.each<[string, Partial<PedidoEnCurso>, object]>([
  ['at a table', {}, { tipo: 'mesa', mesa_numero: 'T3', avisador: 4, camarero_id: 2, items, extras }],
  [
    'to take away, with allergies and the staff discount',
    { destino: 'recogida', alergias: ['gluten'], descuentoPersonal: true },
    {
      tipo: 'recogida',
      avisador: 4,
      camarero_id: 2,
      items,
      extras,
      alergias: ['gluten'],
      descuento_personal: true,
    },
  ],
  [
    'a birthday account',
    { destino: 'cumpleanos', cumpleanosNombre: ' Marina ' },
    {
      tipo: 'mesa',
      mesa_numero: 'T3',
      avisador: 4,
      camarero_id: 2,
      items,
      extras,
      evento: 'cumpleanos',
      evento_nombre: 'Marina',
    },
  ],
])('what is sent: %s', (_, cambio, cuerpo) => {
  const enviado = cuerpoDePedido(
    { ...pedido, ...cambio },
    { avisador: 4, camareroId: 2, cobrarAntes: false },
  );
  expect(enviado).toStrictEqual(cuerpo);
});

test('what is touched while an order is on its way stays for the next one', () => {
  const agua = producto({ id: 2 });
  const enviado = anadirProducto(agua)(pedido);
  expect(sobrante(enviado, enviado)).toEqual({ items: [], extras: [] });
  const seguido = anadirProducto(producto({ id: 3 }))(anadirProducto(agua)(enviado));
  expect(sobrante(seguido, enviado).items).toMatchObject([
    { producto: { id: 2 }, cantidad: 1 },
    { producto: { id: 3 }, cantidad: 1 },
  ]);
});

test('an order says the same when the menu gives its options other ids, and another thing with another note', () => {
  const [linea] = pedido.items;
  const con = (cambio: object) =>
    huellaDePedido({ ...pedido, items: [{ ...linea, ...cambio }] as typeof pedido.items });
  expect(con({ menu: { ...menu, ids: [9, 9] } })).toBe(huellaDePedido(pedido));
  expect(con({ nota: 'con sal' })).not.toBe(huellaDePedido(pedido));
});
