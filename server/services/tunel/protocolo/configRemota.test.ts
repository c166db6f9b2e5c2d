/*
 * Runs the application of a remote configuration against an in-memory database, from the raw
 * answer down to the stored settings. The hook opens a new base and installs a test cipher before
 * each case, so no setting passes from one test to the next. Most cases go through a helper that
 * sends a document with its own matching hash, while those about the answer itself build it by
 * hand. The checks compare the settings before and after, so that a write nobody expected shows up
 * too.
 */
import { beforeEach, expect, test } from 'vitest';
import { cifradoDePrueba } from '../../../../test/elenco/restaurante.ts';
import { openDatabase } from '../../../db/connection.ts';
import type { Base } from '../../../db/sqlite.ts';
import { getAllConfig, getConfig, setConfig, usarCifrado } from '../../config/configService.ts';
import { aplicarConfigRemota, estadoConfig } from './configRemota.ts';
import { hashConfig } from './protocolo.ts';

let db: Base;
beforeEach(() => {
  db = openDatabase(':memory:');
  // Decryption fails for data without the test prefix, which is how the last test gets a voice
  // token that is stored but cannot be read.
  usarCifrado(db, {
    ...cifradoDePrueba,
    descifrar(datos) {
      if (!datos.toString().startsWith('cifrado:')) throw new Error('de otro equipo');
      return cifradoDePrueba.descifrar(datos);
    },
  });
});

/**
 * The hash is taken from the same document, so a mismatch cannot hide the result under test.
 */
const aplicar = (version: number, config: unknown, opciones?: Parameters<typeof aplicarConfigRemota>[2]) =>
  aplicarConfigRemota(db, { version, config, hash: hashConfig(config) }, opciones);
/**
 * Secrets come out masked here, so a test that needs the real value of one reads it with
 * getConfig.
 */
const ajustes = () => Object.fromEntries(getAllConfig(db).map(({ clave, valor }) => [clave, valor]));

test('a document changes what it carries and nothing else', () => {
  const concedidas: unknown[] = [];
  const gestion = { aplicarClaveMaster: (clave: unknown) => void concedidas.push(clave) };
  const primera = aplicar(
    1,
    {
      network: { webhook_remote_port: 20_001, public_url: 'https://pepa.example' },
      printer_monitoring: { enabled: false, printer_name: 'POS-80', check_interval_s: 10 },
      blocked_urls: ['a.example', 'b.example'],
      verifactu: { activo: true },
      api_keys: { gestion_clave: 'g'.repeat(16), twilio_auth_token: 'tw', voz_token: 'voz', rara: 'x' },
      nueva: {},
    },
    { gestion },
  );
  // Unknown sections come first because validation filters the document's own names before it
  // walks api_keys.
  expect(primera).toMatchObject({ estado: 'aplicada', ignoradas: ['nueva', 'api_keys.rara'] });
  expect(concedidas).toEqual(['g'.repeat(16)]);
  const antes = ajustes();
  expect(antes).toMatchObject({
    voz_token: '••••••••',
    twilio_auth_token: '••••••••',
    verifactu_activo: 'si',
    urls_bloqueadas: '["a.example","b.example"]',
    monitor_impresora_activa: 'no',
    monitor_impresora_nombre: 'POS-80',
    monitor_impresora_intervalo_s: '10',
    url_publica: 'https://pepa.example',
    tunel_webhook_port: '20001',
  });
  expect(Object.keys(antes).filter((clave) => /rara|nueva|^gestion_clave/.test(clave))).toEqual([]);

  // Null deletes a setting, while an empty list is a value like another and is stored as '[]'.
  const segunda = { api_keys: { twilio_auth_token: null }, blocked_urls: [], network: { public_url: null } };
  expect(aplicar(2, segunda)).toMatchObject({
    cambios: ['twilio_auth_token', 'urls_bloqueadas', 'url_publica'],
  });
  // toEqual takes an undefined property for a missing one, so the two deleted settings are written
  // as undefined.
  expect(ajustes()).toEqual({
    ...antes,
    ...{ twilio_auth_token: undefined, url_publica: undefined, urls_bloqueadas: '[]' },
    ...{ master_config_version: '2', master_config_hash: hashConfig(segunda) },
  });

  // Version 2 is already applied, so its new content is not even looked at; with forzar even the
  // older version 1 goes in.
  expect(aplicar(2, { blocked_urls: ['c.example'] })).toEqual({ estado: 'sin_cambios', version: 2 });
  expect(aplicar(1, { blocked_urls: ['c.example'] }, { forzar: true }).estado).toBe('aplicada');
});

