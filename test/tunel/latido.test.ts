// What a heartbeat says, and where each field of its answer goes.
import { expect, onTestFinished, test, vi } from 'vitest';
import { setConfig } from '../../server/services/config/configService.ts';
import type { ServiciosDelEnlace } from '../../server/services/tunel/serviciosDelEnlace.ts';
import { amueblarCarta } from '../elenco/carta.ts';
import {
  central,
  enlazarEnCadaPrueba,
  LATIDO,
  latidos,
  local,
  reloj,
  tunel,
} from '../elenco/escenaEnlazada.ts';
import { abrirImprenta } from '../elenco/papel.ts';
import { emparejar } from '../elenco/terminales.ts';
import { negar } from '../terceros/central.ts';
import { enlaceDePrueba } from '../terceros/tunelFingido.ts';

/**
 * The spy passes calls through to the real function and counts them. It is shared by the tests in
 * this module, so whoever counts has to clear it first.
 */
const fetchFn = vi.fn(enlaceDePrueba.fetchFn);
enlazarEnCadaPrueba({ fetchFn });

/**
 * The first heartbeat is due at once, so 0 ms are enough for it; later ones come 30 s apart. The
 * result is the last heartbeat that arrived, so if the next one is delayed, as after a failure,
 * this returns the previous one again.
 */
async function otroLatido() {
  await reloj.avanzar(latidos().length ? 30_000 : 0);
  return latidos().at(-1);
}

/**
 * The type ties each name to its own service, while Partial lets a test supply just the methods it
 * cares about.
 */
function montar<N extends keyof ServiciosDelEnlace>(
  nombre: N,
  servicio: Partial<ServiciosDelEnlace[N]>,
): void {
  local.servidor.app.set(nombre, servicio);
}

test('it tells how the restaurant is doing', async () => {
  // `red` is set aside and the rest is compared whole, so a field added to the heartbeat makes
  // this test fail until it is listed.
  const { red: _, ...vacio } = await otroLatido();
  expect(vacio).toEqual({
    slave_id: 'local-1',
    config_version: 0,
    printer_ok: true,
    status: 'ok',
    app_version: expect.stringMatching(/^\d+\.\d+/),
    last_order_at: null,
    error: null,
    public_url: null,
    public_url_active: false,
    capacidades: ['cobro_datafono', 'copia_nube', 'gestion_enlace'],
    puesta_en_marcha: {
      carta_productos: 0,
      productos_sin_alergenos: 0,
      alergenos_revisados: false,
      impresoras_configuradas: 0,
      primer_pedido_at: null,
    },
  });

  const { agua, cola } = amueblarCarta(local.db);
  // The cancelled order of day 11 is the oldest but does not count as the first one, so
  // primer_pedido_at is day 12, while last_order_at is day 13. The stored '2026-11-13 10:00:00' is
  // reported as '2026-11-13T10:00:00Z', that is, read as UTC.
  for (const [estado, dia] of [
    ['cancelado', 11],
    ['entregado', 12],
    ['pendiente', 13],
  ] as const) {
    const { id } = await local.persona('Ana').crearPedido({ items: [{ producto_id: agua.id }] });
    local.db.sql
      .run`UPDATE pedidos SET estado = ${estado}, created_at = ${`2026-11-${dia} 10:00:00`} WHERE id = ${id}`;
  }
  // Two products stay on the menu and only the water has its allergens reviewed, which gives
  // carta_productos 2 and productos_sin_alergenos 1.
  local.db.sql
    .run`UPDATE productos SET eliminado = id NOT IN (${agua.id}, ${cola.id}), alergenos_revisados = id = ${agua.id}`;
  setConfig(local.db, 'cocina1_impresora', 'Cocina');
  // Once the spaces are trimmed both kitchens name the same printer, so it is counted once.
  setConfig(local.db, 'cocina2_impresora', ' Cocina ');
  expect(await otroLatido()).toMatchObject({
    last_order_at: '2026-11-13T10:00:00Z',
    puesta_en_marcha: {
      carta_productos: 2,
      productos_sin_alergenos: 1,
      impresoras_configuradas: 1,
      primer_pedido_at: '2026-11-12T10:00:00Z',
    },
  });
});

test('with the base failing it still goes out, with the last values that it knew', async () => {
  // Version 1 has to be applied before the table breaks; it is the remembered value that the
  // heartbeat repeats afterwards.
  central.publicarConfig({});
  await reloj.avanzar(500);
  // Renaming the table makes the queries on it fail while the connection stays open, and renaming
  // it back is a full recovery.
  local.db.exec('ALTER TABLE configuracion RENAME TO rota');
  const latido = await otroLatido();
  expect(latido).toMatchObject({ status: 'error', error: 'La base de datos no responde', config_version: 1 });
  // A count that cannot be read is left out, since a 0 would claim that no printer is configured.
  expect(latido.puesta_en_marcha).not.toHaveProperty('impresoras_configuradas');
  local.db.exec('ALTER TABLE rota RENAME TO configuracion');
  expect((await otroLatido()).status).toBe('ok');
});

