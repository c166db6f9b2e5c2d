/*
 * Checks which allergies are left on an order once a change has moved it to another table, another
 * kind of order or the next customer. Each row pairs a function from order to order with the list
 * expected after it, and one test body runs them all over the same starting order.
 */
import { expect, test } from 'vitest';
import { type PedidoEnCurso, pedidoNuevo } from '../../utils/pedido/pedidoEnCurso.ts';
import { alergiasDePedido, declararAlergias, quitarAlergiasDeMesa } from './alergiasDePedido.ts';
import { loEnviado, loQueSigue } from './loEnviado.ts';

/** T3's guests had declared fish; egg was declared for this order. */
const pedido: PedidoEnCurso = {
  ...pedidoNuevo(),
  mesaNumero: 'T3',
  alergias: ['huevo'],
  deMesa: { mesa: 'T3', alergias: ['pescado'] },
};

test.each<[string, (antes: PedidoEnCurso) => PedidoEnCurso, string[]]>([
  ['its table', (antes) => antes, ['pescado', 'huevo']],
  ['another table', (antes) => ({ ...antes, mesaNumero: 'T4' }), ['huevo']],
  ['no table', (antes) => ({ ...antes, mesaNumero: '' }), ['huevo']],
  ['a customer who takes it away', (antes) => ({ ...antes, destino: 'recogida' }), ['huevo']],
  ['an account', (antes) => ({ ...antes, destino: 'cuenta:7' }), ['huevo']],
  ['its table, without those of before', quitarAlergiasDeMesa, ['huevo']],
  ['its table, corrected by hand', declararAlergias(['huevo', 'kiwi']), ['huevo', 'kiwi']],
  ['the next customer', (antes) => loQueSigue(antes, loEnviado(antes)), []],
  [
    'the next customer, whose table was opened while it was on its way',
    (antes) =>
      loQueSigue(
        { ...antes, mesaNumero: 'T4', deMesa: { mesa: 'T4', alergias: ['soja'] } },
        loEnviado(antes),
      ),
    ['soja'],
  ],
])(
  'the allergies that a table brings are for that table alone: the order goes to %s',
  (_, cambio, quedan) => {
    // The order of the list counts too: what the table brings comes before what was declared for
    // the order, hence pescado before huevo in the first row.
    expect(alergiasDePedido(cambio(pedido))).toEqual(quedan);
  },
);
