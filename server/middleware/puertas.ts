// What each path asks of its caller before its route does. The lines of `areas.ts` say it.
import type { Ambito } from '../../comun/eventos.ts';
import { estaBajo } from '../utils/rutas.ts';

/**
 * `nada`: anybody may call, or proves himself to the route in its own way. `dispositivo`: a device of the
 * restaurant, also before anybody has logged in there. `sesion`: a person too, or a machine that needs none.
 */
type Pide = 'nada' | 'dispositivo' | 'sesion';

export interface Area {
  /** For the whole area, or for the paths below it that are named. A session where it says nothing. */
  pide?: Pide | Partial<Record<Pide, readonly string[]>>;
  /** What every screen reads again after a write that succeeded. Orders announce themselves. */
  recarga?: Ambito;
}

declare global {
  namespace Express {
    interface Request {
      pide?: Pide;
    }
  }
}

export type Puertas = (ruta: string) => Pide;

/** The most specific path decides. */
export function crearPuertas(
  areas: readonly (readonly [prefijo: string, area: Area | undefined])[],
): Puertas {
  const puertas = areas
    .flatMap(([prefijo, { pide = {} } = {}]) =>
      Object.entries(typeof pide === 'string' ? { [pide]: [''] } : pide).flatMap(([cosa, debajo]) =>
        debajo.map((ruta) => [prefijo + ruta, cosa as Pide] as const),
      ),
    )
    .sort(([a], [b]) => b.length - a.length);
  return (ruta) => puertas.find(([prefijo]) => estaBajo(ruta, prefijo))?.[1] ?? 'sesion';
}
