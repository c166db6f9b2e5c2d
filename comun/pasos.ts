// Which steps of a product are asked, given what has been chosen so far.
import { clave } from './nombres.ts';

interface PasoCondicional {
  nombre: string;
  solo_si: { grupo: string; opcion: string } | null;
}

/**
 * One answer per step, in their order. A conditional step follows the nearest earlier step of the name that
 * it gives, and only while that step is active itself. `siRota` is the answer when no earlier step has it:
 * a screen does not ask such a step, the server does not let it block a sale.
 */
export function pasosActivos<P extends PasoCondicional>(
  pasos: readonly P[],
  textosElegidos: (paso: P) => readonly string[],
  siRota: boolean,
): boolean[] {
  const claves = pasos.map((paso) => clave(paso.nombre));
  const activos: boolean[] = [];
  for (const [i, { solo_si }] of pasos.entries()) {
    if (!solo_si) {
      activos.push(true);
      continue;
    }
    const referencia = i === 0 ? -1 : claves.lastIndexOf(clave(solo_si.grupo), i - 1);
    const anterior = pasos[referencia];
    const opcion = clave(solo_si.opcion);
    activos.push(
      anterior
        ? activos[referencia] === true && textosElegidos(anterior).some((texto) => clave(texto) === opcion)
        : siRota,
    );
  }
  return activos;
}
