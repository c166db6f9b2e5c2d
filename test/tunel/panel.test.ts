// The heartbeat to a monitoring panel, which the played central server stands in for.
import { beforeEach, expect, test } from 'vitest';
import { getConfig, setConfig } from '../../server/services/config/configService.ts';
import { amueblarCarta } from '../elenco/carta.ts';
import { central, enlazarEnCadaPrueba, local, reloj } from '../elenco/escenaEnlazada.ts';

enlazarEnCadaPrueba();
// This has to stay after the call above, because it uses the port of a central server that is
// opened there.
beforeEach(() => {
  setConfig(local.db, 'panel_url', ` http://127.0.0.1:${central.puerto}/panel `);
  central.atender('POST /panel', () => ({}));
});

const probar = () => local.persona('Ana').lograr('POST', '/api/panel/probar-conexion');

test('it reports the restaurant in its own dialect, with a print error only while that is recent', async () => {
  setConfig(local.db, 'panel_api_key', 'clave', { secret: true });
  setConfig(local.db, 'local_nombre', 'Casa Pepa');
  const items = [{ producto_id: amueblarCarta(local.db).agua.id }];
  const { id, created_at } = await local.persona('Ana').crearPedido({ items });
  local.db.sql
    .run`INSERT INTO impresiones (pedido_id, estado, ultimo_error) VALUES (${id}, 'error', 'Sin papel')`;
  expect(await probar()).toMatchObject({
    ok: true,
    estado: 'enviado',
    mensaje: 'El panel confirmo la recepcion.',
  });
  expect(central.llamadas('POST /panel')).toMatchObject([
    {
      cabeceras: { authorization: 'Bearer clave' },
      cuerpo: {
        local_id: 'Casa Pepa',
        printer_ok: false,
        tunnel_active: false,
        tunnel_url: null,
        last_order_at: created_at,
        error: 'Sin papel',
      },
    },
  ]);
  // The same failure was reported while fresh; at 31 minutes old it no longer counts.
  local.db.sql.run`UPDATE impresiones SET updated_at = datetime('now', '-31 minutes')`;
  expect((await probar()).payload.error).toBeNull();
});

test('every failure is an ordinary answer', async () => {
  // The panel's own message is shown when its answer has one; with an empty body the text is built
  // from the status.
  central.atender('POST /panel', () => Response.json({ error: 'Clave caducada' }, { status: 401 }));
  expect(await probar()).toMatchObject({ ok: false, estado: 'http_error', mensaje: 'Clave caducada' });
  central.atender('POST /panel', () => new Response('', { status: 502 }));
  expect(await probar()).toMatchObject({ respuesta: null, mensaje: 'El panel respondio 502' });
  // A 307 would repeat the POST at the PC's own backup route. Not following it is what keeps the
  // backup list empty at the end.
  central.atender('POST /panel', () => Response.redirect(`${local.url}/api/backup/ahora`, 307));
  expect(await probar()).toMatchObject({ ok: false, status: 307 });
  central.cerrar();
  expect(await probar()).toMatchObject({ ok: false, estado: 'sin_conexion' });
  // All these names lead back to this PC, so the address would have the PC start its own backup.
  // The name is part of the compared pair, so that a failure tells which one got through.
  for (const nombre of ['127.0.0.1', 'localhost', 'tavol.localhost', '127.0.0.1.', '0.0.0.0']) {
    setConfig(local.db, 'panel_url', `${local.url.replace('127.0.0.1', nombre)}/api/backup/ahora`);
    expect([nombre, await probar()]).toMatchObject([nombre, { ok: false }]);
  }
  expect(await local.persona('Ana').lograr('GET', '/api/backup')).toEqual([]);
  setConfig(local.db, 'panel_url', ' ');
  expect(await probar()).toMatchObject({ ok: false, estado: 'sin_url' });
});

// Null means that nothing was stored. The long address has a valid form, but its 21 + 500 = 521
// characters are too many, and the number 5 is not a text.
test.each([
  [' https://pepa.example ', 'https://pepa.example'],
  ['javascript:alert(1)', null],
  ['pepa.example', null],
  [`https://pepa.example/${'a'.repeat(500)}`, null],
  [5, null],
])(
  'the panel can set the public address to a real one, and nothing else (%#)',
  async (url_publica, guardada) => {
    // The answer also tries to change slave_id, which must keep its value in every row, even where
    // the address is accepted.
    central.atender('POST /panel', () => ({ config_pendiente: { url_publica, slave_id: 'otro' } }));
    await probar();
    expect([getConfig(local.db, 'url_publica'), getConfig(local.db, 'slave_id')]).toEqual([
      guardada,
      'local-1',
    ]);
  },
);

test('it repeats by itself, and a new period counts from the next send', async () => {
  setConfig(local.db, 'panel_intervalo_minutos', '10');
  const envios: number[] = [];
  for (let n = 0; n < 3; n++) {
    await reloj.avanzar(300_000);
    envios.push(central.llamadas('POST /panel').length);
  }
  // Measured every 5 minutes: one send falls in the first stretch, and the period of 10 minutes
  // runs from that send, so the second stretch has none and the third has the next.
  expect(envios).toEqual([1, 1, 2]);
});
