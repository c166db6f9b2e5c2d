// Small rules of the sale screen, one table each.
import { expect, test } from 'vitest';
import { zonasDeConfig } from '../../../comun/mesas.ts';
import { grupo, producto } from '../../../test/elenco/productoSuelto.ts';
import { agruparEnCarpetas, esCarpeta, resumenCarpeta } from '../catalogo/carpetasProductos.ts';
import { avisosAlergiaCliente } from '../catalogo/ingredientes.ts';
import { avisadorObligatorio } from './avisadores.ts';
import { gruposDeDetalle, textoDeGrupo } from './detalleLinea.ts';
import { mesasDeZonas, mesasLibres, ocupaMesa, type PedidoDeMesa } from './mesas.ts';

/**
 * Pager 5 is held by order 9; the cases below play against this single entry.
 */
const enUso = { avisador: 5, pedido_id: 9, numero_dia: 3, estado: 'listo' as const, total: 100 };

// Columns: whether pagers are shown, how many there are, the one chosen, the order being edited,
// and whether one must still be asked for. With 20 pagers, 21 is out of range. Pager 5 is refused
// to a new order but accepted for order 9, which already holds it.
test.each([
  ['not shown', false, 20, null, undefined, false],
  ['the place has none', true, 0, null, undefined, false],
  ['none yet', true, 20, null, undefined, true],
  ['one that does not exist', true, 20, 21, undefined, true],
  ['one in use', true, 20, 5, undefined, true],
  ['in use by this order', true, 20, 5, 9, false],
  ['a free one', true, 20, 6, undefined, false],
])('a pager is asked for: %s', (_, mostrar, cantidad, avisador, pedidoId, falta) => {
  expect(avisadorObligatorio(mostrar, { cantidad, en_uso: [enUso] }, avisador, pedidoId)).toBe(falta);
});

test('products of one folder are one tile, where the first of them stands', () => {
  // Products 1 and 3 share a folder although accents, capitals and spacing differ. Product 4 is
  // alone in its folder, so it is expected as a plain product.
  const piezas = agruparEnCarpetas([
    producto({ id: 1, precio: 300, grupo_barra: 'Cañas  y  tubos', stock_gestionado: 1, stock_actual: null }),
    producto({ id: 2 }),
    producto({ id: 3, precio: 250, grupo_barra: 'canas y tubos', foto_path: '/foto' }),
    producto({ id: 4, grupo_barra: 'Sola' }),
  ]);
  // The folder takes the place of product 1 and the name as that one spells it, with the spaces
  // collapsed; product 3 no longer appears by itself.
  expect(piezas.map((pieza) => (esCarpeta(pieza) ? pieza.nombre : pieza.id))).toEqual([
    'Cañas y tubos',
    2,
    4,
  ]);
  const [carpeta] = piezas.filter(esCarpeta);
  // The price is the lower of 300 and 250, and `desde` is true because the two differ.
  expect(resumenCarpeta(carpeta?.productos ?? [], true)).toEqual({
    variantes: 2,
    precio: 250,
    desde: true,
    disponibles: 1,
    foto: '/foto',
  });
});

test('a line tells its halves, extras, removals and notes apart', () => {
  // "Familiar" comes before any half and stays among the general choices; "Picante" follows the
  // first half and belongs to it.
  const menu = {
    ids: [],
    precio: 0,
    notas: [],
    textos: ['Familiar', '1/2 Barbacoa', 'Picante', 'Mitad Carbonara'],
    extras: [{ texto: 'Bacón', veces: 2, suplemento: 120 }],
  };
  // The comma inside "1,20" must not split the note, so the last part has to come out whole. The
  // extra of 120 taken twice reads 2,40.
  const grupos = gruposDeDetalle({ menu, nota: 'sin queso, bien hecha, extra salsa +1,20 €' });
  expect(grupos.map((grupo) => [grupo.tipo, textoDeGrupo(grupo)])).toEqual([
    ['opciones', 'Familiar'],
    ['mitad', '1/2 Barbacoa · Picante'],
    ['mitad', 'Mitad Carbonara'],
    ['extras', '+ doble extra bacón +2,40 €'],
    ['sin', 'sin queso'],
    ['nota', 'bien hecha · extra salsa +1,20 €'],
  ]);
});

