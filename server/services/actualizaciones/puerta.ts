// The update that a PC makes before it opens. Once it has let people in, it never installs anything.
import type { EstadoPuerta } from '../../../comun/tipos/actualizaciones.ts';
import type { EstadoActualizacionManual } from '../../../comun/tipos/puente.ts';
import { crearAlarma, type Reloj } from '../../utils/reloj.ts';
import type { Actualizador } from './actualizador.ts';

type Paso = Pick<EstadoPuerta, 'fase' | 'versionNueva' | 'progreso' | 'error'>;

/** Time to read that the program is going to restart. */
const PAUSA_ANTES_DE_INSTALAR_MS = 2500;

export type Puerta = ReturnType<typeof crearPuerta>;

export function crearPuerta({
  actualizador,
  aplica = () => true,
  emitir,
  reloj,
  topeMs,
}: {
  actualizador: Actualizador;
  aplica?(): boolean;
  emitir(estado: EstadoPuerta): void;
  reloj: Reloj;
  /** People are let in after this long, however slowly the download goes. */
  topeMs: number;
}) {
  const { versionActual } = actualizador;
  const instalacion = crearAlarma(reloj);
  /** A pinned version looks for no other, but has this to tell. */
  const cambioFallido = () => actualizador.versionFijada() && actualizador.intentoFallido();
  const toca = () =>
    aplica() && !process.env.TAVOL_SIN_ACTUALIZAR && (!actualizador.impedimento() || cambioFallido());
  let paso: Paso = { fase: toca() ? 'inactivo' : 'no_aplica', versionNueva: null, progreso: 0, error: null };
  let fallida: string | null = null;

  async function iniciarComprobacionDeArranque(): Promise<void> {
    if (paso.fase !== 'inactivo') return;
    if (!toca()) return poner({ fase: 'no_aplica' });
    fallida = actualizador.intentoFallido();
    if (fallida && actualizador.versionFijada()) return contarUnaVez(fallida);
    reloj.programar(topeMs, vencer);
    poner({ fase: 'comprobando' });
    await actualizador.comprobar();
    // A check that was already running may have told its news before.
    seguir(actualizador.estado());
  }

  function seguir({ fase, versionNueva, progreso, error }: EstadoActualizacionManual): void {
    if (!puedeContinuar() || (fase === paso.fase && progreso === paso.progreso)) return;
    // A release that does not install would otherwise restart the till for ever.
    if (fallida && versionNueva === fallida) omitir(noSePudo(fallida), fallida);
    // It was an older one, chosen by hand: nobody would install it again.
    else if (fallida && fase === 'al_dia') contarUnaVez(fallida);
    else if (fase === 'error' || fase === 'inactivo') omitir(error);
    else if (fase !== 'lista') poner({ fase, versionNueva, progreso });
    else {
      poner({ fase: 'instalando', versionNueva, progreso });
      instalacion.poner(PAUSA_ANTES_DE_INSTALAR_MS, async () => {
        if (!(await actualizador.instalar())) omitir(noSePudo(versionNueva));
      });
    }
  }

  function contarUnaVez(version: string): void {
    omitir(noSePudo(version), version);
    actualizador.olvidarIntento();
  }

  /** The wait is over: only an installer that has already been started goes on. */
  function vencer(): void {
    if (puedeContinuar() || instalacion.puesta()) omitir(null);
  }

  function omitir(error: string | null, versionNueva = paso.versionNueva): void {
    instalacion.quitar();
    poner({ fase: 'omitida', error, versionNueva });
  }

  function poner(cambios: Partial<Paso>): void {
    paso = { ...paso, ...cambios };
    emitir(estado());
  }

  const puedeContinuar = () => paso.fase === 'comprobando' || paso.fase === 'descargando';

  const estado = (): EstadoPuerta => ({
    ...paso,
    versionActual,
    mensaje: mensajeDe(paso, versionActual),
    bloquea: puedeContinuar() || paso.fase === 'instalando',
    puedeContinuar: puedeContinuar(),
  });

  actualizador.alCambiar(seguir);
  return {
    estado,
    iniciarComprobacionDeArranque,
    /** Opens with the installed version; a download goes on, to be installed by hand. */
    continuar(): void {
      if (puedeContinuar()) omitir(null);
    },
  };
}

export const noSePudo = (version: string | null) => `No se pudo instalar la versión ${version}.`;

function mensajeDe({ fase, versionNueva, progreso, error }: Paso, versionActual: string): string {
  switch (fase) {
    case 'comprobando':
      return 'Comprobando si hay actualizaciones…';
    case 'descargando':
      return `Descargando la versión ${versionNueva}… ${progreso}%`;
    case 'instalando':
      return `Instalando la versión ${versionNueva}. La aplicación se reiniciará sola…`;
    case 'al_dia':
      return `La aplicación está en la última versión (${versionActual}).`;
    case 'omitida':
      if (error && versionNueva) return 'La actualización ha fallado: se continúa con la versión instalada.';
      return error
        ? 'No se ha podido comprobar la última versión: se continúa con la versión instalada.'
        : 'Se continúa sin comprobar la última versión.';
    default:
      return '';
  }
}
