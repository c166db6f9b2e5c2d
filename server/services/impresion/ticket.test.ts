/*
 * Checks the customer ticket from order to paper. A small order built by `pedido` goes through
 * datosDePedido, which works out the values, and sustituirDatos, which puts them into a template;
 * for the printer, construirTicketEscPos makes bytes that leerPapel reads back into lines.
 * Expected tickets are written out in full, so a shifted column or a lost format mark fails.
 * Further tests take the wrapping and encoding of text by themselves, and the last ones follow the
 * template file on disk in a temporary folder. Prices are whole cents throughout.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import type { LineaAnulada, LineaPedido, PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import { leerPapel } from '../../../test/elenco/papel.ts';
import { sha256De } from '../../utils/huella.ts';
import { elegirRutaPlantilla, leerPlantilla } from './archivoPlantilla.ts';
import { datosDePedido } from './datosDeTicket.ts';
import * as escpos from './escpos.ts';
import { PLANTILLA_POR_DEFECTO, PLANTILLAS_POR_DEFECTO_ANTERIORES } from './plantillasPorDefecto.ts';
import { construirTicketEscPos, sustituirDatos } from './plantillaTicket.ts';

/**
 * The address is printed in two lines, parted at its comma, which moves every later line number of
 * the ticket down by one. There is no `emisor` here; tests that need the company add it.
 */
const BAR = { nombreLocal: 'Bar Ejemplo', nif: 'B00000000', direccionLocal: 'Calle Mayor 1, Pueblo Nuevo' };

type Linea = Partial<LineaPedido> & { producto_nombre: string; precio_unitario: number };
type Datos = Partial<Omit<PedidoCompleto, 'items' | 'cliente'>> & {
  items?: Linea[];
  cliente?: { nombre: string; telefono: string };
};

/**
 * Completes an order from the few fields that a test cares about. The total is the sum of its
 * lines in cents, and since `datos` is spread after it, a test may set its own. The cast is needed
 * because many fields of a real order are left out.
 */
function pedido({ items = [], ...datos }: Datos): PedidoCompleto {
  const lineas = items.map((linea) => ({ cantidad: 1, notas: null, precio_sin_dto: null, ...linea }));
  return {
    id: 90,
    numero_dia: 12,
    tipo: 'mesa',
    created_at: '2026-09-25 19:05:00',
    total: lineas.reduce((suma, { cantidad, precio_unitario }) => suma + cantidad * precio_unitario, 0),
    items_anulados: [],
    ...datos,
    items: lineas,
  } as unknown as PedidoCompleto;
}

/**
 * The values in `datos` win over those of BAR, so a test can add an invoice or a company without
 * repeating the restaurant.
 */
const texto = (de: PedidoCompleto, plantilla = PLANTILLA_POR_DEFECTO, datos = {}): string =>
  sustituirDatos(plantilla, datosDePedido(de, { ...BAR, ...datos }));

test('a table order fills the default template', () => {
  // The notes cover three cases at once: the size goes beside the name, an extra loses its price,
  // and a bracket inside a modification turns into a dash so that brackets do not nest.
  const mesa = pedido({
    mesa_numero: '4',
    items: [
      {
        producto_nombre: 'Pizza Margarita',
        cantidad: 2,
        precio_unitario: 850,
        notas: 'Grande, extra bacón +1,20 €, sin orégano (1/2 Barbacoa)',
      },
      { producto_nombre: 'Agua', precio_unitario: 150 },
      { producto_nombre: 'Tarta de queso', precio_unitario: 500 },
    ],
  });
  // Prices include VAT: 23,50 / 1,10 gives a base of 21,36 and leaves 2,14. Invoice, pager, waiter
  // and customer have no data, so their lines go; the waiter's line held [/CENTRAR], which moves
  // to the front of the rule below. `{{qr}}` stays, as only the bytes can replace it.
  expect(texto(mesa)).toBe(`[CENTRAR][NEGRITA]Bar Ejemplo[/NEGRITA]
B00000000
Calle Mayor 1
Pueblo Nuevo

Pedido Nº [NEGRITA][GRANDE]12[/GRANDE][/NEGRITA]
[NEGRITA]MESA 4[/NEGRITA]
25/09/2026 21:05
[/CENTRAR]------------------------------------------------
Cant Descripción                  Precio   Total
------------------------------------------------
  2 Pizza Margarita (Grande)       8,50   17,00
     (extra bacón) (sin orégano
     - 1/2 Barbacoa)
  1 Agua                           1,50    1,50
  1 Tarta de queso                 5,00    5,00
================================================
[GRANDE]TOTAL            23,50 €[/GRANDE]
Base imponible                           21,36 €
IVA 10 %                                  2,14 €

[CENTRAR]{{qr}}[/CENTRAR]

[CENTRAR]Gracias por su pedido
`);
});

