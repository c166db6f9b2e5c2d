// Keeps a recent copy of the whole restaurant at the central server, and brings it back.
import type { CualCopia, RestauracionDeLaNube } from '../../../comun/tipos/copiaNube.ts';
import { fallo } from '../../utils/fallo.ts';
import { enElActo } from '../../utils/segundoPlano.ts';
import { quitarAbandonadas } from './carpetaTemporal.ts';
import { crearHorario, type MediosDelHorario } from './horario.ts';
import { hayMaster } from './registro.ts';
import { type MediosDeRestauracion, traerCopia } from './restaurarDesdeNube.ts';
import { crearSubidas } from './subidas.ts';

export type CopiaNube = ReturnType<typeof crearCopiaNube>;

/**
 * Joins uploads, schedule and restore over one set of medios. The schedule gets subidas.subir, so
 * uploads it starts and those asked for by callers go through the same function.
 */
export function crearCopiaNube(
  medios: Parameters<typeof crearSubidas>[0] & MediosDelHorario & MediosDeRestauracion,
) {
  const subidas = crearSubidas(medios);
  const horario = crearHorario(medios, subidas.subir);

  // The iniciar and detener below must come after the two spreads, because they replace the
  // members of the same name.
  return {
    ...subidas,
    ...horario,
    iniciar(): void {
      horario.iniciar();
      enElActo('copia-nube', () => quitarAbandonadas(medios.directorioTemporal));
    },
    // The schedule stops first, so that no alarm asks for an upload once subidas has stopped.
    detener(): void {
      horario.detener();
      subidas.detener();
    },
    /** Fails with the `codigo` SIN_COPIA when the central server holds nothing to restore. */
    async restaurarDesdeNube({ cual = 'latest' }: { cual?: CualCopia } = {}): Promise<RestauracionDeLaNube> {
      // As the method is async, both refusals reach the caller as a rejected promise, before
      // traerCopia has begun.
      if (!hayMaster(medios.db))
        throw fallo(
          'Este equipo no está conectado al master: no se puede traer la copia de la nube.',
          409,
          'SIN_MASTER',
        );
      if (subidas.estado().enCurso)
        throw fallo('Hay una copia subiéndose ahora mismo: espera a que termine.', 409, 'EN_CURSO');
      return traerCopia(medios, cual);
    },
  };
}
