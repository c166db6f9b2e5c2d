import { clienteApiDeFondo } from './clienteApi.ts';

let sabido: Promise<string | null> | undefined;

/** A failure is forgotten: the next call asks again. */
function idEsteEquipo(): Promise<string | null> {
  sabido ??= clienteApiDeFondo.getEquipos().then(
    ({ yo }) => yo,
    () => {
      sabido = undefined;
      return null;
    },
  );
  return sabido;
}

/** In doubt it is: better to read of another device's failure than to miss one's own. */
export const esDeEsteEquipo = async (equipo: string | null): Promise<boolean> =>
  !equipo || ((await idEsteEquipo()) ?? equipo) === equipo;
