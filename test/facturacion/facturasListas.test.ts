/*
 * Checks how invoices are found, summed, exported and bundled, against four that are set up afresh
 * for each test. They cover the states that matter for totals: two in force, one cancelled and one
 * replaced by a full invoice, so sums in force come to 17,00 € wherever they appear. The
 * spreadsheet is read back with unzip and xmllint and the bundles through their PDF text, so the
 * results are judged by tools other than the code that wrote them.
 */
import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import type { FacturaCompleta } from '../../comun/tipos/factura.ts';
import { abrirEnCadaPrueba, ana, local } from '../elenco/escena.ts';
import { EMPRESA, hacer, leer, numero, rastro, rechazo, venta } from '../elenco/facturacion.ts';
import { paginasDe } from '../elenco/pdf.ts';

abrirEnCadaPrueba();

/** In force, cancelled, and replaced by the full one; all of 8,50 €. */
let a1: FacturaCompleta;
let a2: FacturaCompleta;
let a3: FacturaCompleta;
let f1: FacturaCompleta;

beforeEach(async () => {
  // The sales are awaited one after another, which gives them numbers 1, 2 and 3. These objects
  // keep the state at the moment of sale, so after the changes below only their ids and numbers
  // are relied on.
  [a1, a2, a3] = [await venta(), await venta(), await venta()];
  // The control character is not allowed in XML, so the spreadsheet has to drop it from the
  // reason.
  await hacer('anular', a2, { motivo: 'Error\u0007 de mesa' });
  f1 = await hacer('completa', a3, { cliente: EMPRESA });
  await hacer('editar', a1, { forma_pago: 'tarjeta' });
  // An old date puts this invoice last in the list and apart from the rest in date ranges.
  local.db.sql.run`UPDATE fact_facturas SET fecha = '2020-11-22' WHERE id = ${a1.id}`;
});

test('the list filters, pages and sums', async () => {
  local.db.sql.run`UPDATE pedidos SET numero_dia = 987 WHERE id = ${a2.pedido_id}`;
  // Within the same day series A comes before F, with the higher number first. Simplified means in
  // force, so the cancelled and replaced ones are left out, and the end date is inclusive. Series
  // and customer match regardless of case, and the quoted SQL is searched for as plain text,
  // finding nothing.
  for (const [consulta, esperadas] of [
    ['', [a3, a2, f1, a1]],
    ['tipo=simplificada', [a1]],
    ['tipo=anulada', [a2]],
    ['tipo=modificada', [a3]],
    ['serie=a&forma_pago=efectivo', [a3, a2]],
    ['hasta=2020-11-22', [a1]],
    ['desde=2020-11-23&estado=emitida', [f1]],
    ['cliente=hijos', [f1]],
    ['q=B1234', [f1]],
    [`q=${numero(3)}`, [a3]],
    ['q=987', [a2]],
    ["q=' OR 1=1 --", []],
    [`ids=${a1.id}&ids=${f1.id}`, [f1, a1]],
  ] as const) {
    expect(await ana.lograr('GET', `/api/facturas?${consulta}`), consulta).toMatchObject({
      total: esperadas.length,
      facturas: esperadas.map(({ id }) => ({ id })),
    });
  }
  // The total counts all matches, not the page, which here holds the second and third of the four.
  expect(await ana.lograr('GET', '/api/facturas?limit=2&offset=1')).toMatchObject({
    total: 4,
    facturas: [{ pedido_numero: 987 }, { rectifica_numero: numero(3) }],
  });
  expect(await leer('seleccion?tipo=anulada')).toEqual({
    facturas: [{ id: a2.id, numero_texto: numero(2), total: 0, estado: 'anulada' }],
  });
  // Only the full invoice counts for today and this month: one is dated 2020, one is cancelled and
  // one replaced. The period adds the 2020 one, 850 + 850 = 1700 cents, and reports the cancelled
  // amount apart.
  expect(await leer('resumen?desde=2020-01-01')).toMatchObject({
    hoy: { n: 1, total: 850 },
    mes: { n: 1, total: 850 },
    periodo: { facturado: { n: 2, total: 1700 }, anuladas: { n: 1, total: 850 }, modificadas: 1 },
  });
});

test('the spreadsheet opens with other tools, and adds up what is in force', async () => {
  // The limit belongs to the paged list; the export ignores it and still writes the four rows.
  const respuesta = await fetch(`${local.url}/api/facturas/exportar?desde=2020-01-01&limit=1`);
  expect(respuesta.headers.get('content-disposition')).toBe(
    'attachment; filename="facturas_2020-01-01_a_hoy.xlsx"',
  );
  const archivo = join(local.carpeta, 'facturas.xlsx');
  writeFileSync(archivo, await respuesta.bytes());
  execFileSync('unzip', ['-tq', archivo]);
  const xml = execFileSync('unzip', ['-p', archivo, 'xl/worksheets/sheet1.xml'], { encoding: 'utf8' });
  // Finds a cell by its reference whatever its namespace. A missing cell gives an empty string,
  // just as a blank one does.
  const celda = (ref: string) =>
    execFileSync('xmllint', ['--xpath', `string(//*[@r="${ref}"])`, '-'], {
      input: xml,
      encoding: 'utf8',
    }).trim();
  // Rows run from oldest to newest. 44157 is the spreadsheet's day number for 22 November 2020.
  // The cancelled row has 0 in J and its former 8.5 in K, and the total in row 7 stays outside the
  // filter range.
  const esperadas = {
    A1: 'Fecha',
    A2: '44157',
    J2: '8.5',
    K2: '',
    J3: '0',
    K3: '8.5',
    P3: 'Error de mesa',
    E4: 'Modificada (sustituida por otra)',
    O4: numero(1, 'F'),
    F5: 'Peña & Hijos <SL>',
    A7: 'TOTAL de las facturas en vigor (emitidas): 2',
    J7: '17',
  };
  expect(Object.fromEntries(Object.keys(esperadas).map((ref) => [ref, celda(ref)]))).toEqual(esperadas);
  expect(xml).toContain('<autoFilter ref="A1:P5"/>');
});

