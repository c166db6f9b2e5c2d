/*
 * Checks how a saved order becomes a full sequence, how edits turn that into marks again, and what
 * is saved in the end.
 */
import { expect, test } from 'vitest';
import type { TitulosPasos } from '../../../comun/tipos/producto.ts';
import {
  moverPaso,
  ordenAGuardar,
  ordenConGrupoNuevo,
  ordenPasos,
  ordenPorDefecto,
  ordenSinGrupo,
} from './ordenPasos.ts';

type Orden = NonNullable<TitulosPasos['orden']>;
const FIJOS: Orden = ['ingredientes', 'extras', 'opciones'];

// Surplus marks, repeats and unknown keys drop out; missing groups go after the given steps, and
// missing fixed steps come last in their usual order.
test.each<[number, unknown, unknown[], boolean]>([
  [2, undefined, [0, 1, ...FIJOS], true],
  [2, ['#', '#', ...FIJOS], [0, 1, ...FIJOS], true],
  [2, ['ingredientes', '#'], ['ingredientes', 0, 1, 'extras', 'opciones'], false],
  [1, ['#', '#', 'extras', 'extras', 'otra cosa'], [0, 'extras', 'ingredientes', 'opciones'], false],
  [3, ['#', 'opciones'], [0, 'opciones', 1, 2, 'ingredientes', 'extras'], false],
])('%i groups in the order %j', (grupos, orden, secuencia, porDefecto) => {
  expect(ordenPasos(grupos, orden as Orden)).toEqual(secuencia);
  expect(ordenPorDefecto(grupos, orden as Orden)).toBe(porDefecto);
});

test('steps move, come and go', () => {
  const secuencia = [0, 'extras', 1, 'ingredientes', 'opciones'] as const;
  // The swap gives 1, 0, «ingredientes»; the groups are then numbered afresh as 0, 1, and `grupos`
  // tells the caller how to reorder its own.
  expect(moverPaso([0, 1, 'ingredientes'], 1, -1)).toEqual({
    secuencia: [0, 1, 'ingredientes'],
    grupos: [1, 0],
  });
  expect(moverPaso(secuencia, 1, 1)?.secuencia).toEqual([0, 1, 'extras', 'ingredientes', 'opciones']);
  expect(moverPaso(secuencia, 0, -1)).toBeNull();
  expect(ordenSinGrupo(secuencia, 0)).toEqual(['extras', '#', 'ingredientes', 'opciones']);
  expect(ordenConGrupoNuevo(secuencia, 0)).toEqual(['#', '#', 'extras', '#', 'ingredientes', 'opciones']);
});

test('the saved order leaves out groups without options, and is none when it is the usual one', () => {
  const conOpciones = (grupo: string) => grupo !== 'vacío';
  // Group 1 is empty, so its mark goes and one «#» before the three fixed steps is left: the usual
  // order.
  expect(ordenAGuardar(['a', 'vacío'], ['#', 'ingredientes', '#'], conOpciones)).toBeUndefined();
  expect(ordenAGuardar(['a', 'vacío'], ['ingredientes', '#', '#'], conOpciones)).toEqual([
    'ingredientes',
    '#',
    'extras',
    'opciones',
  ]);
});
