/*
 * These tests feed events with sample data to avisosDeEvento and compare the notices that come
 * back, down to the Spanish wording. One table covers events that give exactly one notice; the
 * tests after it cover events whose notices depend on the data, on the device or on the third
 * argument. Amounts go in as cents and come out as euros. The function keeps no state between
 * calls, so the cases can run in any order.
 */
import { expect, test } from 'vitest';
import { SIN_IMPRESORA_DE_CAJON } from '../../../comun/tipos/caja.ts';
import { avisosDeEvento } from './avisosDeEventos.ts';

/**
 * The two numbers differ so that a text shows which one was used: 12 when numero_dia is there, 90
 * when only pedido_id is.
 */
const pedido = { pedido_id: 90, numero_dia: 12 };
const cobro = { ...pedido, importe: 1250, repartidor: { nombre: 'Rubén' } };

// Each row holds the event, its data, then the expected type, text and milliseconds; 0 means that
// the notice stays until it is closed.
test.each([
  ['pago:recibido', { ...pedido, importe: 2460 }, 'ok', 'Pedido 12 pagado con QR · 24,60 €', 15_000],
  [
    'pago:discrepante',
    { pedido_id: 90, motivo: 'no cuadra' },
    'error',
    'Pago con QR del pedido 90: no cuadra',
    0,
  ],
  [
    'reparto:cobro_efectivo',
    { ...cobro, recibido: 2000, cambio: 750 },
    'ok',
    'Rubén ha cobrado 12,50 € del pedido #12 (dio 20,00 €, devuelto 7,50 €)',
    30_000,
  ],
  [
    'reparto:cobro_efectivo',
    { ...cobro, repartidor: null, recibido: 1250 },
    'ok',
    'El repartidor ha cobrado 12,50 € del pedido #12 (dio 12,50 €)',
    30_000,
  ],
  ['reparto:cobro_datafono', cobro, 'ok', 'Rubén ha cobrado 12,50 € con datáfono del pedido #12', 30_000],
  [
    'reparto:cobro_datafono_error',
    { ...pedido, importe: 1250, repartidor: 'Rubén', motivo: 'ya estaba pagado' },
    'error',
    'Cobro con datáfono del pedido #12 (Rubén), 12,50 €: ya estaba pagado',
    0,
  ],
  [
    'reparto:cobro_efectivo_error',
    { ...pedido, motivo: 'no existe' },
    'error',
    'Cobro en efectivo del pedido #12: no existe',
    0,
  ],
  [
    'factura:oficina',
    { numero: 'F-7', numero_dia: 3 },
    'ok',
    'Factura emitida desde la oficina: F-7 (pedido 3)',
    20_000,
  ],
])('%s tells it', (evento, datos, tipo, texto, ms) => {
  // The currency format puts a no-break space before the euro sign, while the table is written
  // with ordinary spaces.
  const avisos = avisosDeEvento(evento, datos).map((a) => ({ ...a, texto: a.texto.replace(/\u00a0/g, ' ') }));
  expect(avisos).toEqual([{ tipo, texto, ms }]);
});

test('sold out and back again give a notice each; a failed delivery ticket shows on the principal only', () => {
  const cambio = { nuevos: [{ nombre: 'Pulpo' }, { nombre: 'Gambas' }], quitados: [{ nombre: 'Arroz' }] };
  expect(avisosDeEvento('gestion:agotados', cambio).map((a) => a.texto)).toEqual([
    'Agotado desde Gestión: Pulpo, Gambas',
    'Disponible de nuevo: Arroz',
  ]);
  // Without numero_dia or the third argument this gives one notice; with true as third argument
  // the same data gives none.
  const fallo = { pedido_id: 90, error: 'falta papel' };
  expect(avisosDeEvento('reparto:ticket_error', fallo)).toHaveLength(1);
  expect(avisosDeEvento('reparto:ticket_error', fallo, true)).toEqual([]);
});

test('a drawer that stays shut at a payment is told of where it was made, if there is a printer to open it', () => {
  // This opening meets every condition for a notice; each change in the loop below breaks just one
  // of them, which must be enough to silence it.
  const apertura = { abierto: 0, origen: 'cobro', error: 'Sin papel', equipo: 't2' };
  const avisos = (cambios: object) =>
    avisosDeEvento('caja:movimiento', { accion: 'cajon', apertura: { ...apertura, ...cambios } });
  const texto = 'El cajón no se ha abierto: ábrelo con la llave. Sin papel';
  expect(avisos({})).toEqual([{ tipo: 'error', texto, ms: 30_000, equipo: 't2' }]);
  for (const otra of [{ abierto: 1 }, { origen: 'manual' }, { error: SIN_IMPRESORA_DE_CAJON }]) {
    expect(avisos(otra)).toEqual([]);
  }
});

test('a kitchen that was not told of a change is told of where it was made', () => {
  const sinImprimir = (destino: string) =>
    avisosDeEvento('impresion:anadido_error', {
      ...pedido,
      equipo: 't2',
      errores: [{ destino, impresora: 'P2', error: 'Está apagada.' }],
    });
  // The error goes in as "Está apagada." and is expected without its full stop, because the
  // sentence puts its own after the bracket.
  const texto = (sitio: string) => `Pedido 12: falta por imprimir en ${sitio} (Está apagada).`;
  expect(sinImprimir('Plancha')).toEqual([
    {
      tipo: 'error',
      texto: `${texto('Plancha')} Saldrá solo cuando la impresora funcione.`,
      ms: 30_000,
      equipo: 't2',
    },
  ]);
  // The bar gets the same text without the promise that it will print later.
  expect(sinImprimir('Barra')).toMatchObject([{ texto: texto('Barra') }]);
});