test('only declared allergens warn, once for each product, also those of the dishes chosen in it', () => {
  const croquetas = { producto: producto({ id: 1, nombre: 'Croquetas', alergenos: ['lacteos', 'gluten'] }) };
  const agua = { producto: producto({ id: 2 }) };
  const menuDelDia = producto({
    id: 3,
    nombre: 'Menú del día',
    grupos: [
      grupo('Primero', [
        { id: 10, texto: 'Croquetas', alergenos: ['gluten'] },
        { id: 11, texto: 'Queso', alergenos: ['lacteos'] },
        { id: 12, texto: 'Ensalada' },
      ]),
    ],
  });
  const menu = (...ids: number[]) => ({ producto: menuDelDia, menu: { ids } });
  // Croquetas appears twice and warns once. Product 3 warns through option 10, not through 12,
  // which declares nothing. "kiwi" matches no allergen here and adds no warning.
  expect(avisosAlergiaCliente([croquetas, agua, croquetas, menu(12), menu(10)], ['gluten', 'kiwi'])).toEqual([
    { producto_id: 1, producto: 'Croquetas', alergenos: ['Gluten'] },
    { producto_id: 3, producto: 'Menú del día', alergenos: ['Gluten'] },
  ]);
  // Option 10 has gluten but was not chosen, so the menu does not warn for it.
  expect(avisosAlergiaCliente([menu(11, 12)], ['gluten'])).toEqual([]);
});

test('taken tables are not on offer, but for the order that holds them', () => {
  // A table order that counts as open unless a case changes it; the id also sets the seconds of
  // its creation time.
  const pedido = (id: number, mesa: string, cambio: Partial<PedidoDeMesa> = {}): PedidoDeMesa => ({
    id,
    tipo: 'mesa',
    estado: 'pendiente',
    estado_pago: 'pendiente',
    pendiente: 100,
    de_esta_jornada: true,
    origen: 'tpv',
    cocina_retenida: 0,
    mesa_numero: mesa,
    created_at: `2026-12-26 10:00:0${id}`,
    ...cambio,
  });
  // Three terrace tables, T1 to T3, and none in the other zones.
  const zonas = zonasDeConfig((clave) => (clave === 'mesas_terraza' ? '3' : '0'));
  // Orders 5 and 6 drop out here, one held at the kiosk and the other already served, which leaves
  // T1 free. "t 2" and "T2" must end up as the same table.
  const abiertos = [
    pedido(1, 't 2'),
    pedido(2, '12'),
    pedido(3, '5'),
    pedido(4, 'T2', { estado: 'listo' }),
    pedido(5, 'T1', { origen: 'kiosko', cocina_retenida: 1 }),
    pedido(6, 'T1', { estado: 'entregado' }),
  ].filter(ocupaMesa);
  expect(mesasLibres(zonas, abiertos).map(({ mesas }) => mesas)).toEqual([['T1', 'T3']]);
  // An order being edited does not block its own table.
  expect(mesasLibres(zonas, [pedido(1, 'T2')], 1)[0]?.mesas).toContain('T2');
  const { zonas: [terraza] = [], otras } = mesasDeZonas(zonas, abiertos);
  // Index 1 is T2, with its two orders from the lowest id up.
  expect(terraza?.mesas[1]?.pedidos.map(({ id }) => id)).toEqual([1, 4]);
  // Codes outside the zones are sorted by number: as plain text, "12" would come before "5".
  expect(otras.map(({ codigo }) => codigo)).toEqual(['5', '12']);
});