test('the public address is asked once a minute, and at once when it changes', async () => {
  fetchFn.mockClear();
  // The spaces and the final slash are removed before the address is used and reported.
  setConfig(local.db, 'url_publica', ` ${local.url}/ `);
  expect(await otroLatido()).toMatchObject({ public_url: local.url, public_url_active: true });
  setConfig(local.db, 'url_publica', `${local.url}/otra`);
  const consultas: number[] = [];
  for (let n = 0; n < 3; n++) {
    expect((await otroLatido()).public_url_active).toBe(false);
    consultas.push(fetchFn.mock.calls.length);
  }
  // The first address cost one query. The changed one is asked at the next heartbeat, making 2;
  // the heartbeat 30 s later reuses that answer, still 2; the one after it finds the answer a
  // minute old and asks again, 3.
  expect(consultas).toEqual([2, 2, 3]);
});

test('the watched printer degrades the status, and only its changes are events', async () => {
  const imprenta = abrirImprenta();
  onTestFinished(imprenta.cerrar);
  // Sets what the system lists as printers, lets a minute pass, and returns the three fields of
  // the latest heartbeat that depend on them.
  const ver = async (impresoras: Parameters<typeof imprenta.impresoras>[0]) => {
    imprenta.impresoras(impresoras);
    await reloj.avanzar(60_000);
    const { printer_ok, status, error } = latidos().at(-1);
    return [printer_ok, status, error];
  };
  setConfig(local.db, 'impresora_nombre', 'POS-80');
  expect(await ver([{ nombre: 'POS-80' }])).toEqual([true, 'ok', null]);
  // Names are compared with their case, so 'pos-80' does not stand for 'POS-80'.
  expect(await ver([{ nombre: 'pos-80' }])).toEqual([
    false,
    'degradado',
    'No se encuentra la impresora "POS-80"',
  ]);
  expect(await ver([{ nombre: 'POS-80', conectada: false }])).toContain('La impresora "POS-80" no responde');
  await ver([{ nombre: 'POS-80' }]);
  await ver([]);
  central.publicarConfig({ printer_monitoring: { enabled: false } });
  expect(await ver([])).toEqual([true, 'ok', null]);
  // Six looks leave three events. Going from missing to not responding is still the same failure
  // and adds none, and neither does switching the monitoring off, although the status returns to
  // ok without a recovery.
  expect(central.eventos.filter(({ type }) => type.startsWith('printer'))).toMatchObject([
    { type: 'printer_error', severity: 'warning', details: { printer_name: 'POS-80' } },
    { type: 'printer_recovered', severity: 'info' },
    { type: 'printer_error' },
  ]);
});

test('terminals are reported when used, and cut off when the central server revokes them', async () => {
  const barra = await emparejar(local, central, 'Barra');
  await barra.lograr('POST', '/api/terminal/contacto');
  const pantalla = await local.pantalla({ terminalToken: barra.token }, barra.cabeceras);
  expect((await otroLatido()).terminales_uso).toEqual([
    { id: 'm-COD0', ultimo_uso: expect.stringMatching(/Z$/) },
  ]);
  // One id belongs to no terminal here. It is acknowledged like the other, so that it does not
  // stay pending at the central server.
  central.dejar('terminales_revocados', 'm-COD0', 'desconocido');
  // The use was already reported and nothing new has happened, so the field is absent rather than
  // empty.
  expect(await otroLatido()).not.toHaveProperty('terminales_uso');
  // The open screen is told without asking, and the token stops working for ordinary requests as
  // well.
  await pantalla.espera('terminal:revocado');
  expect((await barra.get('/api/pedidos')).status).toBe(403);
  expect((await otroLatido()).terminales_revocados_ack).toEqual(['m-COD0', 'desconocido']);
  expect(await otroLatido()).not.toHaveProperty('terminales_revocados_ack');
});

