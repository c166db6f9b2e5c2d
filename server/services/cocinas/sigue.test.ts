/*
 * Runs small orders through an in-memory database and checks what each kitchen's ticket would say:
 * its own lines, and the heading that tells what else follows. One helper sets up two kitchens
 * with a family and a product per dish, another builds an order and has its lines assigned to
 * kitchens, and a third writes the result as one line of text to compare. Each group of tests
 * shares one database, so a test that changes a printer or a product stands last in its group.
 */
import { describe, expect, it } from 'vitest';
import type { RolesDeFamilia } from '../../../comun/tipos/cocina.ts';
import type { DatosDeProducto, TipoPedido } from '../../../comun/tipos/pedido.ts';
import { openDatabase } from '../../db/connection.ts';
import type { Base } from '../../db/sqlite.ts';
import { crearFamilia } from '../catalogo/familiasService.ts';
import { crearProducto } from '../catalogo/productosService.ts';
import { datosDeProductos } from '../pedidos/lectura/datosDeProductos.ts';
import { obtenerProductoPlaceholderVoz } from '../pedidos/lineas/productosInternos.ts';
import { adjuntarCocinas } from './cocinasDePedido.ts';
import { guardarCocina } from './cocinasService.ts';
import { aplicarReglasPizzeria, guardarFamilia, listarFamilias } from './familiasCocina.ts';
import { restoDeComanda } from './sigue.ts';

/** A family for each dish, named alike: `pizza` is the only product of «pizza». */
function abrirCocinas(familias: Record<string, { cocina?: number; sigue?: RolesDeFamilia }>) {
  const db = openDatabase(':memory:');
  // Both kitchens start with a printer, since that decides where drinks to take away end up.
  guardarCocina(db, 1, { nombre: 'Pizzas', impresora: 'P1' });
  guardarCocina(db, 2, { nombre: 'General', impresora: 'P2' });
  const productos = new Map(
    Object.entries(familias).map(([nombre, ajustes], orden) => {
      // The family takes its place from the order of the keys, and the product below shares its
      // name, so one word serves to order a dish and to find it in the result.
      const { id } = crearFamilia(db, { nombre, orden });
      guardarFamilia(db, id, ajustes);
      return [nombre, crearProducto(db, { categoria_id: id, nombre, precio: 100 }).id];
    }),
  );
  return { db, productos };
}

function pedir(db: Base, productos: Map<string, number>, tipo: TipoPedido, platos: string) {
  // A name with a space would be split in two, and one that was never created gives undefined,
  // which the cast hides.
  const ids = platos.split(' ').map((plato) => productos.get(plato) as number);
  const datos = datosDeProductos(db, ids);
  const items = ids.map((id) => ({ ...(datos.get(id) as DatosDeProducto), notas: null, cocina: null }));
  const pedido = { tipo, items, cocinas: [] as number[] };
  // This fills in the kitchens on the order itself, so it has to run before anyone reads
  // `cocinas`, which starts empty.
  adjuntarCocinas(db, [pedido]);
  return pedido;
}

/** «1: pizza · sigue: entrante | 2: ...»: per kitchen that prints, its own lines and the heading's list. */
function comandas(db: Base, productos: Map<string, number>, tipo: TipoPedido, platos: string): string {
  const { items, cocinas } = pedir(db, productos, tipo, platos);
  const nombres = (lineas: DatosDeProducto[]) => lineas.map((linea) => linea.producto_nombre).join(' ');
  return cocinas
    .map((id) => {
      const { haySigue, detallados } = restoDeComanda(items, id, tipo);
      const propias = nombres(items.filter((linea) => linea.cocina === id));
      // Empty pieces drop out: without a heading only the dishes remain, and a kitchen without
      // dishes of its own reads «2: · sigue: entrante». A heading that lists nothing stays as a
      // bare «· sigue:».
      return [`${id}:`, propias, haySigue && `· sigue: ${nombres(detallados)}`.trim()]
        .filter(Boolean)
        .join(' ');
    })
    .join(' | ');
}

describe('without settings', () => {
  const { db, productos } = abrirCocinas({ pizza: { cocina: 1 }, burger: { cocina: 2 }, cola: {} });
  // At the table the cola belongs to no kitchen and shows nowhere; to take away it joins a
  // kitchen's own lines, as in «2: burger cola».
  it.each<[TipoPedido, string, string]>([
    ['mesa', 'pizza burger cola', '1: pizza · sigue: burger | 2: burger · sigue: pizza'],
    ['mesa', 'cola', ''],
    ['delivery', 'pizza burger cola', '1: pizza cola · sigue: burger | 2: burger · sigue: pizza cola'],
    ['recogida', 'burger cola', '2: burger cola'],
    ['recogida', 'cola', '1: cola'],
  ])('%s with %s', (tipo, platos, esperado) => {
    expect(comandas(db, productos, tipo, platos)).toBe(esperado);
  });

  it('drinks to take away go to a kitchen with a printer, or to none', () => {
    // Kitchen 2 still has its burger, but the cola now goes to kitchen 1, which has no dish in
    // this order.
    guardarCocina(db, 2, { impresora: '' });
    expect(comandas(db, productos, 'recogida', 'burger cola')).toBe(
      '1: cola · sigue: burger | 2: burger · sigue: cola',
    );
    // Builds on the change above: with both printers gone the cola has no kitchen, and only the
    // heading of kitchen 2 names it.
    guardarCocina(db, 1, { impresora: '' });
    expect(comandas(db, productos, 'recogida', 'burger cola')).toBe('2: burger · sigue: cola');
  });
});

