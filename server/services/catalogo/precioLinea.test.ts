/*
 * Exercises the pricing of an order line against a seeded in-memory catalogue, from what a client
 * sends to the price in cents, the note and the stored detail. Products are created through the
 * real service, so normalising steps, ingredients and extras is covered along the way. The same
 * notes are then read in the other direction: the voice agent's text is split into options and
 * removals, a detail is rebuilt from a note, and parts of a note are traced back to their steps.
 * The helpers share the database and menu that are rebuilt before every test.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { amueblarCarta, type Carta, opcion } from '../../../test/elenco/carta.ts';
import { openDatabase } from '../../db/connection.ts';
import type { Base } from '../../db/sqlite.ts';
import { detalleDeLinea } from './detalleLinea.ts';
import { separarOpcionesDeNotas } from './notaDeVoz.ts';
import { crearPartesDePasos } from './partesDePasos.ts';
import {
  type AvisoSin,
  type CamposDeLinea,
  type OpcionesDePrecio,
  precioYNotasDeLinea,
  textoAvisoSin,
} from './precioLinea.ts';
import { crearProducto } from './productosService.ts';

/**
 * Both are reassigned before every test, so the helpers below must run inside a test body, not
 * while the suites are being collected.
 */
let db: Base;
let carta: Carta;
// A fresh database per test keeps direct UPDATEs, such as marking Cola as sold out, from leaking
// into the next one.
beforeEach(() => {
  db = openDatabase(':memory:');
  carta = amueblarCarta(db);
});

/**
 * Creates the product in the burgers category, so tests that change that category's extra prices
 * affect it. Fields in `mas` are spread last and win over the defaults.
 */
const producto = (nombre: string, precio: number, grupos: unknown = [], mas: object = {}) =>
  crearProducto(db, { categoria_id: carta.hamburguesas.id, nombre, precio, grupos, ...mas });

/**
 * Turns [step, text] pairs into option ids, in the order given, so a test can send choices in a
 * different order from the menu's.
 */
const ids = (p: Carta['menu'], ...pares: [paso: string, texto: string][]) =>
  pares.map(([paso, texto]) => opcion(p, paso, texto));

