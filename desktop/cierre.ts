// However the program ends, the base is closed exactly once and in order.
import type { ServidorEnMarcha } from '../server/index.ts';
import { parteDe } from '../server/partes.ts';
import { fijarMotivoCierre, leerMotivoCierre } from '../server/services/tunel/motivoCierre.ts';
import type { Cascaron } from './cascaron/tipos.ts';
import type { Partes } from './partes.ts';

const TOPE_COPIA_AL_CERRAR_MS = 30_000;
/** Time for the screen to say that the program has to be opened again by hand. */
const PAUSA_ANTES_DE_SALIR_MS = 1500;

export type Cierre = ReturnType<typeof crearCierre>;

export function crearCierre({
  cascaron,
  partes,
  servidor,
}: {
  cascaron: Cascaron;
  partes: Pick<Partes, 'copiaAlCerrar'>;
  servidor(): ServidorEnMarcha | null;
}) {
  let cerrando = false;
  let avisoCierreHecho = false;
  let volver = false;
  const paradas: (() => void)[] = [];

  function cerrarLimpio(): void {
    if (cerrando) return;
    cerrando = true;
    for (const parar of paradas) parar();
    servidor()?.close();
  }

  async function avisarCierreAlMaster(): Promise<void> {
    const tunel = parteDe(servidor()?.app, 'tunel');
    if (!tunel || cerrando) return;
    try {
      await tunel.cierreOrdenado(leerMotivoCierre());
    } catch {
      // The central server will notice by itself.
    }
  }

  async function hacerCopiaAlCerrar(): Promise<void> {
    const abierto = servidor();
    if (!abierto) return;
    let reloj: NodeJS.Timeout | undefined;
    const tope = new Promise((resolver) => {
      reloj = setTimeout(resolver, TOPE_COPIA_AL_CERRAR_MS);
    });
    try {
      await Promise.race([partes.copiaAlCerrar(abierto), tope]);
    } catch (error) {
      console.error('[copia]', (error as Error).message);
    } finally {
      clearTimeout(reloj);
    }
  }

  async function reiniciarApp(): Promise<void> {
    fijarMotivoCierre('reinicio');
    await avisarCierreAlMaster();
    cerrarLimpio();
    await cascaron.reiniciar();
  }

  cascaron.alPedirSalir((retener) => {
    if (avisoCierreHecho || !servidor()) return cerrarLimpio();
    retener();
    avisoCierreHecho = true;
    void Promise.all([hacerCopiaAlCerrar(), avisarCierreAlMaster()]).then(() => {
      cerrarLimpio();
      if (volver) void cascaron.reiniciar();
      else cascaron.pedirSalir();
    });
  });
  cascaron.alTerminarSesion(() => {
    avisoCierreHecho = true;
    void avisarCierreAlMaster();
    cerrarLimpio();
  });

  return {
    cerrarLimpio,
    /** What has to stop before the base closes. */
    alCerrar: (parar: () => void): void => void paradas.push(parar),
    reiniciarApp,
    /** Opened again while the copy is still being made: starts anew when it is done. False when not closing. */
    volverAlAcabar(): boolean {
      volver = avisoCierreHecho;
      return volver;
    },
    /** The reset itself is applied at the next start. */
    reiniciarPorReset(): { reinicia: boolean } {
      if (cascaron.empaquetada) void reiniciarApp();
      else setTimeout(cascaron.pedirSalir, PAUSA_ANTES_DE_SALIR_MS);
      return { reinicia: cascaron.empaquetada };
    },
  };
}
