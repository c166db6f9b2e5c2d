/*
 * Drives invoice documents end to end through the local server's HTTP API: the A4 PDF, the thermal
 * ticket, saved files, messages to customers and remembered destinations. A test usually makes a
 * sale, turns it into the kind of invoice it needs, asks for an output, then reads the text back
 * from the PDF or the paper and compares the invoice's trail. Database, folder and printers come
 * from the shared scene, while the viewer is a mock that outlives a single test. Amounts go in as
 * cents and come out as euros with a decimal comma.
 */
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { TrabajoImpresion } from '../../comun/tipos/puente.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import { abrirEnCadaPrueba, ana, imprenta, local, reabrir } from '../elenco/escena.ts';
import { EMPRESA, hacer, leer, linea, numero, rastro, rechazo, venta } from '../elenco/facturacion.ts';
import { leerPapel } from '../elenco/papel.ts';
import { paginasDe } from '../elenco/pdf.ts';
import { emparejar } from '../elenco/terminales.ts';
import { abrirCentral } from '../terceros/central.ts';

/**
 * Takes the place of the program that opens files, so no viewer starts. It is created once for the
 * module, so its recorded calls carry over between tests unless cleared.
 */
const abrirArchivo = vi.fn<(ruta: string) => Promise<void>>();
abrirEnCadaPrueba({ abrirArchivo });

beforeEach(() => {
  // Node takes the home and temporary folders from these variables, two used on POSIX and two on
  // Windows. Pointing them at the test's folder keeps saved PDFs out of the real user's documents.
  for (const variable of ['HOME', 'USERPROFILE', 'TMPDIR', 'TEMP']) vi.stubEnv(variable, local.carpeta);
  const emisor = { nombre: 'Casa Pepa', nif: '12345678Z', direccion: 'Plaza Nueva 3', telefono: '975000000' };
  for (const [dato, valor] of Object.entries(emisor)) setConfig(local.db, `fact_emisor_${dato}`, valor);
  setConfig(local.db, 'fact_pie', 'Gracias por su visita');
});
afterEach(() => void vi.unstubAllEnvs());

/** A full invoice of two VAT rates, rectified. */
async function rectificada() {
  const completa = await hacer('completa', await venta(), { cliente: EMPRESA });
  // Must be set before the edit below: with it the edit issues a new invoice in series R, whereas
  // without it an edit changes the invoice in place, as the list tests rely on.
  setConfig(local.db, 'fact_modo_verifactu', 'si');
  // Prices include VAT. The first line is 1.5 × 1000 − 400 = 1100 cents, so 10,00 € base plus 1,00
  // € VAT at 10 %. The second, 12345,50 € at 21 %, splits into 10202,89 and 2142,61. Together they
  // make 12356,50 €, which is 12348,00 € more than the original 8,50 €.
  const lineas = [
    { ...linea(1000, 'Chuletón de vaca vieja (al punto, sin sal)'), cantidad: 1.5, descuento: 400 },
    linea(1_234_550, 'Barrica', 21),
  ];
  return {
    completa,
    nueva: await hacer('editar', completa, { lineas, nota: '', motivo: 'Faltaba el vino' }),
  };
}

test('the A4 invoice says all that an invoice must, and each view leaves a trail', async () => {
  const { nueva } = await rectificada();
  const respuesta = await fetch(`${local.url}/api/facturas/${nueva.id}/pdf`);
  expect(respuesta.headers.get('content-disposition')).toBe(`inline; filename="${numero(1, 'R')}.pdf"`);
  // Everything must fit on one page, hence the empty rest.
  const [pagina, ...otras] = paginasDe(await respuesta.bytes());
  expect(otras).toEqual([]);
  for (const texto of [
    /Casa Pepa +FACTURA RECTIFICATIVA/,
    /NIF: 12345678Z/,
    new RegExp(`Rectifica a la factura ${numero(1, 'F')} \\(Faltaba el vino\\)`),
    /Diferencia respecto a la original: \+12348,00 €/,
    /Peña & Hijos <SL>\s+NIF: B12345674\s+Calle Mayor 1\s+42001 Soria/,
    /sin sal\) +1,5 +10,00 € +-4,00 € +10 % +11,00 €/,
    /21 % +10202,89 € +2142,61 € +12345,50 €/,
    /TOTAL: 12356,50 €\s+Forma de pago: Efectivo\s+Gracias por su visita/,
  ]) {
    expect(pagina).toMatch(texto);
  }
  // The query parameter only changes the disposition from inline to attachment, but the trail
  // tells the two apart.
  const descarga = await ana.get(`/api/facturas/${nueva.id}/pdf?descargar=1`);
  expect(descarga.cabeceras.get('content-disposition')).toMatch(/^attachment/);
  // The first entry dates from before the two requests and is dropped. The view made with a bare
  // fetch is noted just like the one made through the client.
  expect((await rastro(nueva)).slice(1)).toEqual(['imprimir: ver PDF', 'imprimir: descarga PDF']);
  expect((await ana.get('/api/facturas/999/pdf')).status).toBe(404);
});