// The company goes in above the tax id and after the marks that open that line, so it takes their
// format. The third template has no tax id line, hence no place for the company, and stays as it
// is.
test.each([
  ['[CENTRAR]{{local}}\n{{nif}}', '[CENTRAR]Bar Ejemplo\nPeña y Hijos SL\nB00000000'],
  [
    '{{local}}\n[CENTRAR][NEGRITA]NIF: {{nif}}',
    'Bar Ejemplo\n[CENTRAR][NEGRITA]Peña y Hijos SL\nNIF: B00000000',
  ],
  ['{{local}}', 'Bar Ejemplo'],
])('a company with another name than its restaurant stands over its tax id: %j', (plantilla, ticket) => {
  expect(texto(pedido({}), plantilla, { emisor: 'Peña y Hijos SL' })).toBe(ticket);
  // Without a company the same templates must give the same ticket less that one line.
  expect(texto(pedido({}), plantilla)).toBe(ticket.replace('Peña y Hijos SL\n', ''));
});

test('a template into which somebody typed the company does not name it twice', () => {
  // Only letters and digits are compared, in lower case: the typed 'Peña y Hijos, S. L.' and the
  // given 'PEÑA Y HIJOS SL' both become 'peñayhijossl'.
  const plantilla = '{{local}}\n[NEGRITA]Peña y Hijos, S. L.[/NEGRITA]\n{{nif}}';
  expect(texto(pedido({}), plantilla, { emisor: 'PEÑA Y HIJOS SL' })).toBe(
    'Bar Ejemplo\n[NEGRITA]Peña y Hijos, S. L.[/NEGRITA]\nB00000000',
  );
});

test('a delivery shows its customer, its charges and each VAT rate', () => {
  // One line at 21 % and three without a rate, which count as 10 %. The notes of a 'Coste extra'
  // take the place of its name, with 'Extra: ' before it except for the bag.
  const reparto = pedido({
    tipo: 'delivery',
    avisador: 5,
    camarero_nombre: 'Eva',
    cliente: { nombre: 'Oficina Norte', telefono: '600 000 000' },
    direccion: 'Avenida de la Estación 25, 3º B, portal izquierdo',
    items: [
      { producto_nombre: 'Pizza Barbacoa', precio_unitario: 1100 },
      { producto_nombre: 'Cerveza', precio_unitario: 250, producto_iva_porcentaje: 21 },
      { producto_nombre: 'Coste extra', precio_unitario: 15, notas: 'Bolsa de plástico' },
      { producto_nombre: 'Coste extra', precio_unitario: 150, notas: 'Vajilla' },
    ],
  });
  const factura = { factura: 'A-2026-00003', facturaEtiqueta: 'Factura simplificada' };
  const lineas = texto(reparto, PLANTILLA_POR_DEFECTO, factura).split('\n');
  expect(lineas.slice(5, 15)).toEqual([
    'Pedido Nº [NEGRITA][GRANDE]12[/GRANDE][/NEGRITA]',
    'Factura simplificada A-2026-00003',
    'AV: [NEGRITA][GRANDE]5[/GRANDE][/NEGRITA]',
    '[NEGRITA]DELIVERY[/NEGRITA]',
    '25/09/2026 21:05',
    'Camarero: Eva[/CENTRAR]',
    'Cliente: Oficina Norte',
    'Tel: 600 000 000',
    'Dirección: Avenida de la Estación 25, 3º B,',
    '  portal izquierdo',
  ]);
  // Each rate is worked out on its own sum: 12,65 / 1,10 = 11,50 and 2,50 / 1,21 = 2,07, leaving
  // 1,15 and 0,43 of VAT.
  expect(lineas.slice(18, 28)).toEqual([
    '  1 Pizza Barbacoa                11,00   11,00',
    '  1 Cerveza                        2,50    2,50',
    '  1 Bolsa de plástico              0,15    0,15',
    '  1 Extra: Vajilla                 1,50    1,50',
    '================================================',
    '[GRANDE]TOTAL            15,15 €[/GRANDE]',
    'Base 10 %                                11,50 €',
    'IVA 10 %                                  1,15 €',
    'Base 21 %                                 2,07 €',
    'IVA 21 %                                  0,43 €',
  ]);
  // Placeholders of the older layouts must go on working for edited templates. Blanks inside the
  // braces are allowed, but case counts: `{{NIF}}` is no known name and stays as written.
  const deLista =
    '{{items}}\n{{iva_porcentaje}} {{ subtotal }} {{iva}} {{total}} {{NIF}}\n{{desglose_iva}}\n';
  // With two rates there is no single percentage, so 'varios' stands in for it, and base and VAT
  // are the sums: 11,50 + 2,07 and 1,15 + 0,43.
  expect(texto(reparto, deLista).split('\n').slice(2)).toEqual([
    'Bolsa de plástico',
    'Extra: Vajilla',
    'varios 13,57 EUR 1,58 EUR 15,15 EUR {{NIF}}',
    'Base 10%: 11,50 EUR - IVA 10%: 1,15 EUR',
    'Base 21%: 2,07 EUR - IVA 21%: 0,43 EUR',
    '',
  ]);
});

