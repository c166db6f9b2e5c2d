/** The path itself and all below it: «/api/carta/1» is under «/api/carta», «/api/cartas» is not. */
export const estaBajo = (ruta: string, prefijo: string): boolean =>
  ruta === prefijo || ruta.startsWith(`${prefijo}/`);
