/*
 * Follows a customer's request for a full invoice from the central server to the answer that goes
 * back. Requests come with a heartbeat or from a list that is fetched after a notice; each is kept
 * as a row in solicitudes_factura, and its result is posted until it is settled. A test makes a
 * paid sale first, chooses who invoices (the program itself, the tax agency directly or the
 * provider), and then delivers the request. The prefix of the ticket's id, P-, F- or Q-, tells
 * which of the three issued it.
 */
import { beforeEach, expect, test } from 'vitest';
import { facturasDePedido } from '../../server/services/facturacion/facturacionService.ts';
import { factura } from '../../server/services/oficina/registros/factura.ts';
import { averiar } from '../elenco/averia.ts';
import { ana, local, reabrir } from '../elenco/escena.ts';
import { EMPRESA, hacer, numero } from '../elenco/facturacion.ts';
import { paginasDe } from '../elenco/pdf.ts';
import { abrirCentral, type Central, negar } from '../terceros/central.ts';
import {
  abrirConHacienda,
  ajustar,
  type Contestacion,
  colgar,
  facturarConQuaderno,
  facturarDirecto,
  hacienda,
  registros,
  salida,
  vender,
} from '../terceros/hacienda.ts';

abrirConHacienda();

const LISTA = 'GET /api/slave/facturas/solicitudes';
const RESULTADO = 'POST /api/slave/facturas/solicitudes/*/resultado';
/**
 * Untidy on purpose: the tests expect the NIF as B12345674, the name as 'Peña SL' and the address
 * joined into 'Mayor 1, 42001 Soria'.
 */
const CLIENTE = {
  nif: 'b-1234567 4',
  razon_social: ' Peña  SL ',
  direccion: 'Mayor 1',
  cp: '42001',
  municipio: 'Soria',
};
const INSTANTE = expect.stringMatching(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\dZ$/);

let central: Central;
beforeEach(async () => {
  central = await abrirCentral(local);
  central.atender(RESULTADO, () => ({ ok: true }));
});

const solicitud = (factura: object, cliente: object = {}, id = 's1') => ({
  id,
  factura,
  cliente: { ...CLIENTE, ...cliente },
});

/**
 * Returns when the heartbeat is over; the tests read the stored row and the posted results right
 * after it.
 */
async function pedir(...solicitudes: unknown[]): Promise<void> {
  central.dejar('solicitudes_factura', ...solicitudes);
  await central.latido();
}

/** The program starts again and gets its first heartbeat. */
async function reiniciar(): Promise<void> {
  await reabrir();
  central.enlazar(local);
  await central.latido();
}

/**
 * Holds what was posted since the test began, also before a restart, so an answer that is sent
 * twice shows up as a second element.
 */
const resultados = () => central.llamadas(RESULTADO).map(({ cuerpo }) => cuerpo);
const fila = () => local.db.sql.get`SELECT * FROM solicitudes_factura ORDER BY rowid DESC`;

test('own invoicing: a request that comes by every way is issued once and answered once', async () => {
  const id = await vender();
  const pantalla = await local.pantalla();
  const una = solicitud({ id: 'P-1' });
  central.atender(LISTA, () => ({ ok: true, solicitudes: [una] }));
  // The same request arrives twice in one heartbeat and once more through the list, at the same
  // time. After the restart it comes a fourth time, and still there is one invoice and one answer.
  await Promise.all([pedir(una, una), central.avisar('/api/oficina/notify')]);
  expect((await central.latido()).solicitudes_factura_ack).toEqual(['s1']);
  expect(await pantalla.espera('factura:oficina')).toMatchObject({
    numero: numero(1, 'F'),
    pedido_id: id,
    razon_social: 'Peña SL',
    nif: 'B12345674',
  });
  await reiniciar();
  await pedir(una);

  expect(resultados()).toEqual([
    { estado: 'emitida', factura: { numero: numero(1, 'F'), serie: 'F', id: 'P-2', fecha_hora: INSTANTE } },
  ]);
  expect(facturasDePedido(local.db, id).toSorted((a, b) => a.id - b.id)).toMatchObject([
    { estado: 'modificada' },
    { tipo: 'completa', origen: 'oficina', cliente_direccion: 'Mayor 1, 42001 Soria' },
  ]);
});

