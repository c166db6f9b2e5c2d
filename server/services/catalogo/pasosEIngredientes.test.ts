/*
 * Checks how a product's steps, ingredients and allergens are saved, read back and matched by
 * name, against a real database in memory. Before each test a new database is opened and filled by
 * amueblarCarta, and `carta` keeps the products that the tests start from. Most cases save through
 * a service and read back through its listing function, so they cover the cleaning of input as
 * well as the SQL. Some expected uids are literal numbers, which hold only while amueblarCarta
 * creates the same steps and options.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { amueblarCarta, type Carta } from '../../../test/elenco/carta.ts';
import { openDatabase } from '../../db/connection.ts';
import type { Base } from '../../db/sqlite.ts';
import { alergiasDePedido, alergiasParaGuardar, avisosAlergenos } from './alergenosService.ts';
import { proponerAlergenos, rellenarBorradores } from './borradorAlergenos.ts';
import { crearFamilia } from './familiasService.ts';
import { guardarGrupos, listarGrupos } from './gruposService.ts';
import { idSinPrefijo, ingredienteId, renombrarIngrediente, vincularIngredientes } from './idsEstables.ts';
import {
  guardarIngredientes,
  listarIngredientes,
  quitarOpcionesSobrantes,
  sinQueNoSePuedenQuitar,
  textosSin,
} from './ingredientesService.ts';
import { crearProducto } from './productosService.ts';

let db: Base;
let carta: Carta;

beforeEach(() => {
  // The database must be open before the menu is built in it. Opening a new one for each test also
  // restarts the uid counters that some expectations rely on.
  db = openDatabase(':memory:');
  carta = amueblarCarta(db);
});

describe('los pasos de un producto', () => {
  // Reads the database on each call: one array per step, with the step's uid first and those of
  // its options after it.
  const uids = () => listarGrupos(db, carta.menu.id).map((g) => [g.uid, ...g.opciones.map((o) => o.uid)]);

  it('guardados otra vez, conservan uids, condiciones, enlaces y artículos', () => {
    const [plato, punto] = carta.menu.grupos;
    // This save removes the second step and links an article to «Ensalada». The row of article 12
    // is inserted only afterwards, so the reference is kept without it.
    guardarGrupos(db, carta.menu.id, [{ ...plato, opciones: [{ texto: 'Ensalada', articulo: 's12' }] }]);
    db.sql.run`INSERT INTO insumos (id, nombre, agotado) VALUES (12, 'Lechuga', 1)`;
    // No option here carries a uid or an article, so «ENSALADA » can be recognised only by its
    // name. «Nada» has no options and disappears.
    const conArticulo = [
      { ...plato, opciones: [{ texto: 'ENSALADA ' }, { texto: 'Sopa' }] },
      { nombre: 'Nada' },
    ];
    guardarGrupos(db, carta.menu.id, conArticulo);
    const [guardado, ...otros] = listarGrupos(db, carta.menu.id);
    expect(otros).toEqual([]);
    // The option still has the uid from the original menu after two saves without one, and its
    // article too. `agotada` comes from the article's row.
    expect(guardado?.opciones).toMatchObject([
      { uid: plato?.opciones[1]?.uid, texto: 'ENSALADA', articulo: 's12', agotada: true },
      { texto: 'Sopa', articulo: null, agotada: false },
    ]);
    guardarGrupos(db, carta.menu.id, [guardado, { ...punto, uid: undefined, solo_si: null }]);
    // A step that went away and comes back is a new one.
    expect(listarGrupos(db, carta.menu.id)[1]?.uid).toBeGreaterThan(4);
  });

  it('renombrados con su uid siguen siendo los mismos, y dos nunca comparten uno', () => {
    const antes = uids();
    // Conditions are cleared because they would still name the steps without the «!» and be
    // refused. The last entry repeats the uid of the first step.
    guardarGrupos(db, carta.menu.id, [
      ...carta.menu.grupos.map((grupo) => ({ ...grupo, nombre: `${grupo.nombre}!`, solo_si: null })),
      { ...carta.menu.grupos[0], solo_si: null },
    ]);
    // The first holder of a uid keeps it; the copy gets the next free ones, 5 for the step and 9
    // and 10 for its two options.
    expect(uids()).toEqual([...antes, [5, 9, 10]]);
  });

  it('lo que no vale toma su valor de partida', () => {
    guardarGrupos(db, carta.agua.id, [
      {
        nombre: ' Sabor ',
        obligatorio: 0,
        max_selecciones: 9,
        opciones: [{ texto: 'Limón', suplemento: '25.5', producto_id: carta.agua.id }, { texto: ' ' }],
      },
      {
        nombre: 'Gas',
        max_selecciones: 'mucho',
        solo_si: { grupo: 'sabor', opcion: 'LIMON ' },
        opciones: [{ texto: 'Sí' }],
      },
    ]);
    // The blank option is dropped, so the maximum of 9 falls to the one that is left. '25.5'
    // rounds to 26, a link to the product itself is removed, 'mucho' gives 1, and the condition
    // takes the spelling of the earlier step.
    expect(listarGrupos(db, carta.agua.id)).toMatchObject([
      {
        nombre: 'Sabor',
        obligatorio: false,
        max_selecciones: 1,
        solo_si: null,
        opciones: [{ texto: 'Limón', suplemento: 26, producto_id: null }],
      },
      { nombre: 'Gas', obligatorio: true, max_selecciones: 1, solo_si: { grupo: 'Sabor', opcion: 'Limón' } },
    ]);
  });

  // Two refusals: a step with options but no name, and a condition on a step that exists but comes
  // later.
  it.each([
    [
      [{ nombre: '', opciones: [{ texto: 'Sí' }] }],
      'Cada grupo de opciones necesita un nombre (p.ej. "Bebida")',
    ],
    [
      [
        { nombre: 'Gas', solo_si: { grupo: 'Sabor', opcion: 'Limón' }, opciones: [{ texto: 'Sí' }] },
        { nombre: 'Sabor', opciones: [{ texto: 'Limón' }] },
      ],
      'El paso «Gas» solo sale si en «Sabor» se elige «Limón», pero «Sabor» tiene que ir antes y tener esa opción',
    ],
  ])('un paso mal hecho no cambia nada', (grupos, mensaje) => {
    // Compares the complete list before and after, so a save that deleted the old steps ahead of
    // the refusal would fail here.
    const antes = listarGrupos(db, carta.menu.id);
    expect(() => guardarGrupos(db, carta.menu.id, grupos)).toThrow(mensaje);
    expect(listarGrupos(db, carta.menu.id)).toEqual(antes);
  });
});

describe('los ingredientes', () => {
  it('se guardan limpios, y uno con otro nombre lo toma en todos los productos', () => {
    // The comma goes, which makes the first two the same ingredient, and the first spelling wins.
    // The empty text and the number are skipped.
    guardarIngredientes(db, carta.agua.id, ['Hielo, picado', 'hielo  PICADO', '', 3, 'queso']);
    expect(listarIngredientes(db, carta.agua.id)).toEqual(['Hielo picado', 'queso']);
    const queso = ingredienteId(db, ' QUESO ') as number;
    // Another ingredient already has that name, so the rename is turned down and the two are not
    // merged.
    expect(renombrarIngrediente(db, queso, 'Hielo picado')).toBe(false);
    // Texts and references pair up by position. The first reference names the existing cheese, so
    // that ingredient takes the new text and keeps its id; the null beside «Nada» renames nothing.
    vincularIngredientes(db, ['Queso  azul', 'Nada'], [`i${queso}`, null]);
    expect(ingredienteId(db, 'queso azul')).toBe(queso);
    expect(listarIngredientes(db, carta.agua.id)).toEqual(['Hielo picado', 'Queso azul']);
    // The hamburger was never saved in this test, yet its cheese changes too, because the rename
    // reaches every product with that ingredient.
    expect(listarIngredientes(db, carta.hamburguesa.id)).toEqual(['Queso azul', 'Bacón', 'Cebolla']);
    // Only the first is valid, once its spaces are trimmed. The other six fail for the capital
    // letter, the lack of digits, the sign, the fraction, the thirteen digits and for being a
    // number instead of text.
    expect(
      [' g12 ', 'G12', 'g', 'g-1', 'g1.5', 'g1234567890123', 12].map((id) => idSinPrefijo(id, 'g')),
    ).toEqual([12, ...Array(6).fill(null)]);
  });

  it('quitar uno se escribe con su nombre, y lo que no es suyo va igual a la nota', () => {
    const { id } = carta.hamburguesa;
    // The second «queso» has the same key as «QUESO» and adds nothing, and the blank is skipped. A
    // leading «sin» is removed before the lookup, so it is not written twice.
    expect(textosSin(db, id, ['QUESO', 'sin Cebolla', 'kiwi', 'queso', ' '])).toEqual([
      'sin queso',
      'sin cebolla',
      'sin kiwi',
    ]);
    // Case, accents and repeated spaces don't count in the comparison. «Sin sal» stays because
    // salt is not among the ingredients.
    expect(quitarOpcionesSobrantes(['Sin queso', 'sin  BACON', 'Sin sal'], ['Queso', 'Bacon'])).toEqual([
      'Sin sal',
    ]);
  });

  // Covers the final full stop, a plural found by dropping its «s», the bracketed pizza half and a
  // list joined by «ni». In the last case cleaning removes the comma, no joining word is left to
  // split at, and the whole text counts as one unknown name.
  it.each([
    ['Sin bacón.', []],
    ['sin queso y sin cebollas', []],
    ['sin queso (1/2 Barbacoa)', []],
    ['sin queso ni kiwi', ['kiwi']],
    ['queso, cebolla', ['queso cebolla']],
  ])('«%s» sobra en %j', (pedido, sobran) => {
    // The menu adds no ingredients of its own, so all of `lleva` comes from the hamburger chosen
    // in its steps.
    const visto = sinQueNoSePuedenQuitar(db, carta.menu.id, [pedido], [carta.hamburguesa.id]);
    expect(visto).toEqual({ sobran, lleva: ['Queso', 'Bacón', 'Cebolla'] });
    // Water has no ingredients, so even the kiwi is not reported.
    expect(sinQueNoSePuedenQuitar(db, carta.agua.id, [pedido]).sobran).toEqual([]);
  });
});

describe('los alérgenos', () => {
  it('avisan de cada producto que lleva uno declarado', () => {
    const { agua, hamburguesa } = carta;
    // The repeated hamburger gives one warning, and the unknown id 999 gives none. Only the
    // declared gluten appears, not the egg or the kiwi that were also asked about.
    expect(
      avisosAlergenos(db, [agua.id, hamburguesa.id, hamburguesa.id, 999], 'huevo, gluten, kiwi'),
    ).toEqual([
      {
        producto_id: hamburguesa.id,
        producto: 'Hamburguesa',
        alergenos: ['gluten'],
        alergenos_nombres: ['Gluten'],
      },
    ]);
    // «leche» is stored under its allergen, while a word that matches none, such as «kiwi», is
    // kept as written.
    expect(alergiasDePedido({ alergias: alergiasParaGuardar('leche, kiwi') })).toEqual(['lacteos', 'kiwi']);
    expect(alergiasParaGuardar(' ; ')).toBeNull();
    // Stored text that is broken JSON reads as no allergies and does not throw.
    expect(alergiasDePedido({ alergias: '["roto' })).toEqual([]);
  });

  // Name and ingredients both count: the squid is judged by its name alone, the salad by what it
  // contains. «Panceta» begins like «pan» and must still not suggest gluten.
  it.each([
    ['Pizza carbonara', ['Salsa carbonara', 'Mozzarella', 'Bacón'], ['gluten', 'huevo', 'lacteos']],
    ['Panceta ibérica', [], []],
    ['Ensalada', ['Huevo duro', 'Atún'], ['huevo', 'pescado']],
    ['Calamares rebozados', [], ['gluten', 'huevo', 'moluscos']],
    ['Hamburguesa', ['Pan'], ['gluten']],
    ['Café con leche', [], ['lacteos']],
  ])('de «%s» se proponen los suyos', (nombre, ingredientes, alergenos) => {
    expect(proponerAlergenos({ nombre, ingredientes })).toEqual(alergenos);
  });

  it('el borrador no toca lo revisado, lo declarado ni lo del sistema', () => {
    // `mas` is spread last, so a case can replace the default family or mark the product as
    // reviewed.
    const nuevo = (nombre: string, mas = {}) =>
      crearProducto(db, { categoria_id: carta.menus.id, nombre, precio: 1, ...mas }).id;
    const baguette = nuevo('Baguette de lomo');
    nuevo('Pizza hawaiana', { alergenos_revisados: true });
    // The family's name is what makes this a system product; «Pan especial» must be missing from
    // `rellenados`.
    nuevo('Pan especial', { categoria_id: crearFamilia(db, { nombre: 'Costes extras (NO tocar)' }).id });
    const cuenta = { revisados_ignorados: 1, con_alergenos_ignorados: 1, sin_sospechas: 3 };
    expect(rellenarBorradores(db)).toEqual({
      ...cuenta,
      rellenados: [{ id: baguette, nombre: 'Baguette de lomo', alergenos: ['gluten'] }],
    });
    // On a second run the baguette counts among those that already have allergens, hence 2, and
    // nothing is filled again.
    expect(rellenarBorradores(db)).toEqual({ ...cuenta, con_alergenos_ignorados: 2, rellenados: [] });
    // Filling a draft doesn't mark it as reviewed: the only reviewed product is still the pizza
    // created that way.
    expect(db.sql.all`SELECT 1 FROM productos WHERE alergenos_revisados = 1`).toHaveLength(1);
  });
});
