/*
 * Pins the VAT of invoices already issued, whatever happens later to the products or the orders.
 * The tests share one pattern: set how the house invoices, sell, change the rates of the products
 * directly in the database, and then make or read something from that sale. The sale has to come
 * first, because the rate in force at that moment is the one expected afterwards. The last two
 * tests cover the note with which the fiscal reports admit to leaving invoices out.
 */
import { expect, test } from 'vitest';
import { factura } from '../../server/services/oficina/registros/factura.ts';
import { getPedidoCompleto } from '../../server/services/pedidos/lectura/pedidoCompleto.ts';
import { QuadernoProvider } from '../../server/services/verifactu/providers/QuadernoProvider.ts';
import { ana, carta, imprenta, local, reabrir } from '../elenco/escena.ts';
import { EMPRESA, leer } from '../elenco/facturacion.ts';
import { informe } from '../elenco/informes.ts';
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

abrirConHacienda();

const subirIva = () => local.db.exec('UPDATE productos SET iva_porcentaje = 21');
/**
 * The expected reading of a sale of 8.50 with 10 % VAT included: 8.50 / 1.10 = 7.73 of base, and
 * the other 0.77 is the tax. At 21 % the same total would hold 1.48, so a rate taken from the
 * changed product would show.
 */
const AL_10 = { iva: 0.77, total: 8.5, desglose_iva: [{ tipo: 10, base: 7.73, cuota: 0.77 }] };

test('what is made of a registered sale keeps its VAT when the products change theirs', async () => {
  ajustar({ impresora_nombre: 'Barra' });
  facturarDirecto();
  const id = await vender();
  subirIva();
  await ana.lograr('POST', '/api/facturas/completa-de-pedido', { pedido_id: id, cliente: EMPRESA });
  // Two records, the one of the sale and the one of the full invoice made after the change of
  // rate, with 77 cents each.
  expect(registros().map(({ cuota_total }) => cuota_total)).toEqual([77, 77]);
  await ana.lograr('POST', `/api/pedidos/${id}/reimprimir`, { solo_principal: true });
  expect(imprenta.salidas('Barra').at(-1)?.texto).toMatch(/IVA 10 ?%.*0,77/);
  await ana.borrarPedido(id);
  // Both invoices must still be readable with their breakdown once the order has been deleted.
  for (const ref of ['v1', 'v2']) expect(factura(local.db, ref)).toMatchObject(AL_10);
});

test("so does what is made of the provider's invoice", async () => {
  facturarConQuaderno();
  const id = await vender();
  subirIva();
  const pedido = getPedidoCompleto(local.db, id) ?? expect.fail();
  const cliente = { nif: 'B12345674', razonSocial: 'Peña SL', direccion: '' };
  await QuadernoProvider.submitInvoiceCompleta(local.db, pedido, cliente);
  // Call 0 was the sale itself; call 1 is the full invoice, sent after the products went to 21 %.
  expect(JSON.parse(`${hacienda.llamadas[1]?.cuerpo}`).items).toMatchObject([{ tax_1_rate: 10 }]);
  expect(factura(local.db, 'q1')).toMatchObject(AL_10);
});

test('a base from before takes the rates of its sales, and its failed sends for some that arrived', async () => {
  facturarDirecto({ verifactu_activo: 'si' });
  await vender();
  hacienda.contestar([500, 'Caída']);
  await ana.lograr('POST', '/api/verifactu/sincronizar');
  subirIva();
  // Dropping the columns leaves the base as it was before they existed, so reopening has to add
  // them and fill them from what the records and the failed send tell.
  local.db.exec(`ALTER TABLE items_pedido DROP COLUMN iva_facturado;
    ALTER TABLE verifactu_registros DROP COLUMN pudo_llegar`);
  await reabrir();
  expect(local.db.sql.all`SELECT iva_facturado FROM items_pedido`).toEqual([{ iva_facturado: 10 }]);
  // The 500 was an answer, so that send did reach the agency, and the rebuilt flag has to say so.
  expect(registros()).toMatchObject([{ estado: 'PENDING', pudo_llegar: 1 }]);
});

test('a record gives the bag and the delivery the VAT that an own invoice gives them', async () => {
  ajustar({ cargo_bolsa_activo: 'si', cargo_bolsa_centimos: '15', fact_iva_bolsa: '21' });
  ajustar({ cargo_domicilio_activo: 'si', cargo_domicilio_centimos: '150', fact_iva_envio: '21' });
  const repartir = async () => {
    const items = [{ producto_id: carta.hamburguesa.id, notas: 'Bolsa de plástico' }];
    const { id } = await ana.crearPedido({ tipo: 'delivery', direccion: 'Calle Sol 4', items });
    await ana.cobrar(id);
    await local.todoHecho();
    return id;
  };
  const propia = (await leer(`pedido/${await repartir()}`)).vigente;
  // The charges share a hidden product, and the review of the VAT rates saves one for it.
  local.db.exec("UPDATE productos SET iva_porcentaje = 10 WHERE nombre = 'Coste extra'");
  const revisada = (await leer(`pedido/${await repartir()}`)).vigente;
  facturarDirecto();
  await repartir();
  // In cents: the charges, 15 + 150 = 165 at 21 %, hold 29 of tax (165 / 1.21 = 136), and the
  // other 77 belong to the dish. With the charges at 10 % the sum would be lower.
  expect([propia.iva, revisada.iva, registros()[0]?.cuota_total]).toEqual([106, 106, 106]);
});

test('the fiscal reports say which invoices they leave out', async () => {
  const notas = () =>
    Promise.all(
      ['libro-facturas', 'resumen-iva', 'cierre-diario-facturas'].map(async (id) => (await informe(id)).nota),
    );
  await vender();
  // Nothing has been left out yet, so there is no note; it appears after the sale made with direct
  // sending on.
  expect(await notas()).toEqual([null, null, null]);
  facturarDirecto();
  await vender();
  const [nota] = await notas();
  expect(nota).toContain('No incluye las facturas de este periodo');
  expect(await notas()).toEqual([nota, nota, nota]);
  const respuesta = await fetch(`${local.url}/api/informes/resumen-iva/pdf`);
  const [pagina] = paginasDe(new Uint8Array(await respuesta.arrayBuffer()));
  expect(pagina).toContain(nota);
  // The note depends on the period asked for: a year without such invoices gets none.
  expect((await informe('libro-facturas', { desde: '2020-01-01', hasta: '2020-12-31' })).nota).toBeNull();
});

test("they say so too when the provider's invoices have outlived their orders", async () => {
  facturarConQuaderno();
  await ana.borrarPedido(await vender());
  expect((await informe('libro-facturas')).nota).toContain('No incluye las facturas de este periodo');
});
