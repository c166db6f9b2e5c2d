// A principal is announced only while a terminal could pair with it.
import { mensajeDe } from '../../utils/fallo.ts';
import type { Anunciador, DatosAnunciados } from './mdns.ts';

interface Dependencias {
  mdns: Anunciador;
  admiteAltas(): boolean;
  leerDatos(): DatosAnunciados;
  /** This PC's addresses: the announcement carries them. */
  leerRed(): string[];
}

export type AnuncioPrincipal = ReturnType<typeof crearAnuncioPrincipal>;

export function crearAnuncioPrincipal({ mdns, admiteAltas, leerDatos, leerRed }: Dependencias) {
  let anunciado = '';
  let detenido = false;
  let turno = Promise.resolve();

  async function evaluar(): Promise<void> {
    if (detenido || !admiteAltas()) return retirar();
    const datos = leerDatos();
    const firma = JSON.stringify([datos, leerRed().toSorted()]);
    if (firma === anunciado && mdns.enPie()) return;
    await mdns.publicar(datos);
    anunciado = firma;
  }

  function retirar(): Promise<void> {
    anunciado = '';
    return mdns.detener();
  }

  /** It never fails: what cannot be read or published is not announced until the next look. */
  function revisar(): Promise<void> {
    turno = turno.then(evaluar).catch((error) => {
      console.warn('[mdns]', mensajeDe(error));
      return retirar().catch(() => {});
    });
    return turno;
  }

  return {
    revisar,
    /** It withdraws the announcement for good. */
    detener(): Promise<void> {
      detenido = true;
      return revisar();
    },
  };
}
