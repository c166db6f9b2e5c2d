/*
 * Checks that orders lacking some newer fields still get their retry buttons, card signs and
 * refund sums.
 */
import { expect, test } from 'vitest';
import { porDevolver } from '../../../comun/devolucion.ts';
import type { PedidoListado } from '../../../comun/tipos/pedido.ts';
import { pedidoDePrueba } from './pedidoDePrueba.ts';
import { reintentosDe } from './reintentosDePedido.ts';
import { senasDe } from './tarjeta/senasPedido.ts';

/** Without `notas_sin_imprimir`, `devuelto` and `de_esta_jornada`. */
const DE_ANTES: Partial<PedidoListado> = {
  estado: 'entregado',
  total: 900,
  pendiente: 900,
  items: [],
  items_anulados: [],
  comanda_sin_imprimir: true,
};

// The absent fields arrive as `undefined`, and none of the three functions may throw on them or
// show something extra.
test('a terminal that was updated before its principal shows the orders that it gets from there', () => {
  const pedido = pedidoDePrueba(DE_ANTES);
  expect(reintentosDe(pedido).map(({ rotulo }) => rotulo)).toEqual([
    'La comanda no se ha impreso — imprimir',
  ]);
  expect(senasDe(pedido).map(({ texto }) => texto)).toEqual(['En el local', 'Manual en el local']);
  // Lowering a total of 900 to 500 leaves 400 to return, even without `devuelto`.
  expect(porDevolver(pedido, 500)).toBe(400);
});
