/*
 * Checks the text that the sheet builders give for a delivery route, a driver's settlement, a till
 * summary and a single cash movement, plus how a line with an amount is cut. Each builder gets
 * plain data with amounts in cents and times in UTC, and textos joins its lines so that whole
 * blocks can be compared, spacing and line breaks included. Only the route sheet also goes through
 * aBuffer and leerPapel, which shows the styles and cuts that reach the paper.
 */
import { expect, test } from 'vitest';
import type { MovimientoDetallado } from '../../../comun/tipos/caja.ts';
import type { Cliente } from '../../../comun/tipos/cliente.ts';
import type { LineaTicket } from '../../../comun/tipos/impresion.ts';
import { leerPapel } from '../../../test/elenco/papel.ts';
import { aBuffer, lr } from './lineasTicket.ts';
import {
  lineasHojaRuta,
  lineasLiquidacion,
  lineasMovimientoCaja,
  lineasResumenCaja,
} from './ticketsReparto.ts';

const textos = (lineas: LineaTicket[]): string => lineas.map(({ texto }) => texto).join('\n');
const cliente = { nombre: 'Cliente 1', telefono: '600000000' } as Cliente;

test('a route sheet tells the driver what to collect and which change to carry', () => {
  // The three orders cover a full debt, a paid order and a part payment. The second has no
  // numero_dia and prints its id, 13, and its paga_con of 5000 must leave no trace because nothing
  // is owed. The third owes 1850 and pays with 2000, so the change is 150, counted from the debt
  // and not from the total of 2350.
  const hoja = lineasHojaRuta({
    local: 'Bar Ejemplo',
    repartidor: 'Repartidor 1',
    salida: '2026-04-05 18:30:00',
    pedidos: [
      {
        id: 90,
        numero_dia: 12,
        total: 2350,
        pendiente: 2350,
        direccion: 'Calle Mayor 5, 2B',
        cliente,
        estado_pago: 'pendiente',
        paga_con: 3000,
        origen: 'retell',
        notas: 'Timbre roto, llamar al móvil · Tiempo estimado según el agente: 20 min',
      },
      {
        id: 13,
        numero_dia: null,
        total: 1000,
        pendiente: 0,
        direccion: null,
        estado_pago: 'pagado',
        paga_con: 5000,
        origen: 'web',
        notas: 'Web AB1 · Sin prisa · Indicaciones: Portal azul',
      },
      {
        id: 92,
        numero_dia: 14,
        total: 2350,
        pendiente: 1850,
        direccion: 'Plaza Sol 1',
        estado_pago: 'pendiente',
        paga_con: 2000,
        origen: 'retell',
        notas: 'Tiempo estimado: 30 min',
      },
    ],
  });
  // The leading line break matches the one that opens the template literal. 18:30 in UTC comes out
  // as 20:30, and the last amount is 2350 + 0 + 1850 = 4200. Orders without a customer get no
  // contact line, and the estimated times in the notes are dropped.
  expect(`\n${textos(hoja)}`).toBe(`
================================
Bar Ejemplo
HOJA DE RUTA
================================
Repartidor: Repartidor 1
Salida: 5/4/26, 20:30
Pedidos: 3
--------------------------------
1. Pedido 12           23,50 EUR
   Calle Mayor 5, 2B
   Cliente 1 - 600000000
   Timbre roto, llamar al móvil
   Pendiente de cobro
   Paga con 30,00 EUR (cambio 6,50 EUR)
--------------------------------
2. Pedido 13           10,00 EUR
   (sin dirección)
   Sin prisa · Indicaciones:
   Portal azul
   Ya pagado
--------------------------------
3. Pedido 14           23,50 EUR
   Plaza Sol 1
   Pendiente de cobro: 18,50 EUR
   Paga con 20,00 EUR (cambio 1,50 EUR)
--------------------------------
PENDIENTE DE COBRO     42,00 EUR
================================`);
  const papel = leerPapel(aBuffer(hoja));
  expect(papel.cortes).toBe(1);
  expect(papel.renglones[1]).toMatchObject({ texto: 'Bar Ejemplo', centrado: true, negrita: true });
  // Two bold lines in the heading, three order lines, the state of the two unpaid orders and the
  // final total make eight.
  expect(papel.renglones.filter(({ negrita }) => negrita)).toHaveLength(8);
});