test('an acknowledgement is owed until a heartbeat that carried it succeeds', async () => {
  const ids = Array.from({ length: 150 }, (_, n) => n + 1);
  // Of these, 151 are usable: the 150 numbers and the string '77', which is kept apart from the
  // number 77. The 41-character text, the empty one, null and 2.5 are discarded. They leave in
  // groups of at most 100, so two heartbeats carry 100 and 51.
  const registrarPagos = vi.fn(() => ({ acks: [...ids, '77', 'x'.repeat(41), '', null, 2.5] }));
  // The first delivery fails, so the payment is not acknowledged and the next answer brings it
  // again; the cash list that came with it is acknowledged regardless.
  registrarPagos.mockImplementationOnce(() => {
    throw new Error('disco lleno');
  });
  montar('pagos', { registrarPagos });
  montar('cobrosEfectivo', { registrarLista: () => ({ acks: ['e1'] }) });
  central.dejar('pagos_confirmados', { pago_id: 1 });
  central.dejar('cobros_efectivo', { cobro_id: 'e1' });
  central.dejar('cobros_datafono', { cobro_id: 'd1' });
  const acks = (latido: object) => Object.entries(latido).filter(([campo]) => campo.endsWith('_ack'));

  expect(acks(await otroLatido())).toEqual([]);
  expect(acks(await otroLatido())).toEqual([['cobros_efectivo_ack', ['e1']]]);
  const arreglar = central.atender(LATIDO, () => negar(503, 'CAIDO'));
  // This heartbeat is refused, so the acknowledgements remain owed. After one failure the wait is
  // 60 s, hence the extra 30 s below before asking for the next one.
  await otroLatido();
  arreglar();
  await reloj.avanzar(30_000);
  expect(acks(await otroLatido())).toEqual([['pagos_confirmados_ack', ids.slice(0, 100)]]);
  expect(acks(await otroLatido())).toEqual([['pagos_confirmados_ack', [...ids.slice(100), '77']]]);
  expect(acks(await otroLatido())).toEqual([]);
  // Nobody takes card-terminal payments here, so that one waits for whoever will.
  expect(central.pendientes).toMatchObject({ pagos_confirmados: [], cobros_datafono: [{ cobro_id: 'd1' }] });
});

test('states reach their owners, rubbish reaches nobody, and a failing owner stops no other', async () => {
  let visto: Record<string, unknown> = {};
  // Each owner notes what it received and then throws, so a complete `visto` proves that no
  // failure kept the others from being called.
  const anotar = (quien: string) => (dato?: unknown) => {
    visto[quien] = dato;
    throw new Error('falla');
  };
  montar('permisosDeRelevo', { guardarDelHeartbeat: anotar('relevo') });
  montar('repartoMaster', { recibirBloqueados: anotar('reparto'), procesar: () => anotar('procesar')(true) });
  montar('oficina', { enviar: anotar('oficina') as () => never });
  montar('voz', { guardarVoz: anotar('voz') });
  montar('pagos', { registrarPagos: anotar('pagos') });
  montar('cartaMaster', {
    revisarCartas: anotar('cartas'),
    versionProcesada: () => 3,
    versionesProcesadas: () => ({ local: 3 }),
    cartaAplicada: ({ version }) => ({ version, ok: true }),
    cartasAplicadas: ({ web }) => ({ web }),
  });
  // These two are called on every round whatever the answer holds. toStrictEqual tells a key
  // holding undefined from a missing key, so enviar must really have been called, without an
  // argument.
  const siempre = { oficina: undefined, procesar: true };
  const cartas = { web: { version: 2 } };
  central.estado = {
    terminales: { relevo: { activo: true } },
    reparto: {},
    voz: null,
    carta: { version: 3 },
    cartas,
  };
  // What was applied is derived from the state that an answer brought, and this heartbeat left
  // before any answer. The next one reports it.
  expect(await otroLatido()).not.toHaveProperty('carta_aplicada');
  // Null is a value that voz receives as such, and `pagos` is missing because no payment came.
  expect(visto).toStrictEqual({
    ...{ ...siempre, relevo: { activo: true }, reparto: {}, voz: null },
    cartas: { carta: { version: 3 }, cartas },
  });

  visto = {};
  // Every field has the wrong type: a number or an array for an object, a text for a list, a text
  // for a version.
  central.atender(LATIDO, () => ({
    terminales: 5,
    reparto: [],
    pagos_confirmados: 'x',
    cartas: [],
    config_version: '9',
  }));
  expect(await otroLatido()).toMatchObject({
    carta_version: 3,
    cartas_version: { local: 3 },
    carta_aplicada: { version: 3, ok: true },
    cartas_aplicadas: cartas,
  });
  // For relevo and reparto the rubbish turns into null. The payments and the menus are not called
  // at all, and voz, whose field is absent this time, is not called either, unlike with null
  // before.
  expect(visto).toStrictEqual({ ...siempre, relevo: null, reparto: null });
  expect(Object.keys(await otroLatido()).filter((campo) => campo.includes('aplicada'))).toEqual([]);
  // The malformed fields do not turn the heartbeat into a failure, and the text '9' is not taken
  // as a version.
  expect(tunel.sincronizador.resumen()).toMatchObject({
    ultimoHeartbeat: { ok: true },
    config: { versionMaster: 0 },
  });
});