describe('a line with choices', () => {
  test('costs what its options add and is written in the order of the menu', () => {
    const { menu } = carta;
    // The choices are sent from last step to first, to show that the note follows the menu and not
    // the request. The price is 1200 for the menu, plus 50 for Cola and 100 for Fruta: 1350.
    const linea = precioYNotasDeLinea(db, menu, {
      selecciones: ids(
        menu,
        ['Postre', 'Fruta'],
        ['Bebida', 'Cola'],
        ['Punto', 'Muy hecha'],
        ['Plato', 'Hamburguesa'],
      ),
      notas: 'sin hielo',
    });
    expect(linea).toMatchObject({ precio: 1350, notas: 'Hamburguesa, Muy hecha, Cola, Fruta, sin hielo' });
    // Supplements in the detail are in euros, while the line's price is in cents: Cola's 0.5 here
    // is 50 there. Options without a linked product carry no producto_id.
    expect(linea.detalle?.opciones?.map((o) => [o.texto, o.suplemento, o.producto_id])).toEqual([
      ['Hamburguesa', 0, `p${carta.hamburguesa.id}`],
      ['Muy hecha', 0, undefined],
      ['Cola', 0.5, `p${carta.cola.id}`],
      ['Fruta', 1, undefined],
    ]);
  });

  test('counts a repeated option only where several may be chosen', () => {
    // Tamaño admits one option, while Ingredientes admits up to three units, which may repeat the
    // same option.
    const pizza = producto('Pizza', 530, [
      { nombre: 'Tamaño', opciones: ['Mediana', 'Grande'].map((texto) => ({ texto })) },
      {
        nombre: 'Ingredientes',
        obligatorio: false,
        max_selecciones: 3,
        opciones: [
          { texto: 'Jamón', suplemento: 140 },
          { texto: 'Queso', suplemento: 120 },
          { texto: 'Atún' },
        ],
      },
    ]);
    const [mediana, jamon, queso] = ids(
      pizza,
      ['Tamaño', 'Mediana'],
      ['Ingredientes', 'Jamón'],
      ['Ingredientes', 'Queso'],
    );
    // Mediana sent twice collapses into one because its step is single-choice. Jamón counts twice,
    // and an id sent as text is matched like a number: 530 + 2 × 140 + 120 = 930.
    const linea = precioYNotasDeLinea(db, pizza, {
      selecciones: [jamon, mediana, queso, mediana, String(jamon)],
    });
    expect(linea).toMatchObject({ precio: 930, notas: 'Mediana, Jamón x2, Queso' });
    expect(linea.detalle?.opciones?.map((o) => o.texto)).toEqual(['Mediana', 'Jamón', 'Jamón', 'Queso']);
    // Three Jamón and one Queso make four units. The limit of 3 counts units, not distinct
    // options.
    expect(() =>
      precioYNotasDeLinea(db, pizza, { selecciones: [mediana, jamon, jamon, jamon, queso] }),
    ).toThrow('En "Ingredientes" solo se pueden elegir 3 opciones');
  });

  test('is refused with the first fault in its fixed order', () => {
    const { menu, hamburguesa } = carta;
    db.sql.run`UPDATE productos SET disponible = 0 WHERE id = ${carta.cola.id}`;
    const precio = (selecciones: unknown[], opciones?: OpcionesDePrecio) => () =>
      precioYNotasDeLinea(db, menu, { selecciones }, opciones);
    // These ids belong to the menu's steps. Punto depends on choosing Hamburguesa in Plato, which
    // is what the later cases play with.
    const [ensalada, hecha, cola, plato] = ids(
      menu,
      ['Plato', 'Ensalada'],
      ['Punto', 'Muy hecha'],
      ['Bebida', 'Cola'],
      ['Plato', 'Hamburguesa'],
    );
    // Ids are examined in the order sent, so the unknown one is reported before the sold-out Cola
    // that follows it. The next case swaps them and gets the 409 instead.
    expect(precio([hecha, 999_999, cola])).toThrow('no es válida para este producto');
    expect(precio([hecha, cola, 999_999])).toThrow(
      expect.objectContaining({ status: 409, message: '"Cola" está agotado' }),
    );
    // Too many choices in one step is reported before the missing Bebida.
    expect(precio([ensalada, plato, hecha])).toThrow('En "Plato" solo se puede elegir una opción');
    // Bebida is missing here too, but a step chosen without its condition is reported first.
    expect(precio([ensalada, hecha])).toThrow('«Punto» solo sale si en «Plato» se elige «Hamburguesa»');
    // Hamburguesa brings Punto into play, so it is demanded along with Bebida. With nothing
    // chosen, in the next case, Punto's condition is not met and only Plato and Bebida are
    // missing.
    expect(precio([plato])).toThrow('Falta elegir: Punto, Bebida');
    expect(precio([])).toThrow('Falta elegir: Plato, Bebida');
    // With the obligatory steps waived, an empty choice costs the bare 1200, and both note and
    // detail are null.
    expect(precio([], { exigirObligatorios: false })()).toEqual({ precio: 1200, notas: null, detalle: null });
    expect(() => precioYNotasDeLinea(db, hamburguesa, { selecciones: [plato] })).toThrow(
      'no tiene opciones para elegir',
    );
    // 100 − 500 leaves −400, which must be refused and not clamped to zero.
    const rebajado = producto('Rebajado', 100, [
      { nombre: 'Vale', opciones: [{ texto: 'Vale', suplemento: -500 }] },
    ]);
    expect(() => precioYNotasDeLinea(db, rebajado, { selecciones: ids(rebajado, ['Vale', 'Vale']) })).toThrow(
      'Las opciones elegidas dejan "Rebajado" con precio negativo',
    );
  });
});