test('the staff discount shows under menu prices, and a reprint shows what was voided', () => {
  // The lines carry the price already reduced, 6,00 + 1,20 = 7,20, and beside it the menu price,
  // 10,00 + 2,00 = 12,00. The discount shown is the difference, 4,80.
  const consumo = pedido({
    descuento_personal: 40,
    items: [
      { producto_nombre: 'Pizza', precio_unitario: 600, precio_sin_dto: 1000 },
      { producto_nombre: 'Agua', precio_unitario: 120, precio_sin_dto: 200 },
    ],
    items_anulados: [{ producto_nombre: 'Tarta', cantidad: 1, notas: 'Helada' } as LineaAnulada],
  });
  const tabla = '{{tabla_items}}\n{{total}}';
  const descuento = [
    '-'.repeat(48),
    'Subtotal                                 12,00 €',
    'Consumo personal -40 %                   -4,80 €',
    '7,20 EUR',
  ];
  const filas = [
    '  1 Pizza                         10,00   10,00',
    '  1 Agua                           2,00    2,00',
  ];
  expect(texto(consumo, tabla).split('\n')).toEqual([...filas, ...descuento]);
  // The voided line comes after the others and before the discount, without a price, and changes
  // no sum. Without `conAnulados` it does not appear at all.
  expect(texto(consumo, tabla, { conAnulados: true }).split('\n')).toEqual([
    ...filas,
    `  1 Tarta (Helada)${' '.repeat(14)}${'ANULADO'.padStart(15)}`,
    ...descuento,
  ]);
});

test('a line of five figures stays within the paper', () => {
  const boda = pedido({
    items: [{ producto_nombre: 'Banquete de boda Ana y Luis', precio_unitario: 1_200_000 }],
  });
  // The amounts keep their right edge and one blank between them; the name gives way and wraps.
  expect(texto(boda, '{{tabla_items}}').split('\n')).toEqual([
    '  1 Banquete de boda Ana y     12000,00 12000,00',
    '     Luis',
  ]);
});

test('the bytes keep the large letter to the end of its line and print euros from their own table', () => {
  const comida = pedido({ items: [{ producto_nombre: 'Café', precio_unitario: 150 }] });
  const bytes = construirTicketEscPos(comida, { ...BAR, qrUrl: 'http://bar/pago/90', avisoPago: 'Pago' });
  const papel = leerPapel(bytes);
  expect(papel).toMatchObject({ qr: ['http://bar/pago/90'], cortes: 1 });
  // The large total has 24 characters and fills the 48 columns, as each takes two.
  expect(papel.renglones.find(({ texto: t }) => t.startsWith('TOTAL'))).toEqual({
    texto: 'TOTAL             1,50 €',
    centrado: false,
    negrita: false,
    grande: true,
    ancho: 48,
  });
  // The order number and the total, the two large places of the default template.
  expect(papel.renglones.filter(({ grande }) => grande)).toHaveLength(2);
  const EURO_Y_SALTO = '1b7413d51b74020a1d2100';
  // The line feed has to stand between the euro sign and the end of the large letter; the other
  // way round, the feed would take the normal height.
  expect(bytes.toString('hex')).toContain(EURO_Y_SALTO);
  // Without a link the marker is dropped from the bytes as well, not printed as text.
  expect(leerPapel(construirTicketEscPos(comida, BAR)).qr).toEqual([]);
});