test('direct path: the ticket is replaced by an F3 of the same chain, kept with its PDF', async () => {
  facturarDirecto({ verifactu_activo: 'si', local_nombre: 'Casa Pepa' });
  await vender();
  central.atender(LISTA, () => ({ ok: true, solicitudes: [solicitud({ id: 'F-1' })] }));
  await central.avisar('/api/oficina/notify');
  await local.todoHecho();

  // The ticket is A1 and the full invoice A2. The second record carries the fingerprint of the
  // first, which is what keeps the chain whole.
  const [ticket, completa] = registros();
  expect(completa).toMatchObject({
    ...{
      tipo_factura: 'F3',
      origen: 'oficina',
      factura_sustituida: 'A1',
      huella_anterior: ticket?.huella_actual,
    },
    ...{ destinatario_nif: 'B12345674', destinatario_nombre: 'Peña SL' },
  });
  expect(resultados()).toEqual([
    { estado: 'emitida', factura: { numero: 'A2', serie: 'A', id: 'F-2', fecha_hora: INSTANTE } },
  ]);
  const { pdf } = local.db.sql.get`SELECT pdf FROM facturas_pdf WHERE ref = 'v2'` as { pdf: Uint8Array };
  expect(paginasDe(pdf)[0]).toMatch(
    /FACTURA A2.*simplificada A1.*Peña SL.*Mayor 1, 42001 Soria.*TOTAL: 8,50 €.*VERI\*FACTU/s,
  );
  expect(factura(local.db, 'q1'), 'the ticket reaches the office only as its record').toBeNull();
  expect(factura(local.db, 'v2')?.cliente).toMatchObject({
    nif: 'B12345674',
    cp: '42001',
    municipio: 'Soria',
  });
});

test('with the provider the customer is the contact, and a second request for the ticket is refused', async () => {
  facturarConQuaderno();
  const id = await vender();
  // Both requests mean the same ticket, one by its id and the other by its printed number. The
  // first is served, so the second is refused with the number Q2 that the first has just obtained.
  await pedir(solicitud({ id: 'Q-1' }), solicitud({ numero: 'Q1' }, {}, 's2'));
  // Call 0 was the ticket itself; call 1 is the full invoice.
  expect(JSON.parse(`${hacienda.llamadas[1]?.cuerpo}`).contact).toEqual({
    ...{ kind: 'company', first_name: 'Peña SL', tax_id: 'B12345674' },
    ...{ street_line_1: 'Mayor 1, 42001 Soria', country: 'ES' },
  });
  expect(resultados()).toEqual([
    { estado: 'emitida', factura: { numero: 'Q2', fecha_hora: INSTANTE } },
    { estado: 'rechazada', motivo: 'Este ticket ya tiene factura completa (Q2)' },
  ]);
  expect((await ana.pedido(id)).factura?.referencia_externa).toBe('Q2');
});

const nada = () => {};

// Each row gives the ticket, the path in force when it was sold, the path in force when the
// request comes, and the number expected. Null means that the issuer can no longer be used: the
// request then fails and does not move to another path.
test.each<[string, () => void, () => void, string | null]>([
  ['P-1', nada, facturarDirecto, numero(1, 'F')],
  ['F-1', facturarDirecto, () => ajustar({ verifactu_proveedor: '' }), 'A2'],
  ['Q-1', facturarConQuaderno, facturarDirecto, 'Q2'],
  ['Q-1', facturarConQuaderno, () => ajustar({ quaderno_cuenta: '' }), null],
])(
  'who invoiced %s makes its full invoice, whatever the path is now',
  async (id, antes, ahora, referencia) => {
    antes();
    await vender();
    ahora();
    await pedir(solicitud({ id }));
    expect(fila()).toMatchObject({ referencia, codigo: referencia ? null : 'ERROR_EMISION' });
    const propias = facturasDePedido(local.db, 1)
      .map(({ estado }) => estado)
      .sort();
    // The program's own books change only for its own ticket, and the agency's records only for
    // F-1. An invoice made by the wrong issuer would show up in one of these two lists.
    expect(propias).toEqual(id === 'P-1' ? ['emitida', 'modificada'] : []);
    expect(registros().map(({ tipo_factura }) => tipo_factura)).toEqual(id === 'F-1' ? ['F2', 'F3'] : []);
  },
);
/** With its own invoice cancelled the sale goes by the path in force. */
const sinTicket = (elegir: () => void) => () => {
  // Runs after the sale, because there has to be an own invoice to cancel before the new path is
  // chosen.
  local.db.exec("UPDATE fact_facturas SET estado = 'anulada'");
  elegir();
};
const cambiarPedido = (cambio: string) => () => local.db.exec(`UPDATE pedidos SET ${cambio}`);