test('«ANULADA» lies across every page of a cancelled invoice, and of no other', async () => {
  const [larga, siguiente] = [await venta(), await venta()];
  // Sixty lines of 1,00 € are enough to spill each invoice onto a second page, so the bundle has
  // four pages.
  const lineas = Array.from({ length: 60 }, (_, i) => linea(100, `Tapa ${i + 1}`));
  await hacer('editar', larga, { lineas });
  await hacer('editar', siguiente, { lineas });
  await hacer('anular', larga, { motivo: 'Error' });
  const { pdf_base64 } = await ana.lograr('POST', '/api/facturas/paquete', { ids: [larga.id, siguiente.id] });
  const paginas = paginasDe(Buffer.from(pdf_base64, 'base64'), '-raw');
  // Whitespace is removed before comparing because the letters of the mark may be extracted apart.
  // The mark has to come first in the page's text, and the order of the results follows the
  // invoices: two pages cancelled, two not.
  expect(paginas.map((pagina) => pagina.replace(/\s/g, '').startsWith('ANULADA'))).toEqual([
    true,
    true,
    false,
    false,
  ]);
  // The second page of the cancelled invoice repeats the column heading, totals zero and still
  // states the 60 × 1,00 € it was issued for. The s flag lets the pattern run across line breaks.
  expect(paginas[1]).toMatch(/Descripción.*Tapa 60.*TOTAL: 0,00 €\s+Importe de la factura anulada: 60,00 €/s);
});

