// The scene for what depends on the link's timing: an enrolled restaurant on a clock that the test moves.
// Nothing has been sent yet when the test begins: `await reloj.avanzar(0)` sends the first heartbeat.
import { afterEach, beforeEach } from 'vitest';
import type { CosturasDelEnlace } from '../../server/services/tunel/iniciarTunel.ts';
import { abrirCentral, type Central, tunelDe } from '../terceros/central.ts';
import { crearRelojDePrueba, type RelojDePrueba } from './reloj.ts';
import { abrirRestaurante, type Restaurante } from './restaurante.ts';

export let local: Restaurante;
export let central: Central;
export let reloj: RelojDePrueba;
export let tunel: ReturnType<typeof tunelDe>;

export function enlazarEnCadaPrueba(enlace: CosturasDelEnlace = {}): void {
  beforeEach(async () => {
    reloj = crearRelojDePrueba();
    central = await abrirCentral();
    local = await abrirRestaurante({ enlace: { reloj, random: () => 0.5, ...enlace } });
    await local.todoHecho();
    tunel = tunelDe(local);
    central.enlazar(local);
  });
  afterEach(() => local.cerrar());
}

/** The program ends, and starts again on the same base. */
export async function reabrir(): Promise<void> {
  local = await local.reabrir();
  await local.todoHecho();
  tunel = tunelDe(local);
  central.enlazar(local);
}

export const LATIDO = 'POST /api/slave/heartbeat';

/** The bodies of the heartbeats so far. */
export const latidos = () => central.llamadas(LATIDO).map(({ cuerpo }) => cuerpo);
