/*
 * Checks the one-line summary of a print rule as exact text. Each case overrides a few fields of a
 * common base rule, so its expected sentence shows what those fields change.
 */
import { expect, test } from 'vitest';
import type { ReglaImpresion } from '../../../../comun/tipos/impresion.ts';
import { resumenReglaImpresion } from './reglasDeImpresion.ts';

const COCINAS = [
  { id: 1, nombre: 'Horno', impresora: '' },
  { id: 2, nombre: 'Plancha', impresora: '' },
];
/**
 * A delivery rule, the type for which 'reparto' is a valid moment. Its empty printer and inherited
 * QR add no words to the summary.
 */
const REGLA: ReglaImpresion = {
  id: 'delivery',
  nombre: 'Domicilio',
  ticket: 'si',
  ticket_cuando: 'entrar',
  ticket_pagados: 'si',
  ticket_copias: 1,
  impresora: '',
  qr: 'heredar',
  cocina1_cuando: 'entrar',
  cocina2_cuando: 'no',
  cocinas_copias: 1,
};

// The last case sets a printer with the ticket turned off: 'Barra' must not appear in the
// sentence.
test.each<[Partial<ReglaImpresion>, string]>([
  [{}, 'Ticket: al entrar el pedido (1 copia) · Horno: al entrar el pedido (1 copia) · Plancha: no imprime.'],
  [
    {
      ticket_cuando: 'reparto',
      ticket_copias: 2,
      impresora: 'Barra',
      qr: 'no',
      ticket_pagados: 'no',
      cocina1_cuando: 'no',
    },
    'Ticket: al pasar a «En reparto» (2 copias en Barra, sin QR, salvo si ya viene pagado) · Horno: no imprime · Plancha: no imprime.',
  ],
  [
    { ticket: 'no', impresora: 'Barra', cocina1_cuando: 'no', cocina2_cuando: 'manual', cocinas_copias: 3 },
    'Ticket: no se imprime · Horno: no imprime · Plancha: solo a mano (3 copias).',
  ],
])('a rule with %o reads as one line', (cambios, resumen) => {
  expect(resumenReglaImpresion({ ...REGLA, ...cambios }, COCINAS)).toBe(resumen);
});