// A null code means that the invoice is issued. The first rows show that a ticket is still found
// by 'f1', or by its number when the id is a bare 'F-'. Rows with P-9, which does not exist, fix
// the order of the checks: a bad NIF is reported before an empty name, and bad customer data
// before a missing ticket.
test.each<[string | null, object, object, () => unknown]>([
  [null, { id: 'f1' }, { cp: 7, municipio: null }, nada],
  [null, { id: 'F-', numero: numero(1) }, {}, nada],
  [null, { id: 'P-1' }, {}, () => local.db.exec("UPDATE fact_facturas SET estado = 'anulada'")],
  ['NIF_INVALIDO', { id: 'P-9' }, { nif: 'B12345670', razon_social: '' }, nada],
  ['DATOS_INCOMPLETOS', { id: 'P-9' }, { razon_social: 'x'.repeat(121) }, nada],
  ['DATOS_INCOMPLETOS', { id: 'P-1' }, { direccion: '  ' }, nada],
  ['TICKET_NO_ENCONTRADO', { id: 'F-1', numero: 'A1' }, {}, nada],
  ['TICKET_NO_ENCONTRADO', { id: 'P-1' }, {}, () => ana.borrarPedido(1)],
  ['TICKET_NO_COBRADO', { id: 'P-1' }, {}, cambiarPedido("estado_pago = 'pendiente'")],
  ['TICKET_NO_COBRADO', { id: 'P-1' }, {}, cambiarPedido("estado = 'cancelado'")],
  ['YA_FACTURADO', { id: 'P-1' }, {}, () => hacer('completa', { id: 1 }, { cliente: EMPRESA })],
  [
    'REVISAR_MANUALMENTE',
    { id: 'P-1' },
    {},
    sinTicket(() =>
      local.db.exec("INSERT INTO facturas (pedido_id, estado, en_duda) VALUES (1, 'error', 1)"),
    ),
  ],
  ['SIN_FACTURACION', { id: 'P-1' }, {}, sinTicket(() => ajustar({ verifactu_proveedor: 'aeat_direct' }))],
  ['ERROR_EMISION', { id: 'P-1' }, {}, sinTicket(() => facturarDirecto({ verifactu_sistema_nif: '' }))],
])('request %#: refusal %s for %j', async (codigo, factura, cliente, preparar) => {
  await vender();
  await preparar();
  await pedir(solicitud(factura, cliente));
  expect(fila()).toMatchObject({ codigo, resultado_enviado: 1 });
  expect(resultados()).toMatchObject([
    codigo ? { estado: 'rechazada', motivo: fila()?.motivo } : { estado: 'emitida' },
  ]);
});

test('only what has an id is stored and acknowledged; its result is sent again until it has arrived', async () => {
  // Only 'a/b' can be used as an id: the others are no object, have no id, have a number for an id
  // or are 41 characters long. They leave neither a row nor an acknowledgement.
  central.estado.solicitudes_factura = [null, {}, { id: 7 }, { id: 'x'.repeat(41) }, { id: 'a/b' }];
  central.atender(RESULTADO, () => negar(503, 'NO_DISPONIBLE'));
  await central.latido();
  delete central.estado.solicitudes_factura;
  central.atender(RESULTADO, () => negar(400, 'BAD_REQUEST'));
  expect((await central.latido()).solicitudes_factura_ack).toEqual(['a/b']);
  expect(fila()?.resultado_enviado).toBe(0);
  // 503 and 400 leave the result waiting, but 409 says that the request is already resolved, so
  // sending stops. The count taken after this heartbeat must not grow in the next one.
  central.atender(RESULTADO, () => negar(409, 'YA_RESUELTA'));
  await central.latido();
  const enviados = resultados().length;
  await central.latido();
  expect(resultados()).toEqual(Array(enviados).fill({ estado: 'rechazada', motivo: 'Falta el NIF' }));
  // The slash in the id has to be escaped, or it would split the path and the result would go to
  // another address.
  expect(central.llamadas(RESULTADO)[0]?.ruta).toContain('/a%2Fb/');
  expect(central.llamadas(LISTA)).toHaveLength(1);
});

