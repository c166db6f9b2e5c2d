/*
 * Covers the sending of VERI*FACTU records to the tax agency: their order, how its answers are
 * read, and when a record is retried, rests or is given up. A fake agency answers from a queue,
 * and accepts when the queue is empty. Records go out oldest first, and one that stays PENDING
 * normally holds back those behind it, so many tests sell twice and read the second record to see
 * whether the pass went on. The column intentos counts failed tries, so a record accepted at once
 * shows 0.
 */
import type { ServerResponse } from 'node:http';
import { expect, test, vi } from 'vitest';
import type { FacturaDePedido, PedidoCompleto } from '../../comun/tipos/pedido.ts';
import { ejecutarCicloSincronizacion } from '../../server/jobs/verifactuSyncWorker.ts';
import { ana, local, reabrir } from '../elenco/escena.ts';
import { EMPRESA } from '../elenco/facturacion.ts';
import {
  abrirConHacienda,
  ajustar,
  type Contestacion,
  colgar,
  facturarDirecto,
  hacienda,
  registros,
  salida,
  TITULAR,
  vender,
  veredicto,
} from '../terceros/hacienda.ts';

abrirConHacienda();

const sincronizar = () => ana.lograr('POST', '/api/verifactu/sincronizar');
const estados = () => registros().map(({ estado, intentos }) => `${estado} ${intentos}`);

async function venderDos(): Promise<void> {
  // The switch is read without regard to capitals or outer spaces, since this value lets the
  // records go. The value «true» in the first test does not.
  facturarDirecto({ verifactu_activo: ' Si ' });
  await vender();
  await vender();
}

test('records wait for the switch, then go in order, as stored, under the certificate', async () => {
  await venderDos();
  ajustar({ verifactu_activo: 'true' });
  expect(await sincronizar()).toMatchObject({
    ok: true,
    activo: false,
    aviso: expect.stringContaining('desactivado'),
  });
  await ejecutarCicloSincronizacion(local.db, local.servidor.io);
  expect(await ana.lograr('GET', '/api/verifactu/estado')).toEqual({ activo: false });
  expect(hacienda.llamadas).toEqual([]);

  const pantalla = await local.pantalla();
  ajustar({ verifactu_activo: 'si' });
  // The environment changes while the first record is being answered. The second one must already
  // go to the production host, which shows that the setting is read again within the pass.
  hacienda.contestar((res) => {
    ajustar({ verifactu_entorno: 'produccion' });
    res.end(veredicto('Correcto'));
  });
  expect(await sincronizar()).toEqual({ ok: true });
  // What travels is the stored XML from its first sfLR element on, character for character, and
  // not a document built again for the send.
  expect(hacienda.llamadas).toMatchObject(
    registros().map(({ xml_firmado }, i) => ({
      url: `https://${i ? 'www1.agenciatributaria.gob.es' : 'prewww1.aeat.es'}/wlpl/TIKE-CONT/ws/SistemaFacturacion/VerifactuSOAP`,
      titular: TITULAR,
      cabeceras: { 'content-type': 'text/xml; charset=utf-8' },
      cuerpo: expect.stringContaining(
        `<soapenv:Body>\n    ${xml_firmado.slice(xml_firmado.indexOf('<sfLR:'))}\n`,
      ),
    })),
  );
  expect(await pantalla.espera('verifactu:actualizado')).toEqual({
    id: 1,
    pedido_id: 1,
    estado: 'SYNCHRONIZED',
  });
});

const rechazo = (CodigoErrorRegistro: string, DescripcionErrorRegistro: string, duplicado?: string) =>
  veredicto('Incorrecto', {
    ...{ CodigoErrorRegistro, DescripcionErrorRegistro },
    ...(duplicado && {
      RegistroDuplicado: `<r:EstadoRegistroDuplicado>${duplicado}</r:EstadoRegistroDuplicado>`,
    }),
  });

