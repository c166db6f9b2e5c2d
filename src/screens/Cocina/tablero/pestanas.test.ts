/*
 * Checks the rules of the tabs on the default set: the column where an order stands, whether it
 * counts today, and the order of the tabs.
 */
import { expect, test } from 'vitest';
import { pedidoDePrueba } from '../pedidoDePrueba.ts';
import {
  COCINAS_POR_DEFECTO,
  columnaDeEstado,
  cuentaEnPestana,
  ordenarPestanas,
  pestanasDe,
} from './pestanas.ts';

const PESTANAS = pestanasDe(COCINAS_POR_DEFECTO);

// `undefined` means that the tab has no such column: the order is given `en_reparto`, which Local
// does not show.
test.for([
  ['en_preparacion', 'cocina1', 'Pendiente'],
  ['listo', 'recogida', 'Preparado'],
  ['listo', 'web', 'Pendiente'],
  ['en_reparto', 'cocina2', 'Listo'],
  ['en_reparto', 'domicilio', 'En reparto'],
  ['en_reparto', 'mesas', undefined],
] as const)('an order that is %s stands on the tab %s in %s', ([estado, id, titulo]) => {
  const suya = PESTANAS.find((pestana) => pestana.id === id);
  expect(suya?.columnas.find((columna) => columna.estado === columnaDeEstado(estado, suya))?.titulo).toBe(
    titulo,
  );
});

test('a finished and paid order counts on its local day only; an unpaid one always', () => {
  // Server time is an hour behind local time here: 23:00 on the 29th is already the 30th.
  const cuenta = (created_at: string, estado_pago: 'pagado' | 'pendiente') =>
    cuentaEnPestana(pedidoDePrueba({ estado: 'entregado', created_at, estado_pago }), '2026-10-30');
  expect([
    cuenta('2026-10-29 23:00:00', 'pagado'),
    cuenta('2026-10-29 22:59:59', 'pagado'),
    cuenta('2026-10-01 12:00:00', 'pendiente'),
  ]).toEqual([true, false, true]);
});

test('a saved order skips unknown tabs and repeats; the others follow as they were', () => {
  // `cocina2` keeps its first place, 0, and `web` has 2; unnamed tabs all get 4, and the stable
  // sort leaves them as they were.
  const ids = ordenarPestanas(PESTANAS, ['cocina2', 'cocina9', 'web', 'cocina2']).map(({ id }) => id);
  expect(ids.join(' ')).toBe('cocina2 web mesas domicilio recogida repartidores repartos kiosko cocina1');
});
