import type { Puente } from '../../comun/tipos/puente.ts';
import type { Cascaron, Operacion, Ventana } from '../cascaron/tipos.ts';

/** What the main process answers for one bridge object: its operations, after the calling window. */
type Atenciones<O extends keyof Puente> = {
  [K in keyof Puente[O] as Puente[O][K] extends (...argumentos: never[]) => Promise<unknown>
    ? K
    : never]?: Puente[O][K] extends (...argumentos: infer A) => Promise<infer R>
    ? (ventana: Ventana, ...argumentos: A) => R | Promise<R>
    : never;
};

export function atenderObjeto<O extends keyof Puente>(
  cascaron: Cascaron,
  objeto: O,
  atenciones: Atenciones<O>,
): void {
  for (const [operacion, f] of Object.entries(atenciones))
    cascaron.atender(`${objeto}.${operacion}`, f as Operacion);
}
