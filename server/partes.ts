// The stateful parts that areas share by name. A part is absent until `montaje/` has built it.
import type { FilaUsuario } from './services/personal/usuariosService.ts';
import type { ClienteTerminales } from './services/red/altaTerminales.ts';
import type { EnlaceMaster } from './services/tunel/enlaceMaster.ts';

export interface Partes {
  cartaWeb: { marcarCartaCambiada(): void };

  tunel: EnlaceMaster & {
    cliente?: ClienteTerminales;
    /** Caps itself at 3 s. */
    cierreOrdenado?(motivo: string): Promise<unknown>;
    bloqueo?: unknown;
    log?: unknown;
  };

  copiaNube: { alCerrarCaja(): unknown; alCambiarElLocal(): unknown };

  cartaMaster: { marcarCambiada(): void };

  usuariosSync: { encolarPin(usuario: FilaUsuario, pin: string): void; encolarUsuario(id: number): void };

  anuncioPrincipal: { detener(): Promise<void> };
}

/** Whatever holds the shared objects: the HTTP application. */
export interface Registro {
  get(nombre: string): unknown;
}

export const parteDe = <N extends keyof Partes>(
  app: Registro | undefined,
  nombre: N,
): Partes[N] | undefined => app?.get(nombre) as Partes[N] | undefined;
