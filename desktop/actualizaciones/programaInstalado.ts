import type { ProgramaInstalado } from '../../server/services/actualizaciones/actualizador.ts';
import { fijarMotivoCierre } from '../../server/services/tunel/motivoCierre.ts';
import type { Cascaron } from '../cascaron/tipos.ts';

/** What the updater needs of this PC; a copy of the sources has none of it. */
export function programaInstalado(cascaron: Cascaron): ProgramaInstalado | undefined {
  if (!cascaron.empaquetada) return undefined;
  return {
    descargas: cascaron.carpetaDescargas,
    lanzar: cascaron.lanzarInstalador,
    salir() {
      fijarMotivoCierre('actualizacion');
      cascaron.pedirSalir();
    },
  };
}
