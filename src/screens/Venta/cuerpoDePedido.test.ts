/*
 * Checks the request body built from an order in progress, for a table, a takeaway and a birthday
 * account. The rows vary one base order, and the lines and charges expected of it are shared,
 * since the kind of order must not alter them.
 */
import { expect, test } from 'vitest';
import { producto } from '../../../test/elenco/productoSuelto.ts';
import { anadirConOpciones, type PedidoEnCurso, pedidoNuevo } from '../../utils/pedido/pedidoEnCurso.ts';
import { cuerpoDePedido } from './cuerpoDePedido.ts';

const menu = {
  ids: [7, 7],
  textos: ['Alioli x2'],
  precio: 450,
  notas: ['sin sal'],
  extras: [{ texto: 'Huevo', veces: 2, suplemento: 100 }],
};
/**
 * The space after T3 is there to be trimmed, as are those around Marina below.
 */
const pedido: PedidoEnCurso = {
  ...anadirConOpciones(producto(), menu)(pedidoNuevo()),
  mesaNumero: 'T3 ',
  extras: [{ id: 'x', concepto: 'Tarta', importe: 500 }],
};
/**
 * An option's `veces` goes out as `cantidad`; its surcharge and the menu's texts and price are not
 * sent.
 */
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
  // Strict equality also fails on a key that is present but undefined, so fields that do not apply
  // must be left out altogether.
  expect(enviado).toStrictEqual(cuerpo);
});
