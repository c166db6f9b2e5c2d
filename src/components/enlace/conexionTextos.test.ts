/*
 * Checks the texts that describe the link's state, ages, refusals and failed enrolments, and which
 * texts pass for a terminal's code. Times are counted back from a fixed AHORA, which is also
 * handed to the functions that measure ages, so the results do not depend on the clock.
 */
import { expect, test } from 'vitest';
import type { AltaRechazada, ErrorDeAlta, EstadoTunel } from '../../../comun/tipos/tunel.ts';
import { esCodigoTerminal } from './codigoTerminal.ts';
import { estadoSimple, hace, mensajeErrorEnlace, mensajeFalloOperacion } from './conexionTextos.ts';

const AHORA = Date.parse('2026-09-23T10:00:00Z');
const antes = (segundos: number) => new Date(AHORA - segundos * 1000).toISOString();
const latido = (segundos: number) => ({ ultimoHeartbeat: { ok: true, en: antes(segundos), status: 'ok' } });

// The expected text is titulo, detalle and ultimoAviso joined by bars, so an empty detalle shows
// as two bars together. A heartbeat 110 s old still counts as connected and reads 2 min; one of
// 150 s does not, and its 2.5 minutes read 3.
test.each<[Partial<EstadoTunel>, object, string]>([
  [{}, latido(110), 'Conectado||Último aviso al panel: hace 2 min'],
  [{}, latido(150), 'Sin conexión|El panel no responde en este momento.|Último aviso al panel: hace 3 min'],
  [
    {},
    { ultimoHeartbeat: { ok: false, en: antes(1) } },
    'Sin conexión|El panel no responde en este momento.|',
  ],
  [{}, {}, 'Conectando…||'],
  [{ desde: antes(180) }, {}, 'Sin conexión|El panel no responde'],
  [{}, { ...latido(1), credencialesRechazadas: {} }, 'Sin conexión|Este equipo ya no es el principal'],
  [{ nivel: 'ambar', causa: 'fallo_reenvio' }, {}, 'Conectando…||'],
  [{ nivel: 'rojo', causa: 'clave_rechazada' }, {}, 'Sin conexión|Este equipo ya no es el principal'],
  [{ nivel: 'rojo', causa: 'tunel_zombi' }, {}, 'Sin conexión|Hay un problema de conexión.'],
])('a tunnel %j with %j reads «%s»', (tunel, sincronizacion, texto) => {
  // Each row gives only what differs from these defaults: a green tunnel, 20 s old, with no
  // heartbeat yet. That still reads as connecting, while the row with 180 s reads as no
  // connection.
  const { titulo, detalle, ultimoAviso } = estadoSimple(
    {
      servidor: 'master.example',
      tunel: { nivel: 'verde', causa: null, desde: antes(20), ...tunel },
      sincronizacion: { ultimoHeartbeat: null, credencialesRechazadas: null, ...sincronizacion },
    },
    AHORA,
  );
  expect([titulo, detalle, ultimoAviso].join('|')).toContain(texto);
});

test('ages are rounded to one unit', () => {
  // A time 5 s ahead of AHORA reads as 0. The unit is chosen before rounding: 3590 s are under an
  // hour and give 60 min, not 1 h, while 5400 s are 1.5 hours and give 2 h.
  expect([-5, 3590, 5400, 172_800].map((s) => hace(antes(s), AHORA))).toEqual([
    'hace 0 s',
    'hace 60 min',
    'hace 2 h',
    'hace 2 d',
  ]);
});

// The first three rows are recognised by their detail, with an empty message; the last two by the
// message alone.
test.each<[string, AltaRechazada, string]>([
  ['', { codigo: 'ENROLAMIENTO_EN_CURSO' }, 'Ya se está conectando.'],
  ['', { causa: 'host_key_no_coincide' }, 'No se ha cambiado nada.'],
  ['', { paso: 'huella' }, 'No se llega al servidor.'],
  ['Falta el campo "token".', {}, 'El enlace no es válido.'],
  ['ECONNREFUSED 127.0.0.1:4000', {}, 'No se ha podido completar.'],
])('the refusal %j %j reads «%s»', (mensaje, detalle, texto) => {
  expect(mensajeErrorEnlace(mensaje, detalle)).toContain(texto);
});

test.each<[Partial<ErrorDeAlta>, boolean, RegExp]>([
  [{ causa: 'clave_rechazada' }, true, /^El panel no ha aceptado .* todo como estaba\.$/],
  [{ causa: 'sin_respuesta' }, false, /^No se llega .* se seguirá intentando solo\.$/],
  [{ paso: 'enlace' }, false, /te lo dio el panel\.$/],
  [
    { mensaje: 'Mal. No se ha podido recuperar la configuración anterior.' },
    false,
    /^No se ha podido recuperar .* soporte\.$/,
  ],
])('an enrolment that ends with %j says what is left', (error, revertido, texto) => {
  // The row is spread last, so it replaces the default step or message. In the last row the
  // pattern is anchored at the start, which proves that the leading "Mal." is dropped.
  expect(mensajeFalloOperacion({ error: { paso: 'tunel', mensaje: 'ssh', ...error }, revertido })).toMatch(
    texto,
  );
});

test("a terminal's code is told from other texts", () => {
  // Case and the hyphen do not matter. The others fail for being four letters and then four
  // digits, for holding a 0, and for having nine characters.
  expect(['k7m2-9xqp', 'ABCD2345', 'K7M29XQ0', 'K7M29XQPA'].filter(esCodigoTerminal)).toEqual(['k7m2-9xqp']);
});