// The last two columns are the state of the first record and either its code or part of its error.
// An answer with a good status that cannot be read still counts as accepted, without a code. A
// refusal is final, but one for the agency's own technical fault, a SOAP fault, a 500 or a cut
// connection leave the record to be tried again.
test.each<[string, Contestacion, string, string | null]>([
  ['accepted', veredicto('Correcto'), 'SYNCHRONIZED', 'A-CSV1'],
  ['accepted with errors', veredicto('AceptadoConErrores'), 'SYNCHRONIZED', 'A-CSV1'],
  [
    'another name for the code',
    '<CodigoSeguroVerificacion> X </CodigoSeguroVerificacion>',
    'SYNCHRONIZED',
    ' X ',
  ],
  ['no XML', 'vale <', 'SYNCHRONIZED', null],
  ['nothing', [204, ''], 'SYNCHRONIZED', null],
  ['refused', rechazo('1100', 'Valor &lt;NIF&gt; incorrecto'), 'ERROR', '1100 Valor <NIF> incorrecto'],
  ['the whole send refused', '<a><EstadoEnvio>Incorrecto</EstadoEnvio></a>', 'ERROR', 'ha rechazado'],
  ['its own fault', rechazo('3501', 'Error técnico de base de datos'), 'PENDING', '3501 Error técnico'],
  [
    'a SOAP fault',
    '<e:Fault xmlns:e="urn:e"><faultstring>Roto</faultstring></e:Fault>',
    'PENDING',
    '200: Roto',
  ],
  ['a failure', [500, 'Caída'], 'PENDING', 'La AEAT respondió 500: Caída'],
  ['a broken connection', colgar, 'PENDING', 'socket hang up'],
])('the agency answers: %s', async (_caso, contestacion, estado, texto) => {
  await venderDos();
  hacienda.contestar(contestacion);
  await sincronizar();
  const [primero, segundo] = registros();
  expect(primero).toMatchObject({
    estado,
    ...(estado === 'SYNCHRONIZED'
      ? { csv_rvs: texto }
      : { ultimo_error: expect.stringContaining(`${texto}`) }),
  });
  // A record with a final outcome, good or bad, lets the pass go on to the second; one still
  // PENDING stops it.
  expect(segundo?.estado).toBe(estado === 'PENDING' ? 'PENDING' : 'SYNCHRONIZED');
});

const duplicado = (estado: string) => rechazo('3000', 'Duplicado', estado);
/**
 * Sends to a local port where nobody listens, so the try fails before a byte leaves. The detour is
 * put back for the steps that follow.
 */
const sinConectar = async () => {
  const { desvio } = salida;
  salida.desvio = { hostname: '127.0.0.1', port: 1 };
  await sincronizar();
  salida.desvio = desvio;
};
const contestando = (contestacion: Contestacion) => async () => {
  hacienda.contestar(contestacion);
  await sincronizar();
};
/**
 * Reopens the app while a send is waiting for its answer. The response is destroyed afterwards so
 * that the old pass can end instead of waiting for it.
 */
const parando = async () => {
  const llega = new Promise<ServerResponse>((listo) => hacienda.contestar(listo));
  const pasada = ejecutarCicloSincronizacion(local.db, local.servidor.io);
  const respuesta = await llega;
  await reabrir();
  respuesta.destroy();
  await pasada;
};

// A «duplicate» is good news only if an earlier send may have arrived: then the record there is
// taken to be this one. Without such a send the number belongs to some other invoice, and it is an
// error. A later try that never connected does not wipe out the earlier doubt, and a record
// cancelled there does not count as accepted.
test.each<[string, (() => Promise<void>)[], string, string]>([
  ['nothing', [], 'Correcta', 'ERROR'],
  ['a try that never connected', [sinConectar], 'Correcta', 'ERROR'],
  ['a lost answer', [contestando(colgar), sinConectar], 'AceptadaConErrores', 'SYNCHRONIZED'],
  ['a failure of the agency', [contestando([500, 'Caída'])], 'Correcta', 'SYNCHRONIZED'],
  ['a send that a stop cut short', [parando], 'Correcta', 'SYNCHRONIZED'],
  ['a lost answer, but cancelled there', [contestando(colgar)], 'Anulada', 'ERROR'],
])('«duplicate» after %s', async (_caso, antes, alli, estado) => {
  await venderDos();
  for (const paso of antes) await paso();
  hacienda.contestar(duplicado(alli));
  await sincronizar();
  const [primero, segundo] = registros();
  expect([primero?.estado, segundo?.estado]).toEqual([estado, 'SYNCHRONIZED']);
  if (estado === 'ERROR') {
    expect(primero?.ultimo_error).toMatch(/ya tiene una factura con el número A1.*cambia la serie/);
  }
});