describe('extras, removals and notes', () => {
  // Each row holds the fields sent, the expected price in cents and the expected note. The burger
  // costs 850, so the rest of each price comes from its extras: bacon adds 80 and each egg 100.
  // Texts are matched without regard to case, accents or a leading "extra de", repeated extras
  // merge into one part, and 25 units are cut to 10. "poco hecha" is written without the word
  // extra and costs nothing.
  const casos: [CamposDeLinea, number, string | null][] = [
    [{}, 850, null],
    [{ notas: ' sin sal ' }, 850, ' sin sal '],
    [
      { notas: 'sin queso, bien hecho', extras: ['bacon'] },
      930,
      'sin queso, extra bacón +0,80 €, bien hecho',
    ],
    [{ sin: ['QUESO', 'sin kiwi'], notas: ' bien hecho ' }, 850, 'sin queso, sin kiwi, bien hecho'],
    [
      { extras: 'Huevo, extra de huevo; nata de coco' },
      1050,
      'doble extra huevo +2,00 €, extra nata de coco',
    ],
    [
      { extras: [{ texto: '+ Huevo', cantidad: 25 }, 'poco hecha'] },
      1850,
      '10x extra huevo +10,00 €, Poco hecha',
    ],
  ];
  test.each(casos)('%j', (linea, precio, notas) => {
    expect(precioYNotasDeLinea(db, carta.hamburguesa, linea)).toMatchObject({ precio, notas });
  });

  test('units that nobody recognises use up the thirty of the line', () => {
    // Three unknown extras of ten units each reach the line's limit of thirty although they cost
    // nothing, so the priced Huevo that follows is dropped from both price and note.
    const extras = ['a', 'b', 'c'].map((texto) => ({ texto, cantidad: 10 }));
    const { precio, notas } = precioYNotasDeLinea(db, carta.hamburguesa, { extras: [...extras, 'Huevo'] });
    expect([precio, notas]).toEqual([850, '10x extra a, 10x extra b, 10x extra c']);
  });

  test('an ingredient pays its own row, then the defaults, then what the explicit list says', () => {
    const familia = carta.hamburguesas.id;
    // The category defaults apply to ingredients without a row of their own: 120, or 140 for a
    // large product.
    db.sql.run`UPDATE categorias SET extra_precio = 120, extra_precio_grande = 140 WHERE id = ${familia}`;
    db.sql.run`INSERT INTO categoria_extra_precios (categoria_id, texto, precio, precio_grande)
      VALUES (${familia}, 'Anchoas', 160, NULL)`;
    const pedir = { selecciones: [], extras: ['ANCHOAS', 'tomate'] };
    const mas = { ingredientes: ['Tomate', 'Anchoas'] };
    // Anchoas pays its own 160 and tomate the default 120, which makes 280.
    expect(precioYNotasDeLinea(db, producto('Pizza', 0, [], mas), pedir).precio).toBe(280);
    // Only the name marks this product as large. Tomate rises to 140, but Anchoas has a NULL large
    // price and stays at 160: 300 in all.
    expect(precioYNotasDeLinea(db, producto('Pizza (grande)', 0, [], mas), pedir).precio).toBe(300);
    // With the defaults gone, tomate can only get a price from the explicit option below, whose
    // "Extra de tomate" is recognised as that ingredient. Anchoas keeps its 160.
    db.sql.run`UPDATE categorias SET extra_precio = NULL, extra_precio_grande = NULL WHERE id = ${familia}`;
    const grupos = [
      {
        nombre: 'Ingredientes extra',
        obligatorio: false,
        opciones: [{ texto: 'Extra de tomate', suplemento: 75 }],
      },
    ];
    const propia = producto('Ensalada', 0, grupos, mas);
    expect(propia.extras_disponibles).toEqual([
      { texto: 'Tomate', suplemento: 75, ingrediente: true },
      { texto: 'Anchoas', suplemento: 160, ingrediente: true },
    ]);
  });

  test('the free-price article takes its text and price from whoever sells it', () => {
    // On the product precio_libre is a flag; on the line, the same name holds the price in cents.
    const libre = producto('Varios', 0, [], { precio_libre: 1 });
    const linea = (campos: CamposDeLinea) => () => precioYNotasDeLinea(db, libre, campos);
    expect(linea({ notas: ' hielo ', precio_libre: '175' })()).toEqual({ precio: 175, notas: 'hielo' });
    // The text is checked before the price, so a line lacking the text is refused for that first.
    expect(linea({ precio_libre: 175 })).toThrow('Escribe qué es el artículo «Varios»');
    // An empty or absent price must be refused, not read as zero. The last value lies just outside
    // the accepted range.
    for (const precio_libre of ['', undefined, -1, 'mucho', 100_000_001])
      expect(linea({ notas: 'hielo', precio_libre })).toThrow('Escribe el precio de «Varios»');
    // On an ordinary product the client's price is ignored and the catalogue's 150 stands.
    expect(precioYNotasDeLinea(db, carta.agua, { precio_libre: 1 }).precio).toBe(150);
  });
});