test('the ticket prints on the ticket printer, and a failure is told and noted', async () => {
  const { completa, nueva } = await rectificada();
  // No printer has been configured yet, so the request fails with the reason, and the same reason
  // has to reach the trail.
  expect(await rechazo(`${nueva.id}/imprimir-ticket`)).toMatch(
    /^502 No se pudo imprimir el ticket: No hay ninguna impresora/,
  );
  expect((await rastro(nueva)).at(-1)).toMatch(/^imprimir: ticket \(no salió: No hay/);

  setConfig(local.db, 'impresora_nombre', 'Barra');
  // Fixes the date so that the snapshot holds on any day. The stored 19:05 prints as 21:05, the
  // two hours between UTC and Spanish summer time. The invoice number keeps its year of issue,
  // which is why that year is masked before comparing.
  local.db.sql.run`UPDATE fact_facturas SET fecha = '2026-07-15', emitida_at = '2026-07-15 19:05:00'`;
  await hacer('imprimir-ticket', nueva);
  await hacer('imprimir-ticket', completa);
  // Outputs come in printing order: the rectifying invoice first, then the one it replaced.
  const [ticket, sustituida] = imprenta.salidas('Barra');
  expect(ticket?.cortes).toBe(1);
  expect(ticket?.texto.replaceAll(`-${nueva.anio}-`, '-AAAA-')).toMatchInlineSnapshot(`
    "               Casa Pepa
                     NIF: 12345678Z
                     Plaza Nueva 3
                     Tel. 975000000
    ------------------------------------------------
                 FACTURA RECTIFICATIVA
                R-AAAA-00001
                    15/07/2026 21:05
                      Pedido n.º 1
    Rectifica a la factura F-AAAA-00001 (Faltaba el
                         vino)
     Diferencia respecto a la original: +12348,00 €
    ------------------------------------------------
    Cliente:
      Peña & Hijos <SL>
      NIF: B12345674
      Calle Mayor 1
      42001 Soria
    ------------------------------------------------
    Cant Descripción                 Precio    Total
     1,5 Chuletón de vaca vieja       10,00    11,00
         (al punto, sin sal)
         Dto. -4,00
       1 Barrica                   12345,50 12345,50
    ------------------------------------------------
    Base 10 %                                10,00 €
    IVA 10 %                                  1,00 €
    Base 21 %                             10202,89 €
    IVA 21 %                               2142,61 €
    TOTAL         12356,50 €
    Forma de pago                           Efectivo

                 Gracias por su visita"
  `);
  // 8,50 € with 10 % VAT included gives 8,50 / 1,10 = 7,73 € of base.
  expect(sustituida?.texto).toMatch(/Base imponible +7,73 €/);
  expect(sustituida?.renglones).toContainEqual(
    expect.objectContaining({ texto: 'MODIFICADA - sustituida por la factura', negrita: true }),
  );
});

test('a terminal gets the ticket on its own printer, and the A4 in its own viewer', async () => {
  const barra = await emparejar(local, await abrirCentral(local), 'Barra');
  const impresora = { imprime_tickets: true, impresora_nombre: 'TM de la barra' };
  await ana.lograr('PUT', `/api/equipos/${barra.equipo}`, impresora);
  const { socket } = await local.pantalla({}, barra.cabeceras);
  const trabajos: TrabajoImpresion[] = [];
  // Plays the terminal's part: it keeps each job it is sent and acknowledges it as done.
  socket.on('impresion:trabajo', (trabajo: TrabajoImpresion, responder: (acuse: unknown) => void) => {
    trabajos.push(trabajo);
    responder({ ok: true });
  });
  // Clears calls left by earlier tests; otherwise the final check that the server's own viewer
  // stayed closed could fail for no reason of this test.
  abrirArchivo.mockClear();
  const { id } = await venta();
  for (const papel of ['ticket', 'a4']) await barra.lograr('POST', `/api/facturas/${id}/imprimir-${papel}`);
  // One job arrives ahead of the two under test, so position 0 is skipped. The payload is decoded
  // from base64, with an empty string when a job brings none.
  const [, ticket, a4] = trabajos.map(({ datos = '', ...trabajo }) => ({
    ...trabajo,
    datos: Buffer.from(datos, 'base64'),
  }));
  expect([ticket, a4]).toMatchObject([
    { tipo: 'imprimir', impresora: 'TM de la barra' },
    { tipo: 'abrir', nombre: numero(1) },
  ]);
  expect(leerPapel(ticket?.datos ?? Buffer.of()).texto).toContain(numero(1));
  expect(paginasDe(a4?.datos ?? Buffer.of())[0]).toContain(numero(1));
  expect(abrirArchivo).not.toHaveBeenCalled();
});

test('a saved PDF replaces its earlier copy but no other file, and the A4 goes to the viewer', async () => {
  const factura = await venta();
  const carpeta = join(local.carpeta, 'Documentos', 'Tavol', 'Facturas', String(factura.anio));
  // A file not written by the program already holds the invoice's natural name, so the PDF has to
  // step aside to the name ending in (2).
  const ajeno = join(carpeta, `${numero(1)}.pdf`);
  mkdirSync(carpeta, { recursive: true });
  writeFileSync(ajeno, 'Mis notas');
  const ruta = join(carpeta, `${numero(1)} (2).pdf`);
  // The second round must return the same path: the program recognises its own earlier copy and
  // overwrites it instead of moving on to (3).
  for (const _ of [1, 2]) expect(await hacer('guardar-pdf', factura)).toEqual({ ok: true, ruta });
  expect(readFileSync(ajeno, 'utf8')).toBe('Mis notas');
  expect(paginasDe(readFileSync(ruta))[0]).toContain('FACTURA SIMPLIFICADA');

  const abierto = await hacer('imprimir-a4', factura);
  expect(abrirArchivo).toHaveBeenLastCalledWith(abierto.ruta);
  expect(paginasDe(readFileSync(abierto.ruta))[0]).toContain(numero(1));
  // Rejects just the next call. The PDF exists by then, but the request still answers 500 and the
  // trail records that it was not opened.
  abrirArchivo.mockRejectedValueOnce(new Error('sin visor'));
  expect(await rechazo(`${factura.id}/imprimir-a4`)).toBe('500 No se pudo abrir el PDF: sin visor');
  expect((await rastro(factura)).slice(-2)).toEqual([
    'imprimir: A4',
    'imprimir: A4 (no se abrió: sin visor)',
  ]);

  // Replaces the folder above the year with an empty file of the same name. Creating the year
  // folder then fails whatever permissions the user running the tests has.
  rmSync(dirname(carpeta), { recursive: true });
  writeFileSync(dirname(carpeta), '');
  expect(await rechazo(`${factura.id}/guardar-pdf`)).toBe(
    `500 Hay un problema con un archivo: no se puede escribir en ${carpeta}.`,
  );
});

test('sending finds the destination, writes the message and never lets an address add a recipient', async () => {
  const sinDatos = await venta();
  // This sale has no customer, so an empty destination has nothing to fall back on. The address
  // with a comma would be two recipients in a mailto link and is refused whole.
  for (const [canal, destino, porque] of [
    ['fax', '', 'El canal de envío'],
    ['email', '', 'No hay un email'],
    ['email', 'a@b.es,c@d.es', 'El email no es válido'],
    ['whatsapp', '', 'No hay un teléfono'],
    ['whatsapp', '123', 'El teléfono no es válido'],
  ]) {
    expect(await rechazo(`${sinDatos.id}/enviar`, { canal, destino })).toContain(`400 ${porque}`);
  }
  const factura = await hacer('completa', sinDatos, { cliente: EMPRESA });
  await hacer('anular', factura, { motivo: 'Error' });
  // With these on the customer's record, an empty destination is filled from there.
  local.db.sql.run`UPDATE clientes SET email = 'ficha@ejemplo.es', telefono = '600 11 22 33'`;
  // In the second address ?, %, & and # are percent-encoded, so bcc stays part of the address and
  // cannot become a header. Phones lose their spaces; a national number gains 34, and a leading 00
  // is dropped, so 0033 6… becomes 336….
  for (const [canal, destino, enlace] of [
    ['email', '', 'mailto:ficha@ejemplo.es?subject='],
    ['email', 'a?bcc=espia%40x.es&z#@b.es', 'mailto:a%3Fbcc=espia%2540x.es%26z%23@b.es?subject='],
    ['whatsapp', '', 'https://wa.me/34600112233?text='],
    ['whatsapp', '0033 6 12 34 56 78', 'https://wa.me/33612345678?text='],
  ] as const) {
    const envio = await hacer('enviar', factura, { canal, destino });
    expect(envio.enlace.slice(0, enlace.length)).toBe(enlace);
    expect(new URL(envio.enlace).searchParams.get(canal === 'email' ? 'body' : 'text')).toBe(envio.texto);
    expect(envio.texto).toMatch(
      new RegExp(`la factura ${numero(1, 'F')} del [\\d/]+, por 8,50 € \\(Efectivo\\)\\.`),
    );
    // The path and the base64 text in the answer must be the same PDF, byte for byte.
    expect(readFileSync(envio.ruta_pdf, 'base64')).toBe(envio.pdf_base64);
  }
});

test('destinations are remembered once each, and an older base starts them from its trail, once', async () => {
  const factura = await venta();
  // The two spellings differ only in case, so they count as one destination used twice, shown as
  // last written.
  for (const destino of ['ana@ejemplo.es', 'Ana@Ejemplo.es'])
    await hacer('enviar', factura, { canal: 'email', destino });
  await ana.lograr('POST', '/api/facturas/paquete', {
    ids: [factura.id],
    canal: 'whatsapp',
    destino: '600112233',
  });
  const recordados = async () => [
    (await leer('destinos')).destinos,
    (await leer('destinos?canal=whatsapp')).destinos,
  ];
  const esperados = [[{ destino: 'Ana@Ejemplo.es', veces: 2 }], [{ destino: '34600112233', veces: 1 }]];
  expect(await recordados()).toMatchObject(esperados);

  // Without the table, the next opening rebuilds it from the trail. The second opening must leave
  // it alone, or the uses would be counted again and 2 would become 4.
  local.db.exec('DROP TABLE envio_destinos');
  await reabrir();
  await reabrir();
  expect(await recordados()).toMatchObject(esperados);
  const ruta = `/api/facturas/destinos/${(await leer('destinos')).destinos[0].id}`;
  expect([(await ana.delete(ruta)).status, (await ana.delete(ruta)).status]).toEqual([200, 404]);
});
