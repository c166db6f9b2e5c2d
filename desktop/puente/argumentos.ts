import type { DatosDeVentana } from '../../comun/tipos/puente.ts';

/** What a window's arguments say to its page; the terminal token never travels with them. */
export function leerArgumentos(
  argumentos: string[],
): Omit<DatosDeVentana, 'terminalToken' | 'sinAplicar' | 'sinPuerto'> {
  const valor = (nombre: string) =>
    argumentos.find((a) => a.startsWith(`--${nombre}=`))?.slice(nombre.length + 3);
  const modo = valor('modo') ?? 'servidor';
  return {
    apiBaseUrl: valor('api-base-url') ?? 'http://localhost:4000',
    canal: valor('canal') === 'kiosco' ? 'kiosco' : 'barra',
    modo: modo === 'servidor' || modo === 'cliente' ? modo : '',
    modoPendiente: argumentos.includes('--modo-pendiente=1'),
  };
}