const empaquetar = async (cuerpo: object) => {
  const paquete = await ana.lograr('POST', '/api/facturas/paquete', cuerpo);
  return { ...paquete, paginas: paginasDe(Buffer.from(paquete.pdf_base64, 'base64')) };
};

test('whole invoices go into one PDF by date, with their message and their trail', async () => {
  // The ids are out of order and one is repeated: the bundle sorts them by date and counts three.
  // The spaces around the address are trimmed.
  const paquete = await empaquetar({
    ids: [f1.id, a2.id, a1.id, f1.id],
    canal: 'email',
    destino: ' gestor@ejemplo.es ',
  });
  expect(paquete).toMatchObject({
    nombre: `Facturas_2020-11-22_a_${f1.fecha}.pdf`,
    cuantas: 3,
    texto: expect.stringMatching(/en PDF 3 facturas del 22\/11\/2020 al .*en vigor: 17,00 €\./),
    enlace: expect.stringMatching(/^mailto:gestor@ejemplo\.es\?subject=3%20facturas/),
    paginas: [a1, a2, f1].map(({ numero_texto }) => expect.stringContaining(numero_texto)),
  });
  expect((await rastro(a2)).at(-1)).toBe('enviar: email (3 en juntas)');
  // Email may go without an address, leaving the recipient blank in the link, and such a sending
  // adds nothing to the remembered destinations.
  expect((await empaquetar({ ids: [a1.id], canal: 'email' })).enlace).toMatch(/^mailto:\?subject=/);
  expect(await leer('destinos')).toMatchObject({ destinos: [{ destino: 'gestor@ejemplo.es' }] });
});

test('a summary says what it covers and what it leaves out, and comes to the same total in every grouping', async () => {
  for (const [agrupar, fila] of [
    ['factura', `${numero(3)} +Modificada +Efectivo +0,00 €`],
    ['dia', '22/11/2020 +1 .* 8,50 €'],
    ['mes', 'noviembre 2020 +1 .* 8,50 €'],
  ] as const) {
    // The cancelled invoice is missing on purpose, so the numbering shows a gap and the summary
    // warns of one left out. VAT is rounded per invoice: 7,73 × 2 = 15,46 €, while splitting 17,00
    // € at once would give 15,45 €.
    const { enlace, paginas } = await empaquetar({ ids: [f1.id, a3.id, a1.id], formato: 'resumen', agrupar });
    expect(enlace).toBeNull();
    for (const texto of [
      fila,
      '3 factura\\(s\\): 2 en vigor, 1 modificada\\(s\\) \\(no suman\\)',
      `Numeración incluida: ${numero(1)}, 00003 · ${numero(1, 'F')}`,
      'NO incluye 1 factura',
      'TOTAL .* 15,46 € +1,54 € +17,00 €',
      '10 % +15,46 € +1,54 € +17,00 €',
      'Efectivo +1 +8,50 €\\s+Tarjeta +1 +8,50 €',
    ]) {
      expect(paginas[0]).toMatch(new RegExp(texto));
    }
  }
  // With all four chosen, the gap closes into a range and the warning becomes a statement that
  // none is missing.
  const { paginas } = await empaquetar({ ids: [a3.id, a1.id, a2.id, f1.id], formato: 'resumen' });
  expect(paginas[0]).toMatch(new RegExp(`${numero(1)} a 00003 · .*\\s+Incluye todas las facturas`));
  expect((await rastro(a2)).at(-1)).toBe('imprimir: PDF (4 en resumen)');
});

test('a bundle that is refused leaves no trail', async () => {
  const ids = [a3.id];
  // The limit is checked before the ids are looked up, so 501 mostly unknown ids give 400 and not
  // 404. In the last case one good id is not enough: nothing is noted on it either.
  for (const [cuerpo, porque] of [
    [{ ids: [0, 'x'] }, '400 No has elegido ninguna'],
    [{ ids, formato: 'zip' }, '400 Elige qué enviar'],
    [{ ids, agrupar: 'año' }, '400 El resumen se agrupa'],
    [
      { ids: Array.from({ length: 501 }, (_, i) => i + 1) },
      '400 Como mucho 500 facturas enteras en un PDF (has elegido 501)',
    ],
    [{ ids, canal: 'fax' }, '400 El canal de envío'],
    [{ ids, canal: 'email', destino: 'nadie' }, '400 El email no es válido'],
    [{ ids, canal: 'whatsapp' }, '400 Escribe el teléfono'],
    [{ ids: [a3.id, 999] }, '404 No existe la factura'],
  ] as const) {
    expect(await rechazo('paquete', cuerpo)).toContain(porque);
  }
  expect(await rastro(a3)).toEqual(['emitir']);
});
