/*
 * Pins down the editor's pure helpers with fixed inputs: first money, lists and step titles, then
 * conditional groups built from blank ones.
 */
import { expect, test } from 'vitest';
import {
  condicionInicial,
  eurosEditables,
  eurosEditablesONulo,
  grupoVacio,
  resumenGrupo,
  textoCondicion,
  titulosAGuardar,
  unirListas,
} from './editorCarta.ts';

test('what a form shows and saves', () => {
  expect([150, 0, null].map(eurosEditables)).toEqual(['1,5', '', '']);
  expect([150, 0, null].map(eurosEditablesONulo)).toEqual(['1,5', '0', '']);
  expect(unirListas(['Tomate'], 'tomate; Cebolla,')).toEqual(['Tomate', 'Cebolla']);
  expect(titulosAGuardar({ ingredientes: '  ', extras: ' Con  todo ', opciones: 'x'.repeat(50) })).toEqual({
    extras: 'Con todo',
    opciones: 'x'.repeat(40),
  });
});

// The condition points at the blank option of «Tamaño», hence the «…». Listing `masa` first still
// finds that option but breaks the order; leaving `tamano` out finds nothing. The blank option
// also counts as 0 in the summary.
test('a conditional group names the answer that opens it, and says when it never will', () => {
  const [tamano, masa] = [grupoVacio('Tamaño', true, '3'), grupoVacio('Masa')];
  masa.soloSi = condicionInicial([tamano, masa], 1);
  expect(textoCondicion([tamano, masa], masa)).toEqual({ texto: 'solo si «Tamaño» = …', rota: false });
  expect(textoCondicion([masa, tamano], masa)?.rota).toBe(true);
  expect(textoCondicion([masa], masa)).toEqual({ texto: 'elige de qué paso depende', rota: true });
  expect(condicionInicial([tamano], 0)).toBeNull();
  expect(resumenGrupo(tamano)).toEqual({ obligatorio: true, opciones: 0, hasta: 3 });
});