describe('the voice agent', () => {
  // Builds a pizza whose two halves repeat the same option texts, so a spoken "Doble masa" or
  // "Extra de maíz" fits several steps and has to be placed by its conditions.
  const mitades = () => {
    const mitad = ['1/2 Kebab', '1/2 Pollo'].map((texto) => ({ texto }));
    // An optional step with one option, shown only when `opcionElegida` is chosen in `grupo`.
    const segun = (
      nombre: string,
      grupo: string,
      opcionElegida: string,
      texto: string,
      suplemento: number,
    ) => ({
      nombre,
      obligatorio: false,
      solo_si: { grupo, opcion: opcionElegida },
      opciones: [{ texto, suplemento }],
    });
    return producto('Pizza por mitades', 650, [
      { nombre: 'Tamaño', opciones: [{ texto: 'Mediana' }, { texto: 'Grande', suplemento: 170 }] },
      { nombre: 'Primera', opciones: mitad },
      segun('Extras primera', 'Primera', '1/2 Kebab', 'Extra de maíz', 60),
      segun('Masa primera mediana', 'Tamaño', 'Mediana', 'Doble masa', 80),
      segun('Masa primera grande', 'Tamaño', 'Grande', 'Doble masa', 90),
      { nombre: 'Segunda', opciones: mitad },
      segun('Extras segunda', 'Segunda', '1/2 Kebab', 'Extra de maíz', 60),
      segun('Masa segunda mediana', 'Tamaño', 'Mediana', 'Doble masa', 80),
      segun('Masa segunda grande', 'Tamaño', 'Grande', 'Doble masa', 90),
    ]);
  };

  // The first case adds 170 for Grande and 90 for one Doble masa, which goes to the first half.
  // The second says the dough before the size, so the size must be settled first: 170 + 90 + 90 =
  // 350. In the third only the second half is Kebab, so the corn lands there for 60.
  test.each([
    ['Grande, 1/2 Pollo, Doble masa, 1/2 Pollo', 260, 'Grande, 1/2 Pollo, Doble masa, 1/2 Pollo'],
    [
      'Doble masa, Doble masa, ½ pollo, mitad Pollo, Grande',
      350,
      'Grande, 1/2 Pollo, Doble masa, 1/2 Pollo, Doble masa',
    ],
    ['Mediana, mitad Pollo, mitad Kebab, Extra de maíz', 60, 'Mediana, 1/2 Pollo, 1/2 Kebab, Extra de maíz'],
  ])('%s', (dicho, suplemento, notas) => {
    const linea = precioYNotasDeLinea(db, mitades(), { selecciones: dicho.split(', ') }, { avisoVoz: true });
    expect(linea).toMatchObject({ precio: 650 + suplemento, notas });
  });

  test('is told what to do about a refusal', () => {
    const pedir =
      (...selecciones: string[]) =>
      () =>
        precioYNotasDeLinea(db, mitades(), { selecciones }, { avisoVoz: true });
    // Neither half is Kebab, so the corn fits no step, and the refusal names the condition of the
    // first step that offers it.
    expect(pedir('Mediana', '1/2 Pollo', '1/2 Pollo', 'Extra de maíz')).toThrow('solo sale si en «Primera»');
    expect(pedir(' Piña ')).toThrow('No encuentro la opción «Piña» entre las de este producto.');
    expect(pedir('Mediana')).toThrow(/^Falta elegir: Primera, Segunda\. Pregúntaselo al cliente/);
  });

  test('writes options and removals in one note', () => {
    const pizza = mitades();
    // Text in brackets is split off as a part of its own. A half that fits both steps takes the
    // first, and what matches no option, such as Piña, is handed back in `resto` instead of being
    // refused.
    expect(
      separarOpcionesDeNotas(db, pizza.id, 'Grande, mitad Pollo (sin cebolla), sin aceitunas, Piña'),
    ).toEqual({
      selecciones: [opcion(pizza, 'Tamaño', 'Grande'), opcion(pizza, 'Primera', '1/2 Pollo')],
      resto: ['sin cebolla', 'sin aceitunas', 'Piña'],
    });
  });

  test('a removal of something that the dish does not have warns, or refuses without anyone to warn', () => {
    const avisos: AvisoSin[] = [];
    // Removals are gathered from `sin` and from the note, including the one in brackets. Bacón is
    // an ingredient of the burger, so only piña and huevo are reported.
    const linea = { sin: ['sin piña'], notas: 'bien hecha (sin huevo), Sin bacón.' };
    precioYNotasDeLinea(db, carta.hamburguesa, linea, { validarSin: true, avisos });
    expect(avisos.map((aviso) => textoAvisoSin(aviso))).toEqual([
      '«piña», «huevo» no son ingredientes de lo que ha pedido (Hamburguesa). El pedido se ha registrado igualmente con ese «sin»: revisa con el cliente. Lleva: queso, bacón, cebolla.',
    ]);
    // Without an `avisos` list the same check throws, here with the singular wording.
    expect(() => precioYNotasDeLinea(db, carta.hamburguesa, { sin: 'huevo' }, { validarSin: true })).toThrow(
      '«huevo» no es un ingrediente de lo que ha pedido (Hamburguesa), así que no se puede quitar. Díselo al cliente. Lleva:',
    );
  });
});

