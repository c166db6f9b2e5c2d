// The usual scene, linked to the online-menu service and with the job's time in the test's hand.
import { afterEach, beforeEach, vi } from 'vitest';
import type { ResumenCartaWeb } from '../../comun/tipos/cartaWeb.ts';
import type { OpcionesServidor } from '../../server/montaje/servidor.ts';
import { abrirTiendaWeb, type TiendaWeb } from '../terceros/tiendaWeb.ts';
import { abrirEnCadaPrueba, ana, local } from './escena.ts';
import { crearRelojDePrueba, type RelojDePrueba } from './reloj.ts';

export const PASADA_MS = 12_000;

export let tienda: TiendaWeb;
export let reloj: RelojDePrueba;

/** `abrir` sets the scene beneath it. */
export function abrirConTienda(abrir: typeof abrirEnCadaPrueba = abrirEnCadaPrueba): void {
  const opciones: Partial<OpcionesServidor> = {};
  beforeEach(() => {
    reloj = crearRelojDePrueba();
    opciones.relojDeCartaWeb = reloj;
  });
  abrir(opciones);
  beforeEach(async () => {
    // The first pass finds the link off; from here on one falls due at the end of each interval.
    await reloj.avanzar(3000);
    tienda = await abrirTiendaWeb(local);
  });
  afterEach(() => {
    tienda.cerrar();
    vi.restoreAllMocks();
  });
}

export const pasada = (): Promise<void> => reloj.avanzar(PASADA_MS);

export const resumen = (): Promise<ResumenCartaWeb> => ana.lograr('GET', '/api/cartaweb/estado');

export const ajustar = (clave: string, valor: string) =>
  ana.lograr('PUT', `/api/config/cartaweb_${clave}`, { valor, secret: clave === 'token' });
