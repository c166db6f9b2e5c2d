// The scene of most journeys, set anew for each: a restaurant with its screens, a menu and printers.
import { afterEach, beforeEach } from 'vitest';
import { amueblarCarta, type Carta } from '../test/elenco/carta.ts';
import { abrirImprenta, type Imprenta } from '../test/elenco/papel.ts';
import { abrirLocal, type Local } from './navegador.ts';

export let local: Local;
export let carta: Carta;
/** Nothing prints until the journey names a printer in the settings. */
export let imprenta: Imprenta;

export function abrirEnCadaPrueba(): void {
  beforeEach(async () => {
    imprenta = abrirImprenta();
    local = await abrirLocal();
    carta = amueblarCarta(local.db);
  });
  afterEach(async () => {
    await local.cerrar();
    imprenta.cerrar();
  });
}