test('text wraps without parting a modification that fits on a line', () => {
  // A modification moves whole to the next line if it fits there, and is parted at its blanks only
  // when it is wider than the paper. A word of 28 letters at width 20 breaks after 18, because the
  // indent takes two. `primera` indents the first line, `sangria` the rest, and blank text gives
  // no lines.
  const casos: [texto: string, ancho: number, opciones: object, lineas: string[]][] = [
    [
      'x2 Hamburguesa doble (Sin cebolla) (Sin pepinillos)',
      28,
      { sangria: '  ' },
      ['x2 Hamburguesa doble', '  (Sin cebolla)', '  (Sin pepinillos)'],
    ],
    [
      'Ensalada (extra queso de cabra +1,60 €)',
      20,
      { sangria: '  ' },
      ['Ensalada (extra', '  queso de cabra', '  +1,60 €)'],
    ],
    [
      'Pedido ABCDEFGHIJKLMNOPQRSTUVWXYZAB',
      20,
      { sangria: '  ' },
      ['Pedido', '  ABCDEFGHIJKLMNOPQR', '  STUVWXYZAB'],
    ],
    ['Bocadillo (Sin tomate)', 30, { primera: '  ', sangria: '      ' }, ['  Bocadillo (Sin tomate)']],
    ['   ', 20, {}, []],
  ];
  for (const [entero, ancho, opciones, lineas] of casos) {
    expect(escpos.envolver(entero, ancho, opciones), entero).toEqual(lineas);
  }
});

test('text reaches the printer in its own table, and never as a command', () => {
  // A character that the printer has no place for becomes '?', and the escape character is
  // dropped, so the 'p0' after it prints as plain letters. Curly quotes, long dashes and the
  // ellipsis turn into their plain forms.
  const casos: [texto: string, hex: string][] = [
    ['áéíóúñÑªº', 'a082a1a2a3a4a5a6a7'],
    ['5 €\n', '35201b7413d51b74020a'],
    ['→\u001bp0', '3f7030'],
    ['L’H “a” – b…', Buffer.from('L\'H "a" - b...').toString('hex')],
  ];
  for (const [escrito, hex] of casos) expect(escpos.texto(escrito).toString('hex'), escrito).toBe(hex);
  // The distance travels in one byte, so it is rounded and held between 0 and 255.
  expect([20, -3, 300, 7.5].map((puntos) => escpos.avanzarPuntos(puntos)[2])).toEqual([20, 0, 255, 8]);
});

const carpeta = mkdtempSync(join(tmpdir(), 'plantilla-'));
// Runs after every test while the folder is made only once, so by the time the template tests run
// it is gone, and leerPlantilla has to create the whole path. `force` lets the removal pass when
// there is nothing to remove.
afterEach(() => rmSync(carpeta, { recursive: true, force: true }));

test('no text that restaurants have on disk as their default is forgotten, and the repository has the present one', () => {
  // Former texts first, the present one last. When the default changes and its old text joins the
  // end of the former ones, these six prints stay as they are and a seventh follows.
  const huellas = [...PLANTILLAS_POR_DEFECTO_ANTERIORES, PLANTILLA_POR_DEFECTO].map((texto) =>
    sha256De(texto).slice(0, 8),
  );
  // Only add: whoever has one of these would keep it for ever.
  expect(huellas).toEqual(['22aeab80', '1c3f3ab6', '9890ee41', '85dde699', '1a794625', '14c21e69']);
  expect(readFileSync(join(import.meta.dirname, '../../../ticket-plantilla.txt'), 'utf8')).toBe(
    PLANTILLA_POR_DEFECTO,
  );
});

test('the template is created, follows the default until someone edits it, and then stays', () => {
  const archivo = join(carpeta, 'datos', 'ticket-plantilla.txt');
  expect(leerPlantilla(archivo)).toBe(PLANTILLA_POR_DEFECTO);
  expect(readFileSync(archivo, 'utf8')).toBe(PLANTILLA_POR_DEFECTO);
  for (const anterior of PLANTILLAS_POR_DEFECTO_ANTERIORES) {
    // Windows line ends must not make an untouched default look edited.
    writeFileSync(archivo, anterior.replaceAll('\n', '\r\n'));
    expect(leerPlantilla(archivo)).toBe(PLANTILLA_POR_DEFECTO);
    expect(readFileSync(archivo, 'utf8')).toBe(PLANTILLA_POR_DEFECTO);
  }
  const editada = PLANTILLA_POR_DEFECTO.replace('Gracias por su pedido', 'Vuelva pronto');
  // A byte order mark, as some editors add, is left out of the text returned but stays in the
  // file: an edited template is not written to.
  for (const marca of ['', '\uFEFF']) {
    writeFileSync(archivo, marca + editada);
    expect(leerPlantilla(archivo)).toBe(editada);
    expect(readFileSync(archivo, 'utf8')).toBe(marca + editada);
  }
  expect(elegirRutaPlantilla({ carpetaDatos: '/datos', instalado: true })).toBe(
    join('/datos', 'ticket-plantilla.txt'),
  );
  expect(elegirRutaPlantilla({ carpetaDatos: '/datos' })).not.toContain('/datos/');
});
