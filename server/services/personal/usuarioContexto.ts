// Who asks for the work in progress, why and from which device.
import { AsyncLocalStorage } from 'node:async_hooks';
import type { Usuario } from '../../../comun/tipos/usuario.ts';

interface ContextoDePeticion {
  usuario?: Usuario | null;
  motivo?: string | null;
  /** `principal`, or `t` and the number of a paired terminal. */
  equipo?: string | null;
}

const almacen = new AsyncLocalStorage<ContextoDePeticion>();

/** Runs `trabajo`, and everything it starts, in someone's name. */
export const ejecutarCon = <T>(contexto: ContextoDePeticion, trabajo: () => T): T =>
  almacen.run(contexto, trabajo);

/** Null outside any request: timers, retries, start-up. */
export const contexto = (): ContextoDePeticion | null => almacen.getStore() ?? null;

export const usuarioActual = (): Usuario | null => contexto()?.usuario ?? null;
export const usuarioIdActual = (): number | null => usuarioActual()?.id ?? null;
export const motivoActual = (): string | null => contexto()?.motivo ?? null;
export const equipoActual = (): string | null => contexto()?.equipo ?? null;
