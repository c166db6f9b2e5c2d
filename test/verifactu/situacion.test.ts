/*
 * Follows the message on the state of VERI*FACTU that the settings screen shows the owner. The
 * test walks one base through a chain of situations, so each step builds on the sales and settings
 * left by the ones before it, and their order matters. The text comes from the real situation
 * endpoint passed through the function of the screen. A second test covers the warning about
 * missing issuer data.
 */
import { expect, test, vi } from 'vitest';
import { avisoDeVerifactu } from '../../src/screens/Configuracion/facturacion/avisoDeVerifactu.ts';
import { ana, local } from '../elenco/escena.ts';
import {
  abrirConHacienda,
  ajustar,
  colgar,
  facturarConQuaderno,
  facturarDirecto,
  hacienda,
  vender,
  veredicto,
} from '../terceros/hacienda.ts';

abrirConHacienda();

const sincronizar = () => ana.lograr('POST', '/api/verifactu/sincronizar');

/** What the owner reads, on one line. */
async function aviso(): Promise<string> {
  // The detail may be missing; the empty default keeps the word «undefined» out of the text.
  const {
    tipo,
    titular,
    detalle = '',
  } = avisoDeVerifactu(await ana.lograr('GET', '/api/verifactu/situacion'));
  return `${tipo}: ${titular} ${detalle}`;
}

test('the owner reads that his invoices reach the agency only when they do, and else what is in their way', async () => {
  expect(await aviso()).toMatch(/^mal: .*DESACTIVADO/);
  ajustar({ verifactu_activo: 'si' });
  await vender();
  expect(await aviso()).toMatch(/^ojo: .*sin registrarlas.*«Directo a la AEAT»/);
  facturarConQuaderno();
  expect(await aviso()).toMatch(/^ojo: .*las factura Quaderno/);

  facturarDirecto({ verifactu_nif_emisor: '', verifactu_entorno: 'produccion' });
  await vender();
  expect(await aviso()).toMatch(
    /^mal: .*no llegan a la AEAT.*Falta el NIF del emisor.*1 factura espera desde/,
  );
  facturarDirecto();
  // Only Date is faked, so requests and timers keep running. Five days ahead is enough for the
  // test certificate to have expired.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 5 * 86_400_000 });
  expect(await aviso()).toMatch(/^mal: .*no llegan a la AEAT.*El certificado caducó el \d\d\/\d\d\/\d{4}\./);
  vi.useRealTimers();

  expect(await aviso(), 'the last try failed, and the next one is due within a minute').toMatch(
    /^mal: .*1 factura espera/,
  );
  // Order 2 is the sale made without the issuer's tax number. With the data complete the message
  // stops being an alarm, though nothing has arrived yet.
  await ana.lograr('POST', '/api/pedidos/2/refacturar');
  expect(await aviso()).toMatch(/^nota: .*Todavía no ha llegado ninguna/);
  hacienda.contestar(colgar);
  await sincronizar();
  await vender();
  expect(await aviso()).toMatch(/^mal: .*no están llegando.*2 facturas esperan desde.*socket hang up/);
  await sincronizar();
  expect(await aviso()).toMatch(/^bien: .*ACTIVADO: las facturas se envían a la AEAT/);
  ajustar({ verifactu_entorno: '' });
  expect(await aviso()).toMatch(/^ojo: .*PRUEBAS.*no cuentan/);
  hacienda.contestar(veredicto('Incorrecto'));
  await vender();
  await sincronizar();
  expect(await aviso()).toMatch(/^mal: .*ha rechazado la última/);

  await vender();
  // No send of this record has been tried, so its age alone must raise the alarm: six minutes is
  // already too long.
  local.db.exec("UPDATE verifactu_registros SET created_at = datetime('now', '-6 minutes')");
  expect(await aviso(), 'nothing failed, and nothing left').toMatch(/^mal: .*1 factura espera desde/);
  ajustar({ verifactu_activo: 'no' });
  expect(await aviso()).toMatch(/^mal: .*DESACTIVADO.*1 factura espera/);
});

test('what an own invoice lacks of its issuer is told only while the restaurant issues its own', async () => {
  const faltan = async () => (await ana.lograr('GET', '/api/config/avisos/emisor')).faltan;
  ajustar({ local_nombre: '', local_nif: '', fact_emisor_nombre: '', fact_emisor_nif: '' });
  expect(await faltan()).toEqual(['nombre', 'nif']);
  ajustar({ local_nombre: 'Casa Pepa' });
  expect(await faltan()).toEqual(['nif']);
  facturarConQuaderno();
  expect(await faltan()).toEqual([]);
  // The tax number given for invoices is enough by itself, even with the one of the restaurant
  // empty.
  ajustar({ quaderno_cuenta: '', fact_emisor_nif: 'B12345674' });
  expect(await faltan()).toEqual([]);
});