test('every screen shows whether the agency refused the latest invoice of an order, and no earlier one', async () => {
  const emitir = vi.spyOn(local.servidor.io, 'emit');
  await venderDos();
  const completar = (pedido_id: number) =>
    ana.lograr('POST', '/api/facturas/completa-de-pedido', { pedido_id, cliente: EMPRESA });
  const refacturar = () => ana.lograr('POST', '/api/pedidos/1/refacturar');
  const enPantalla = () => {
    const facturas = emitir.mock.calls.flatMap(([evento, datos]) => {
      if (evento === 'factura:actualizada') return datos as FacturaDePedido;
      return evento === 'pedido:actualizado' ? ((datos as PedidoCompleto).factura ?? []) : [];
    });
    // Later entries replace earlier ones with the same key, so this leaves the last invoice that
    // the screens were told about for each order.
    const ultimas = new Map(facturas.map((factura) => [factura.pedido_id, factura]));
    return [1, 2].map((id) => {
      const { referencia_externa, rechazada } = ultimas.get(id) ?? {};
      return `${referencia_externa}${rechazada ? ' rechazada' : ''}`;
    });
  };

  hacienda.contestar(rechazo('1100', 'Valor incorrecto'));
  await sincronizar();
  // The queued refusal falls on the first record, and the second is accepted by default.
  expect(enPantalla()).toEqual(['A1 rechazada', 'A2']);
  await refacturar();
  expect(enPantalla()).toEqual(['A1 rechazada', 'A2']);
  for (const id of [1, 2]) await completar(id);
  // The full invoices take the place of A1 and A2, so the refusal of A1 must no longer be shown on
  // its order.
  expect(enPantalla()).toEqual(['A3', 'A4']);
  hacienda.contestar(veredicto('Correcto'), rechazo('1100', 'Valor incorrecto'));
  await sincronizar();
  expect(enPantalla()).toEqual(['A3', 'A4 rechazada']);
});

test('a server that nobody vouches for gets nothing; after five failures a record rests for half an hour', async () => {
  await venderDos();
  const { desvio } = salida;
  // Without the test authority the certificate of the server cannot be verified, and the
  // connection has to break before the record is sent.
  salida.desvio = desvio && { ...desvio, ca: undefined };
  for (let vez = 0; vez < 6; vez++) await sincronizar();
  // Six passes but five tries: the sixth finds the record resting. The second has 0 because the
  // first was holding it back all the time.
  expect(estados()).toEqual(['PENDING 5', 'PENDING 0']);
  expect(registros()[0]?.ultimo_error).toContain('certificate');

  salida.desvio = desvio;
  const trasMinutos = async (minutos: number) => {
    local.db.sql.run`UPDATE verifactu_registros SET updated_at = datetime('now', ${`-${minutos} minutes`})`;
    await sincronizar();
    return hacienda.llamadas.length;
  };
  // At 25 minutes the fake agency has still received nothing; at 30 both records arrive.
  expect([await trasMinutos(25), await trasMinutos(30)]).toEqual([0, 2]);
  expect(estados()).toEqual(['SYNCHRONIZED 5', 'SYNCHRONIZED 0']);
});

const FAULT: Contestacion = [
  500,
  '<e:Fault xmlns:e="urn:e"><faultstring>Codigo[4104]. NIF</faultstring></e:Fault>',
];
const faults = (veces: number) => hacienda.contestar(...Array<Contestacion>(veces).fill(FAULT));

