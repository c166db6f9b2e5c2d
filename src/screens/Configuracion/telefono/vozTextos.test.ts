/*
 * Checks the warnings and the fallback sentence of the voice card against small hand-made cards.
 * Each case leaves out or distorts some part of a complete card, down to an empty one.
 */
import { expect, test } from 'vitest';
import type { FichaDeVoz } from '../../../../comun/tipos/telefono.ts';
import { avisosDeVoz, textoPlanB } from './vozTextos.ts';

/**
 * This and the next two constants are the complete pieces of a card, so a case is warned only
 * about what it omits.
 */
const agente = { id: 'a1' };
const plan_b = { tipo: 'telefono' };
const conexion = { token_configurado: true, configuracion_aplicada: true, motor_con_conexion: true };

// The padded " 955 " proves that numbers are trimmed, and the empty entry that a missing number is
// shown as a dash.
test.each<[string, FichaDeVoz, string[]]>([
  ['a shared agent', { agente, conexion, numeros: [{ plan_b }] }, []],
  ['an agent for each number', { conexion, numeros: [{ agente, plan_b }] }, []],
  [
    'nothing',
    {},
    ['ningún número de voz', 'Ningún número tiene agente', 'token', 'configuración', 'motor de voz'],
  ],
  [
    'bare numbers',
    { conexion, numeros: [{ agente, plan_b }, { numero: ' 955 ' }, {}] },
    ['El número 955 no tiene', 'El número — no tiene', 'Falta el Plan B'],
  ],
])('the warnings of a card with %s', (_caso, ficha, avisos) => {
  // Expected texts are fragments, but the array must match in length and order, so an extra or
  // misplaced warning fails.
  expect(avisosDeVoz(ficha)).toEqual(avisos.map((aviso) => expect.stringContaining(aviso)));
});

test.each([
  [
    { tipo: 'agente_respaldo', agente_id: 'b2', telefono: '600' },
    'pasa al agente de respaldo b2 / al móvil 600',
  ],
  [{ tipo: 'agente_respaldo', telefono: '600' }, 'pasa al agente de respaldo / al móvil 600'],
  [{ tipo: 'telefono', telefono: ' ' }, 'llama al móvil'],
  [{ tipo: 'otro' }, null],
])('the fallback %j', (plan, texto) => {
  // The null of the unknown kind passes through the && and is compared as it is.
  expect(textoPlanB(plan)).toBe(texto && `Si falla nuestro motor: ${texto}`);
});