const AL_CERRAR = "UPDATE ON solicitudes_factura WHEN NEW.estado = 'emitida'";
/**
 * The row as a stop would leave it: marked as being issued, with no invoice noted. It is written
 * by hand because here nothing has been issued yet.
 */
const A_MEDIAS = `INSERT INTO solicitudes_factura (solicitud_id, factura_id, nif, razon_social, direccion, estado,
  pedido_id, registro_max, facturas_max) VALUES ('s1', 'P-1', 'B12345674', 'Peña', 'Mayor 1', 'emitiendo', 1, 1, 0)`;

// With a null corte the half-done row is put in directly; otherwise a database fault breaks the
// named write after the request has come in. The own and direct paths can look up in their own
// tables what was issued and finish. With the provider that is unknown, so a person has to decide.
test.each<[string, () => void, string | null, string | null]>([
  ['own, before issuing', nada, null, numero(1, 'F')],
  ['own, before closing', nada, AL_CERRAR, numero(1, 'F')],
  ['direct, before issuing', sinTicket(facturarDirecto), null, 'A1'],
  ['direct, before the PDF', sinTicket(facturarDirecto), 'INSERT ON facturas_pdf', 'A1'],
  ['provider, during the call', sinTicket(facturarConQuaderno), null, null],
  ['provider, before closing', sinTicket(facturarConQuaderno), AL_CERRAR, null],
])('a stop never makes a second invoice: %s', async (_caso, elegir, corte, numero) => {
  await vender();
  elegir();
  if (corte) {
    averiar(local.db, corte, 'corte');
    await pedir(solicitud({ id: 'P-1' }));
  } else local.db.exec(A_MEDIAS);
  await reiniciar();
  await central.latido();
  expect(fila()).toMatchObject({ referencia: numero, codigo: numero ? null : 'REVISAR_MANUALMENTE' });
  expect(resultados()).toHaveLength(1);
  // Adds up the full invoices of the three paths, less one for the ticket in the program's own
  // books. For 'own, before issuing' that is 0 + 2 - 1 + 0 = 1. 'provider, during the call' gives
  // 0, as the restart must not call the provider.
  const completas = registros().length + facturasDePedido(local.db, 1).length - 1 + hacienda.llamadas.length;
  expect(completas).toBe(numero || corte ? 1 : 0);
  expect(local.db.sql.all`SELECT ref FROM facturas_pdf`).toHaveLength(registros().length);
});

test('a provider that cannot be reached or says no is tried in three passes', async () => {
  facturarConQuaderno();
  await vender();
  const { desvio } = salida;
  // The first pass finds nobody at this address, the second gets the 400 and the third the 500.
  // Until the third the request stays 'recibida' and nothing is answered; the refusal then quotes
  // the last error.
  salida.desvio = { hostname: '127.0.0.1', port: 1 };
  await pedir(solicitud({ id: 'Q-1' }));
  salida.desvio = desvio;
  hacienda.contestar([400, 'Mal'], [500, 'Caída']);
  await central.latido();
  expect([fila()?.estado, resultados()]).toEqual(['recibida', []]);
  await central.latido();
  expect(resultados()).toEqual([
    { estado: 'rechazada', motivo: 'No se pudo emitir la factura: Quaderno respondió 500: Caída' },
  ]);
});

// In these cases the provider may have made the invoice although its answer was lost, so another
// try could make a second one. A clear refusal, as in the test above, can be repeated.
test.each<[string, Contestacion]>([
  ['never comes', colgar],
  ['is cut short', (res) => void res.write('{"num', () => res.destroy())],
  ['cannot be read', '<html>'],
])("when the provider's answer %s the request is not tried again", async (_caso, contestacion) => {
  facturarConQuaderno();
  await vender();
  hacienda.contestar(contestacion);
  await pedir(solicitud({ id: 'Q-1' }));
  await central.latido();
  expect(fila()).toMatchObject({ estado: 'rechazada', codigo: 'REVISAR_MANUALMENTE' });
  // One call for the ticket and one for the full invoice.
  expect(hacienda.llamadas).toHaveLength(2);
});