test('from its fifth Fault on a record lets the others by, and is given up once one of them gets through and it does not', async () => {
  await venderDos();
  await venderDos();
  faults(4);
  for (let vez = 0; vez < 4; vez++) await sincronizar();
  expect(estados()).toEqual(['PENDING 4', 'PENDING 0', 'PENDING 0', 'PENDING 0']);
  const emitir = vi.spyOn(local.servidor.io, 'emit');
  // Five answers for one pass. The first record takes its fifth Fault and lets the others by, the
  // second takes one and the third is accepted. That proves the agency works, so the first two are
  // asked again: the first is given up at 6, and the second, with 2, stays PENDING and stops the
  // pass before the fourth.
  faults(2);
  hacienda.contestar(veredicto('Correcto'));
  faults(2);
  await sincronizar();
  expect(estados(), 'the second has had one of its own').toEqual([
    'ERROR 6',
    'PENDING 2',
    'SYNCHRONIZED 0',
    'PENDING 0',
  ]);
  // Three passes use three of these four Faults and take the second record from 2 to 5. The one
  // left over opens the next pass.
  faults(4);
  for (let vez = 0; vez < 3; vez++) await sincronizar();
  expect(estados()).toEqual(['ERROR 6', 'PENDING 5', 'SYNCHRONIZED 0', 'PENDING 0']);
  local.db.exec("UPDATE verifactu_registros SET updated_at = datetime('now', '-31 minutes')");
  // After the leftover Fault, the second record's sixth, the fourth record gets this acceptance,
  // and the Fault queued next is the seventh, with which the second is given up.
  hacienda.contestar(veredicto('Correcto'));
  faults(1);
  await sincronizar();
  expect(estados()).toEqual(['ERROR 6', 'ERROR 7', 'SYNCHRONIZED 0', 'SYNCHRONIZED 0']);
  expect(registros()[0]?.ultimo_error).toBe('La AEAT respondió 500: Codigo[4104]. NIF');
  const enPantalla = emitir.mock.calls.flatMap(([evento, pedido]) =>
    evento === 'pedido:actualizado' ? [(pedido as PedidoCompleto).factura] : [],
  );
  // One message for each record given up, in order, and none for the accepted ones.
  expect(enPantalla).toMatchObject([1, 2].map((n) => ({ referencia_externa: `A${n}`, rechazada: true })));

  await vender();
  faults(1);
  await sincronizar();
  expect(estados().at(-1), 'a new record has its own four tries').toBe('PENDING 1');
  const huellas = registros().map(({ huella_actual }) => huella_actual);
  // The chain of hashes runs through the refused records as well: each one points to the record
  // just before it, and the first to none.
  expect(registros().map(({ huella_anterior }) => huella_anterior)).toEqual([null, ...huellas.slice(0, -1)]);
});

test('an agency that answers everything with a Fault refuses nothing, and neither does one that cannot be reached', async () => {
  await venderDos();
  const { desvio } = salida;
  salida.desvio = { hostname: '127.0.0.1', port: 1 };
  for (let vez = 0; vez < 4; vez++) await sincronizar();
  salida.desvio = desvio;
  const trasElDescanso = () => {
    local.db.exec("UPDATE verifactu_registros SET updated_at = datetime('now', '-31 minutes')");
    return sincronizar();
  };
  // The first record takes five of these six Faults, from 4 tries to 9. Its failed connections
  // were not Faults, so it lets the second by only in the fifth pass, where that one takes the
  // sixth Fault. Nothing got through, so neither is given up.
  faults(6);
  for (let vez = 0; vez < 5; vez++) await trasElDescanso();
  expect(estados()).toEqual(['PENDING 9', 'PENDING 1']);
  await sincronizar();
  // The pass just made added no call, since the first record is resting; nor did the four tries
  // that never connected.
  expect(hacienda.llamadas).toHaveLength(6);
  faults(1);
  await trasElDescanso();
  // The one Fault takes the first record to 10, the second is then accepted, and the first goes
  // through when it is asked again.
  expect(estados(), 'it recovers in the middle of a pass').toEqual(['SYNCHRONIZED 10', 'SYNCHRONIZED 1']);
});

test('records that wait for a readable certificate leave as soon as there is one', async () => {
  await venderDos();
  ajustar({ verifactu_certificado_password: 'otra' });
  for (let vez = 0; vez < 6; vez++) await sincronizar();
  // Six passes with the wrong password count as one failure, so the record does not fall into the
  // half-hour rest and can leave as soon as the certificate opens.
  expect(estados()).toEqual(['PENDING 1', 'PENDING 0']);
  facturarDirecto();
  await sincronizar();
  expect(estados()).toEqual(['SYNCHRONIZED 1', 'SYNCHRONIZED 0']);
});

test('a silent agency holds no payment, is asked once by two passes, and is given up after 30 s', async () => {
  await venderDos();
  const llega = new Promise<ServerResponse>((listo) => hacienda.contestar(listo));
  const pasadas = [1, 2].map(() => ejecutarCicloSincronizacion(local.db, local.servidor.io));
  // Waits until the request has arrived, so that the sale and the jump of the clock both fall
  // within the silence.
  await llega;
  await vender();
  await salida.reloj.saltar(30_000);
  await Promise.all(pasadas);
  expect(hacienda.llamadas).toHaveLength(1);
  // The pass that gave up counts one failure and stops there; the other has sent nothing, and the
  // sale made meanwhile waits its turn.
  expect(estados()).toEqual(['PENDING 1', 'PENDING 0', 'PENDING 0']);
  expect(registros()[0]?.ultimo_error).toBe('prewww1.aeat.es no ha contestado en 30 s');
});