test.each([
  [null, 'config: debe ser un objeto'],
  [[], 'config: debe ser un objeto'],
  [{ api_keys: 'x', network: [] }, 'api_keys: debe ser un objeto; network: debe ser un objeto'],
  [
    {
      api_keys: { voz_token: 'bueno', github_token: 's'.repeat(501), gestion_clave: 'con espacios y larga' },
    },
    'api_keys.github_token: debe ser texto de hasta 500 caracteres o null; ' +
      'api_keys.gestion_clave: debe ser texto de 16 a 128 caracteres sin espacios, o null',
  ],
  [{ verifactu: { activo: 'si' } }, 'verifactu.activo: debe ser booleano'],
  [{ blocked_urls: Array(201).fill('a.example') }, 'blocked_urls: máximo 200 entradas'],
  [{ blocked_urls: ['a.example', ''] }, 'blocked_urls[1]: texto de 1 a 500 caracteres sin espacios'],
  [
    { printer_monitoring: { printer_name: null, check_interval_s: '30' } },
    'printer_monitoring.printer_name: texto de hasta 200 caracteres; ' +
      'printer_monitoring.check_interval_s: entero entre 10 y 3600',
  ],
  [
    { network: { public_url: 'http://pepa.example', webhook_remote_port: 1023 } },
    'network.public_url: debe ser una URL https o null; ' +
      'network.webhook_remote_port: debe ser un puerto entero entre 1024 y 65535 o null',
  ],
  [
    { network: { webhook_remote_port: 9001 } },
    'network.webhook_remote_port: no puede ser el mismo puerto que el del túnel principal',
  ],
])('a document that breaks the schema is refused whole (%#)', (config, mensaje) => {
  // Only the last row collides with this port; the others fail before or without it.
  setConfig(db, 'tunel_puerto_asignado', 9001);
  const antes = ajustes();
  expect(aplicar(7, config)).toEqual({ estado: 'error', version: 7, mensaje });
  // The failure leaves two notes and no new master_config_version, so the applied version stays
  // what it was.
  expect(ajustes()).toEqual({ ...antes, master_config_error: `v7: ${mensaje}`, master_config_fallida: '7' });
});

// A missing config counts as an empty document, so the hash of {} matches and version 3 is
// applied; version 0 is not newer than a base with nothing applied.
test.each([
  [{ version: '3' }, { estado: 'error', version: null }],
  [null, { estado: 'error', version: null }],
  [
    { version: 3, hash: hashConfig({}), config: { nueva: 1 } },
    { mensaje: expect.stringContaining('integridad') },
  ],
  [{ version: 3, hash: hashConfig({}) }, { estado: 'aplicada' }],
  [{ version: 0 }, { estado: 'sin_cambios' }],
])('the answer %j gives %j', (respuesta, resultado) => {
  expect(aplicarConfigRemota(db, respuesta)).toMatchObject(resultado);
});

test('a write that fails undoes the others, and a later version clears the failure', () => {
  aplicar(1, { api_keys: { retell_api_key: 'vieja' } });
  const setConfigFn: typeof setConfig = (base, clave, ...resto) => {
    // The plan writes the API keys before the blocked addresses, so two writes are already done
    // when this one fails and the transaction has something to undo.
    if (clave === 'urls_bloqueadas') throw new Error('disco lleno');
    setConfig(base, clave, ...resto);
  };
  aplicar(2, { api_keys: { retell_api_key: 'nueva', voz_token: 'voz' }, blocked_urls: [] }, { setConfigFn });
  expect([getConfig(db, 'retell_api_key'), getConfig(db, 'voz_token')]).toEqual(['vieja', null]);
  expect(estadoConfig(db)).toMatchObject({
    version: 1,
    versionFallida: 2,
    error: 'v2: no se pudo guardar la configuración: disco lleno',
  });
  aplicar(3, {});
  expect(estadoConfig(db)).toMatchObject({ version: 3, versionFallida: 0, error: '' });
});

test('a voice token from another PC is asked for again, once', () => {
  // Writing to the table directly goes round the cipher of setConfig.
  const estropear = (valor: string) =>
    db.sql.run`UPDATE configuracion SET valor = ${valor} WHERE clave = 'voz_token'`;
  aplicar(3, { api_keys: { voz_token: 'voz' } });
  estropear('AAAA');
  expect(estadoConfig(db)).toMatchObject({ version: 3, versionParaMaster: 0, voz: 'ilegible' });
  // The document brings no token, so the old one stays unreadable, but its fingerprint is now
  // noted and version 3 is reported again.
  aplicar(3, {});
  expect(estadoConfig(db)).toMatchObject({ versionParaMaster: 3, voz: 'ilegible' });
  // Other unreadable text has another fingerprint, which reopens version 3; otherwise the next
  // call would answer sin_cambios.
  estropear('BBBB');
  aplicar(3, { api_keys: { voz_token: 'otra' } });
  expect(estadoConfig(db)).toMatchObject({ versionParaMaster: 3, voz: 'guardado' });
});