describe('the detail of a line', () => {
  test('is rebuilt from the note where none was stored, and its removals always come from the note', () => {
    const grande = producto(
      'Burger',
      900,
      [{ nombre: 'Tamaño', opciones: [{ texto: 'Grande', suplemento: 150 }] }],
      {
        ingredientes: ['Bacón', 'Cebolla'],
      },
    );
    const notas = 'Grande, sin CEBOLLA, doble extra bacón +2,40 €, bien hecho';
    // The stored detail is broken JSON on purpose: it must count as absent and not make the read
    // fail.
    const linea = { producto_id: grande.id, notas, detalle_json: '{roto' };
    const detalle = detalleDeLinea(db, linea);
    // The note's total of 2,40 € for a double extra becomes a unit price of 1.2 with quantity 2.
    // Removals and extras are tied to ingredient ids.
    expect(detalle).toMatchObject({
      opciones: [{ texto: 'Grande', suplemento: 1.5 }],
      sin: [expect.stringMatching(/^i\d+$/)],
      extras: [
        { texto: 'extra bacón', precio: 1.2, cantidad: 2, ingrediente_id: expect.stringMatching(/^i\d+$/) },
      ],
    });
    // This stored detail has extras only. It wins over the note for those, no options are added
    // from "Grande", and the removals still come from the note.
    const guardado = JSON.stringify({ extras: [{ texto: 'Bacón', precio: 1, cantidad: 1 }] });
    expect(detalleDeLinea(db, { ...linea, detalle_json: guardado })).toEqual({
      sin: detalle.sin,
      extras: [{ texto: 'Bacón', precio: 1, cantidad: 1 }],
    });
  });

  test('tells which parts of the note were chosen in an extras step, and which in another', () => {
    // Lomo is offered both as the meat and as an extra, so its text alone cannot tell which step
    // it came from.
    const textos = (...lista: string[]) => lista.map((texto) => ({ texto }));
    const completo = producto('Completo', 700, [
      { nombre: 'Elige tu carne', opciones: textos('Lomo', 'Pollo') },
      {
        nombre: '¿Algún extra?',
        obligatorio: false,
        max_selecciones: 3,
        opciones: textos('Bacón', 'Lomo', 'Huevo'),
      },
      { nombre: '¿Quieres modificar algo?', obligatorio: false, opciones: textos('Pan más hecho') },
    ]);
    const selecciones = ids(
      completo,
      ['Elige tu carne', 'Lomo'],
      ['¿Algún extra?', 'Bacón'],
      ['¿Algún extra?', 'Bacón'],
      ['¿Algún extra?', 'Lomo'],
    );
    const { notas, detalle } = precioYNotasDeLinea(db, completo, { selecciones, notas: 'sin lechuga' });
    const linea = { producto_id: completo.id, notas, detalle_json: JSON.stringify(detalle) };
    expect(notas).toBe('Lomo, Bacón x2, Lomo, sin lechuga');
    const partesDePasos = crearPartesDePasos(db, [linea.producto_id]);
    // The numbers are positions in the note, counted from zero: the first Lomo is the meat, while
    // Bacón x2 and the second Lomo are extras.
    expect(partesDePasos(linea)).toEqual({ partes_extra: [1, 2], partes_elegidas: [0] });
    // Without the detail Lomo is ambiguous and is left out of both lists. Bacón exists only in the
    // extras step, so it is still recognised.
    expect(partesDePasos({ ...linea, detalle_json: null })).toEqual({
      partes_extra: [1],
      partes_elegidas: [],
    });
  });
});