describe('with the rules of a pizzeria', () => {
  const { db, productos } = abrirCocinas({
    pizza: { cocina: 1 },
    entrantes: { cocina: 2 },
    burger: { cocina: 2 },
    cola: {},
    helado: {},
  });
  aplicarReglasPizzeria(db);

  it('each family gets its role in the kitchen that does not prepare it', () => {
    // Roles are keyed by kitchen number: the pizza, made in 1, has one in 2 alone, while drinks,
    // made in neither, have one in both.
    expect(Object.fromEntries(listarFamilias(db).map(({ nombre, sigue }) => [nombre, sigue]))).toEqual({
      pizza: { 2: 'sigue' },
      entrantes: { 1: 'detalle_si_solo' },
      burger: { 1: 'sigue' },
      cola: { 1: 'sigue', 2: 'detalle_llevar' },
      helado: { 1: 'sigue', 2: 'detalle_llevar' },
    });
  });

  // Kitchen 1 lists the starters when nothing else follows the pizza; add a cola and its heading
  // goes bare. The drinks are listed in kitchen 2 only to take away, so at the table the burger
  // has no heading.
  it.each<[TipoPedido, string, string]>([
    ['mesa', 'pizza', '1: pizza'],
    ['mesa', 'pizza entrantes', '1: pizza · sigue: entrantes | 2: entrantes · sigue:'],
    ['mesa', 'pizza entrantes cola', '1: pizza · sigue: | 2: entrantes · sigue:'],
    ['mesa', 'burger cola helado', '2: burger'],
    ['delivery', 'pizza cola', '1: pizza · sigue:'],
    ['recogida', 'entrantes cola', '2: entrantes · sigue: cola'],
    ['delivery', 'burger pizza cola helado', '1: pizza · sigue: | 2: burger · sigue: cola helado'],
  ])('%s with %s', (tipo, platos, esperado) => {
    expect(comandas(db, productos, tipo, platos)).toBe(esperado);
  });
});

describe('what no kitchen prepares', () => {
  const { db, productos } = abrirCocinas({
    pizza: { cocina: 1, sigue: { 2: 'sigue' } },
    burger: { cocina: 2, sigue: { 1: 'sigue' } },
    entrante: { sigue: { 1: 'detalle_sin_otras', 2: 'detalle' } },
    pan: { sigue: { 1: 'detalle_sin_otras' } },
    cola: { sigue: { 1: 'nada', 2: 'detalle_llevar' } },
    postre: {},
  });

  it.each<[TipoPedido, string, string]>([
    // A kitchen prints for it alone when its role says so.
    ['mesa', 'entrante', '2: · sigue: entrante'],
    ['delivery', 'pan', '1: · sigue: pan'],
    ['delivery', 'pizza cola', '1: pizza'],
    ['delivery', 'pizza entrante', '1: pizza · sigue: entrante | 2: · sigue: entrante'],
    // Any other family, even one that is not shown or that was lent, leaves the heading alone.
    ['delivery', 'pizza pan cola', '1: pizza · sigue:'],
    ['mesa', 'pizza pan postre', '1: pizza · sigue:'],
    ['recogida', 'pizza pan postre', '1: pizza postre · sigue:'],
    ['mesa', 'pizza entrante burger', '1: pizza · sigue: | 2: burger · sigue: entrante'],
  ])('%s with %s', (tipo, platos, esperado) => {
    expect(comandas(db, productos, tipo, platos)).toBe(esperado);
  });

  it('a product set to no kitchen is on no paper', () => {
    // The burger keeps its kitchen and its role in the family, yet the pizza's ticket loses even
    // the heading.
    db.sql.run`UPDATE productos SET sin_cocina = 1 WHERE nombre = 'burger'`;
    expect(comandas(db, productos, 'delivery', 'burger')).toBe('');
    expect(comandas(db, productos, 'delivery', 'pizza burger')).toBe('1: pizza');
  });
});

it('a phone order goes to the kitchen of the dish it names, the longest name first', () => {
  const { db } = abrirCocinas({ 'Pizza Jamón': { cocina: 1 }, Pizza: { cocina: 2 }, cola: {} });
  const voz = obtenerProductoPlaceholderVoz(db);
  const datos = datosDeProductos(db, [voz]).get(voz) as DatosDeProducto;
  // The note names three families: the cola comes first but has no kitchen, and «Pizza» would lead
  // to kitchen 2. The longer name wins, although the note has it in capitals and without the
  // accent.
  const linea = { ...datos, notas: 'una cola y dos PIZZA JAMON grandes', cocina: null };
  const pedido = { tipo: 'mesa' as const, items: [linea], cocinas: [] };
  adjuntarCocinas(db, [pedido]);
  expect(pedido.cocinas).toEqual([1]);
});
