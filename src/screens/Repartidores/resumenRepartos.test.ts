/*
 * Runs the filters, totals, driver summary and CSV export over the same five deliveries, one of
 * them cancelled and one without a driver. Amounts are in cents. The expected ids are places in
 * the REPARTOS table, counted from 1.
 */
import { expect, test } from 'vitest';
import type { FilaDeReparto } from '../../../comun/tipos/pedido.ts';
import { FILTROS_REPARTOS_VACIOS, type Filtros, filtrarRepartos } from './filtrosRepartos.ts';
import { duracion, repartosACsv, resumenPorRepartidor, totalesRepartos } from './resumenRepartos.ts';

/**
 * A date-time without an offset is read as local, and toISOString turns it to UTC. The code under
 * test turns it back, so 23:30 comes out as 23:30 in whatever zone the tests run.
 */
const alas = (hora: string) => new Date(`2026-03-05T${hora}`).toISOString().slice(0, 19).replace('T', ' ');

const REPARTOS = (
  [
    ['Ada', 'entregado', 'datafono', 2000, 200, '23:30', '23:55:30'],
    ['Ada', 'entregado', 'efectivo', 1250, 50, '12:00', '13:15'],
    ['Bea', 'en_reparto', 'pendiente', 4000, 100, '01:15', null],
    [null, 'listo', 'tarjeta', 300, 0, '14:00', null],
    ['Ciro', 'cancelado', 'pendiente', 9999, 999, '15:00', null],
  ] as const
).map(
  ([repartidor_nombre, estado, forma_cobro, total, propina, salida, vuelta], n) =>
    ({
      ...{
        id: n + 1,
        numero_dia: null,
        origen: 'tpv',
        direccion: 'Mayor; 5',
        repartidor_nombre,
        estado,
        forma_cobro,
      },
      ...{
        total,
        propina,
        created_at: alas(salida),
        hora_salida: alas(salida),
        hora_vuelta: vuelta && alas(vuelta),
      },
    }) as FilaDeReparto,
);

// Typed bounds are inclusive: '12,5' is 1250 cents and still keeps order 2, while 'abc' sets no
// limit. A range from 22:00 to 02:00 runs over midnight, and an order without a return time fails
// even fueraMin '0'.
test.each<[Partial<Filtros>, number[]]>([
  [{ repartidor: '' }, [4]],
  [{ estado: 'en_cocina' }, [4]],
  [{ pago: 'pendiente', propina: 'con' }, [3, 5]],
  [{ propina: 'sin' }, [4]],
  [{ importeMin: 'abc', importeMax: '12,5' }, [2, 4]],
  [{ fueraMin: '0' }, [1, 2]],
  [{ fueraMin: '27' }, [2]],
  [{ horaDesde: '22:00', horaHasta: '02:00' }, [1, 3]],
  [{ horaHasta: '12:00' }, [2, 3]],
])('the filters %o keep the deliveries %o', (filtros, ids) => {
  expect(filtrarRepartos(REPARTOS, { ...FILTROS_REPARTOS_VACIOS, ...filtros }).map(({ id }) => id)).toEqual(
    ids,
  );
});

test('cancelled orders and tips stay out of the amounts', () => {
  expect(totalesRepartos(REPARTOS)).toMatchObject({
    ...{ pedidos: 4, cancelados: 1, total: 7550, propinas: { efectivo: 50, tarjeta: 300, total: 350 } },
    porPago: { datafono: { importe: 2000 }, pendiente: { importe: 4000, cuenta: 1 } },
  });
  // Ada's 25.5 minutes round to 26; with her 75 the mean is 50.5, shown as 51. Ciro has just a
  // cancelled order, so he gets no row.
  expect(
    resumenPorRepartidor(REPARTOS).map((fila) => [
      fila.nombre,
      fila.total,
      duracion(fila.medio),
      duracion(fila.maximo),
    ]),
  ).toEqual([
    ['Bea', 4000, '—', '—'],
    ['Ada', 3250, '51 min', '1 h 15 min'],
    ['', 300, '—', '—'],
  ]);
});

test('the export has a line for each delivery and no line end after the last', () => {
  // slice(1) drops the headings; a line end after the last row would leave an extra empty entry.
  expect(repartosACsv(REPARTOS.slice(0, 1)).split('\r\n').slice(1)).toEqual([
    '1;5/3/2026;23:30;Entregado;Local;Ada;;;"Mayor; 5";20,00;2,00;Datáfono;;23:30;23:55;26',
  ]);
});
