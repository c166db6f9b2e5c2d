/*
 * Pins down the edge mark and the badges of a card, each as a table of small changes to one sample
 * order. The mark is checked at a fixed clock, the badges as one joined line of text, so their
 * order and the absence of extra ones are tested too.
 */
import { expect, test } from 'vitest';
import type { PedidoListado } from '../../../../comun/tipos/pedido.ts';
import { pedidoDePrueba } from '../pedidoDePrueba.ts';
import { marcaDe, senasDe } from './senasPedido.ts';

// The pairs at 34 and 35 minutes hold the limit from both sides, and show that being late beats
// being paid. The "listo" row is 20 minutes past its last change at minute 50, so it is not late.
test.for<[number, Partial<PedidoListado>, string]>([
  [34, {}, 'nuevo'],
  [35, {}, 'urgente'],
  [34, { estado_pago: 'pagado' }, 'cerrado'],
  [35, { estado_pago: 'pagado' }, 'urgente'],
  [50, { estado: 'listo', estado_actualizado_en: '2026-10-29 11:30:00' }, ''],
  [50, { estado: 'entregado' }, 'cerrado'],
  [50, { cocina_retenida: 1 }, 'nuevo'],
  [50, { evento: 'cumpleanos' }, 'nuevo'],
])('after %i minutes an order with %j is marked "%s"', ([minuto, datos, marca]) => {
  // Months count from 0 in `Date.UTC`.
  expect(marcaDe(pedidoDePrueba(datos), Date.UTC(2026, 9, 29, 11, minuto))).toBe(marca);
});

const RECHAZADA = {
  id: 1,
  pedido_id: 1,
  estado: 'enviado',
  referencia_externa: 'A1',
  rechazada: true,
} as const;

test.for<[Partial<PedidoListado>, string]>([
  [{ mesa_numero: 'T3', avisador: 5 }, 'Mesa T3 · Avisador 5 | Manual en el local'],
  [{ tipo: 'delivery', estado: 'en_reparto' }, 'Pedido por teléfono | En reparto'],
  [{ tipo: 'delivery', origen: 'web', estado_pago: 'pagado', metodo_pago: 'tarjeta' }, 'Web'],
  [{ factura: RECHAZADA }, 'En el local | Manual en el local | Factura rechazada por la AEAT'],
  [{ origen: 'camarero', cocina_retenida: 1 }, 'En el local | Camarero | Comanda sin cerrar'],
  [{ tipo: 'recogida', origen: 'kiosko', pago_previsto: 'efectivo' }, 'Recogida | Kiosko | Pago en efectivo'],
  [
    { origen: 'kiosko', pago_previsto: 'efectivo', cobrado: 1000, pendiente: 1500 },
    'En el local | Kiosko | Cobrado 10,00 € · Faltan 15,00 €',
  ],
  [
    { estado: 'entregado', pendiente: 950, de_esta_jornada: true },
    'En el local | Manual en el local | Sin cobrar 9,50 €',
  ],
  [{ estado: 'entregado', pendiente: 950, de_esta_jornada: false }, 'En el local | Manual en el local'],
])('the badges of %j', ([datos, leido]) => {
  // An icon-only badge has an empty text, so its title stands in.
  const textos = senasDe(pedidoDePrueba(datos)).map(({ texto, title }) => texto || title);
  // `\s` also matches the non-breaking space that currency formats put before "€".
  expect(textos.join(' | ').replace(/\s/g, ' ')).toBe(leido);
});
