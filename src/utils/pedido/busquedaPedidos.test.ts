/*
 * Runs one query after another over four orders and compares the ids found, in list order. The
 * orders differ in which fields they have, so the cases also show that a missing field neither
 * matches nor fails. The date case needs a local zone ahead of UTC: 23:16 on the 29th is found as
 * the 30th.
 */
import { expect, test } from 'vitest';
import { filtrarPedidos, type PedidoBuscable } from './busquedaPedidos.ts';

const linea = (producto_nombre: string, notas: string | null = null) => ({ producto_nombre, notas });

/**
 * Order 1 has numero_dia 10, which hides its id from the search, so '1' finds nothing; the last
 * order has no numero_dia and is found by its id, 42.
 */
const PEDIDOS: PedidoBuscable[] = [
  {
    id: 1,
    numero_dia: 10,
    tipo: 'mesa',
    avisador: 3,
    mesa_numero: 'T5',
    evento: 'cumpleanos',
    evento_nombre: 'Inés',
    items: [linea('Completo de lomo', 'Sin carne, Sin cebolla'), linea('Pizza carbonara', 'Sin champiñones')],
    cobros: [{ comensal: 'Rocío', metodo: 'efectivo' }],
  },
  {
    id: 2,
    numero_dia: 3,
    tipo: 'mesa',
    avisador: 7,
    mesa_numero: '12',
    estado_pago: 'pagado',
    metodo_pago: 'tarjeta',
    total: 2040,
    items: [linea('Pizza 4 quesos')],
  },
  {
    id: 3,
    numero_dia: 50,
    tipo: 'delivery',
    origen: 'retell',
    cliente: { nombre: 'Ángel Núñez', telefono: '+34600123987' },
    direccion: 'Salto de la Reja 16, 3B',
    created_at: '2026-10-29 23:16:00',
    items: [linea('Pedido telefónico (automático)', 'Margarita (sin orégano)')],
  },
  { id: 42, tipo: 'recogida', estado: 'entregado', origen: 'web', web: { codigo: 'T2UT' } },
];

// A bare number must equal a whole one: '5' misses table T5, while '3' finds pager 3, day number 3
// and the 3 of "3B". '98' is inside the phone but too short to be looked for there.
test.for<[string, number[]]>([
  ['   ', [1, 2, 3, 42]],
  ['PIZZA   lomo', [1]],
  ['champinones', [1]],
  ['sin pimiento', []],
  ['angel reja', [3]],
  ['oregano', [3]],
  ['automatico', []],
  ['#0010', [1]],
  ['42', [42]],
  ['mesa 12', [2]],
  ['mesa t5', [1]],
  ['5', []],
  ['16', [3]],
  ['1', []],
  ['4', [2]],
  ['3', [1, 2, 3]],
  ['123987', [3]],
  ['+34600123987', [3]],
  ['98', []],
  ['avisador', [1, 2]],
  ['avisador3', [1]],
  ['Avisador nº 03', [1]],
  ['AV.3', [1]],
  ['aviso #7 quesos', [2]],
  ['avisador 3 quesos', []],
  ['pagado', [2]],
  ['efectivo rocio', [1]],
  ['20,40', [2]],
  ['20,41', []],
  ['30/10/2026', [3]],
  ['telefono domicilio', [3]],
  ['online t2ut finalizado', [42]],
  ['CUMPLEAÑOS ines', [1]],
])('"%s" finds the orders %j', ([consulta, ids]) => {
  expect(filtrarPedidos(PEDIDOS, consulta).map(({ id }) => id)).toEqual(ids);
});
