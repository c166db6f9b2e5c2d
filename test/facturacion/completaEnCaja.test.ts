/*
 * Follows a paid order whose customer asks for a full invoice, when invoices go straight to the
 * tax agency, when a provider issues them and when the restaurant keeps its own. The path is
 * switched in the middle of a test on purpose, since an order has to stay with whoever invoiced it
 * first. registros() shows what was recorded for the agency and propias() the restaurant's own
 * numbers, so checking both reveals an order invoiced twice.
 */
import { readFileSync } from 'node:fs';
import { afterEach, expect, test, vi } from 'vitest';
import { ejecutarCicloReintentoFacturas } from '../../server/jobs/retryFacturas.ts';
import { factura } from '../../server/services/oficina/registros/factura.ts';
import { ana, imprenta, local } from '../elenco/escena.ts';
import { EMPRESA, hacer, leer, numero, rechazo } from '../elenco/facturacion.ts';
import { paginasDe } from '../elenco/pdf.ts';
import {
  abrirConHacienda,
  ajustar,
  facturarConQuaderno,
  facturarDirecto,
  hacienda,
  registros,
  vender,
} from '../terceros/hacienda.ts';

// Opening a file does nothing here, so printing on A4 just leaves the PDF for the test to read.
abrirConHacienda({ abrirArchivo: async () => {} });
afterEach(() => void vi.unstubAllEnvs());

const RUTA = '/api/facturas/completa-de-pedido';
const pedir = (pedido_id: number, cliente: object = EMPRESA) => ({ pedido_id, cliente });
const propias = () => local.db.sql.all`SELECT numero_texto FROM fact_facturas`.map((f) => f.numero_texto);

test("on the direct path the full invoice is one record in the ticket's place, with its papers", async () => {
  // Node takes its temporary folder from TMPDIR or TEMP depending on the system; both point to the
  // test's folder, and the hook above undoes it.
  for (const variable of ['TMPDIR', 'TEMP']) vi.stubEnv(variable, local.carpeta);
  facturarDirecto({ verifactu_activo: 'si', local_nombre: 'Bar Pepa', fact_emisor_nombre: 'Pepa SL' });
  const id = await vender();
  // The refusal uses up no number, as the invoice made next is A2, right after ticket A1.
  expect(await rechazo('completa-de-pedido', pedir(id, { ...EMPRESA, nif: 'FR123' }))).toMatch(/^400 El NIF/);
  // The same request sent twice gets one answer and one invoice. A separate request for the order,
  // below, is a 409.
  const { primera, repetida } = await local.pedirDosVeces(ana, 'POST', RUTA, pedir(id));
  expect(repetida).toEqual(primera);
  expect(await rechazo('completa-de-pedido', pedir(id))).toBe(
    '409 Este pedido ya tiene factura completa (A2)',
  );
  expect((await leer(`pedido/${id}`)).fuera.completa).toEqual(primera);
  expect(registros()).toMatchObject([
    { tipo_factura: 'F2' },
    { tipo_factura: 'F3', factura_sustituida: 'A1', origen: 'local', destinatario_nif: 'B12345674' },
  ]);
  expect(registros()[1]?.xml_firmado).toContain('<sf:NombreRazonEmisor>Pepa SL<');
  expect(propias()).toEqual([]);
  expect(factura(local.db, 'v2')?.cliente).toMatchObject({ direccion: 'Calle Mayor 1, 42001 Soria' });

  ajustar({ impresora_nombre: 'Barra' });
  const imprimir = (papel: string) =>
    ana.lograr('POST', `/api/facturas/registros/${primera.registro_id}/imprimir-${papel}`);
  // The s flag lets .* cross line breaks, so the pattern fixes the order of the data and not the
  // layout. The amounts are 8,50 with 10 % VAT included: 8,50 / 1,10 = 7,73.
  const loQueDice =
    /^\W*Pepa SL.*NIF: 89890001K.*A2.*simplificada A1.*Peña & Hijos.*Calle Mayor 1, 42001 Soria.*7,73 €.*8,50 €/s;
  const [a4] = paginasDe(readFileSync((await imprimir('a4')).ruta));
  expect(a4).toMatch(loQueDice);
  expect(a4).toContain('VERI*FACTU');
  await imprimir('ticket');
  expect(imprenta.salidas('Barra').at(-1)?.texto).toMatch(loQueDice);
  // The reprinted order opens with the trade name and then the legal one, whereas the invoice
  // opens with the legal name.
  await ana.lograr('POST', `/api/pedidos/${id}/reimprimir`, { solo_principal: true });
  expect(imprenta.salidas('Barra').at(-1)?.texto).toMatch(/Bar Pepa\s+Pepa SL\s+89890001K/);
});

test('an order whose ticket could not be registered gets its full invoice, and no ticket afterwards', async () => {
  facturarDirecto({ verifactu_sistema_nif: '' });
  const id = await vender();
  facturarDirecto();
  await ana.lograr('POST', RUTA, pedir(id));
  facturarConQuaderno({ verifactu_proveedor: 'quaderno' });
  // The provider is active by now, so the retry would send the order if it still counted as
  // waiting. The record is an F1, not an F3, because there is no ticket to replace.
  await ejecutarCicloReintentoFacturas(local.db, null);
  expect(registros()).toMatchObject([{ tipo_factura: 'F1' }]);
  expect((await ana.pedido(id)).factura).toMatchObject({ estado: 'enviado', referencia_externa: 'A1' });
  expect(hacienda.llamadas).toEqual([]);
});

test("the provider's orders get no own invoice, whatever the path is later; an own one is still converted", async () => {
  // Sold before the provider is switched on, so this order has an own invoice; the next one
  // belongs to the provider.
  const propio = await vender();
  facturarConQuaderno();
  const id = await vender();
  await ana.lograr('POST', RUTA, pedir(propio));
  expect(await rechazo('completa-de-pedido', pedir(id))).toMatch(/^409 .*proveedor de facturación \(Q1\)/);
  ajustar({ quaderno_cuenta: '' });
  expect(await rechazo('completa-de-pedido', pedir(id))).toMatch(/^409/);
  // The batch as a whole succeeds and reports the order among the failed ones, so the refusal has
  // to be looked for in the answer.
  const lote = await ana.lograr('POST', '/api/facturas/pendientes/facturar', { pedido_ids: [id] });
  expect(lote.fallidas).toMatchObject([{ pedido_id: id }]);
  expect(propias()).toEqual([numero(1), numero(1, 'F')]);
});

test('a cancelled own invoice is not issued again once its order has been registered with the agency', async () => {
  const id = await vender();
  const { vigente } = await leer(`pedido/${id}`);
  await hacer('anular', vigente, { motivo: 'Error' });
  facturarDirecto();
  await ana.lograr('POST', `/api/pedidos/${id}/refacturar`);
  // The agency already has this order, so bringing the cancelled invoice back would bill the sale
  // twice.
  expect(await rechazo(`${vigente.id}/rehacer`)).toBe(
    '409 El pedido ya está facturado en la AEAT o en el proveedor de facturación',
  );
  expect([registros().length, propias()]).toEqual([1, [numero(1)]]);
});