test('a settlement shows float and tips only when there are any', () => {
  const pedido = { id: 1, numero_dia: 7, total: 2350, direccion: 'Plaza Sol 1', efectivo: true };
  // efectivoTotal is what the two cash orders hand over, 2350 + 850 = 3200; the card order adds
  // nothing. The builder prints this figure as given, so the fixture has to keep it in step.
  const turno = {
    local: '',
    repartidor: 'Eva',
    desde: null,
    hasta: '2026-04-05 18:30:00',
    pedidos: [
      { ...pedido, metodo_pago: null, efectivo_recibido: 2500, efectivo_cambio: 150 },
      {
        ...pedido,
        efectivo: false,
        metodo_pago: 'tarjeta' as const,
        efectivo_recibido: null,
        efectivo_cambio: null,
      },
      { ...pedido, a_entregar: 850, metodo_pago: null, efectivo_recibido: null, efectivo_cambio: null },
    ],
    efectivoTotal: 3200,
  };
  const sencilla = textos(lineasLiquidacion(turno));
  expect(sencilla).toContain('\nTavol\nLIQUIDACION DE TURNO\n');
  expect(sencilla).toContain(
    '\n  Efectivo\n  Dio 25,00 EUR - cambio 1,50 EUR\nPedido 7               23,50 EUR\n  Plaza Sol 1\n  Tarjeta\n',
  );
  expect(sencilla).toContain('\n  Efectivo: 8,50 EUR\n');
  expect(sencilla).not.toMatch(/Fondo|Propinas/);
  // No cash tips, so only the card line may appear below the 300 of tips. The float raises the
  // amount to hand over to 3200 + 2000 = 5200, and the tips stay out of it.
  const propinas = { efectivo: 0, tarjeta: 300, total: 300 };
  expect(textos(lineasLiquidacion({ ...turno, fondo: 2000, propinas }))).toContain(`
EFECTIVO A ENTREGAR    32,00 EUR
Fondo inicial          20,00 EUR
TOTAL A ENTREGAR (con fondo) 52,00 EUR
Propinas                3,00 EUR
  con tarjeta (a pagarle) 3,00 EUR
================================`);
});

test('the summary names its filters and each driver', () => {
  // Equal dates must print as one day, and the null origen must leave no line.
  const filtros = { desde: '2026-04-05', hasta: '2026-04-05', metodo: 'efectivo', origen: null };
  const resumen = {
    efectivoLocal: 1000,
    efectivoReparto: 500,
    efectivoPorRepartidor: [{ repartidor_id: 1, nombre: 'Eva', total: 500, pedidos: 2 }],
    tarjetaLocal: 0,
    tarjetaReparto: 0,
    total: 1500,
    pedidos: 5,
  };
  expect(
    textos(
      lineasResumenCaja('Bar', { filtros: { ...filtros, repartidorId: null, caja: 'principal' }, resumen }),
    ),
  ).toContain(`
Periodo: 2026-04-05
Metodo: Efectivo
--------------------------------
Efectivo en local      10,00 EUR
Efectivo repartidores   5,00 EUR
  Eva (2)               5,00 EUR
Tarjeta local           0,00 EUR
Tarjeta reparto         0,00 EUR
--------------------------------
TOTAL                  15,00 EUR
Pedidos: 5
================================`);
});

test('a cash movement says who, why and whether a close-out counted it', () => {
  // The close-out ends at 22:00 UTC, which has to print as midnight of the following day, 6/4/26.
  const movimiento = {
    id: 8,
    tipo: 'salida',
    concepto: 'Pan',
    importe: 1250,
    nota: null,
    repartidor_id: null,
    repartidor_nombre: null,
    proveedor_nombre: 'Horno San Juan',
    proveedor: { nombre: 'Horno San Juan', nif: 'B11111111', telefono: null },
    usuario_nombre: 'Ana',
    origen: 'cajon',
    cierre: { id: 3, hasta: '2026-04-05 22:00:00' },
    created_at: '2026-04-05 18:30:00',
  } as MovimientoDetallado;
  // A fixed impreso keeps the last line of the ticket from depending on the clock.
  const ticket = {
    local: { nombre: 'Bar', nif: 'B00000000', direccion: 'Calle Mayor 1' },
    movimiento,
    cajaNombre: 'PC principal',
    equipoNombre: 'Barra',
    impreso: '2026-04-05 18:31:00',
  };
  expect(`\n${textos(lineasMovimientoCaja(ticket))}`).toBe(`
================================
Bar
NIF/CIF: B00000000
Calle Mayor 1
SALIDA DE CAJA
================================
Movimiento nº: 8
Fecha: 5/4/26, 20:30
Caja: PC principal
Equipo: Barra
--------------------------------
Concepto: Pan
Proveedor: Horno San Juan
NIF/CIF proveedor: B11111111
Saca el dinero: Ana
Anotado al abrir el cajón
Estado: cierre de caja nº 3
(6/4/26, 0:00)
--------------------------------
IMPORTE                12,50 EUR
================================

Firma de quien entrega:


________________________

Firma de quien recibe:


________________________

Impreso: 5/4/26, 20:31`);
  // An entry with a driver turns into a handover, and the user is then the one who notes it down.
  // The same label has to hold below for money that goes out to a driver.
  const entrega = { ...movimiento, tipo: 'entrada' as const, repartidor_id: 1, repartidor_nombre: 'Eva' };
  expect(textos(lineasMovimientoCaja({ ...ticket, movimiento: entrega }))).toMatch(
    /ENTREGA DE REPARTIDOR[\s\S]*Repartidor: Eva\nLo anota: Ana/,
  );
  const salida = { ...entrega, tipo: 'salida' as const };
  expect(textos(lineasMovimientoCaja({ ...ticket, movimiento: salida }))).toMatch(/Eva\nLo anota: Ana/);
});

test('two texts that do not fit on a line keep the amount whole', () => {
  // The 37 characters on the left are cut to 28, losing even the closing count, while the amount
  // stays complete.
  expect(lr(`  ${'Repartidor de nombre muy largo'} (12)`, '1234,50 EUR')).toBe(
    '  Repartidor de nombre muy l 1234,50 EUR',
  );
});
