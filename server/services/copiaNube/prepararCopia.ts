// The cloud copy is one SQLite file: a snapshot of the base, with the files that live outside it in a table.
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Base } from '../../db/sqlite.ts';
import { getConfig } from '../config/configService.ts';
import { enHilo } from '../copias/enHilo.ts';
import { porTurno } from '../copias/entorno.ts';
import { aIsoZ } from '../tunel/protocolo/protocolo.ts';
import { carpetaTemporal } from './carpetaTemporal.ts';

const MAX_BYTES = 100 * 1024 * 1024;

const aparte = enHilo<typeof import('./escribirCopia.ts')>(new URL('./escribirCopia.ts', import.meta.url));

export interface OpcionesDeCopiaNube {
  dataDir?: string;
  uploadsDir?: string;
  rutaPlantilla?: string;
  maxBytes?: number;
  directorioTemporal?: string;
  versionApp?: string;
  origen?: string;
  ahora?(): number;
}

export type CopiaPreparada = Awaited<ReturnType<typeof prepararCopia>>;

/** The caller must call `limpiar`, whatever happens. A failure leaves nothing behind. */
export const prepararCopia = (db: Base, opciones: OpcionesDeCopiaNube = {}) =>
  porTurno(db, async () => {
    const { directorioTemporal = tmpdir(), ahora = Date.now, maxBytes = MAX_BYTES, ...resto } = opciones;
    const { carpeta, limpiar } = await carpetaTemporal(directorioTemporal, 'tavol-copia-nube-');
    try {
      const ruta = join(carpeta, 'copia.sqlite');
      const tomadaEn = aIsoZ(ahora());
      const escrita = await aparte('escribirCopia', {
        ...{ ...resto, ruta, tomadaEn, maxBytes },
        rutaBase: db.ruta,
        local: getConfig(db, 'local_nombre') ?? '',
        certificado: getConfig(db, 'verifactu_certificado_ruta')?.trim() ?? '',
      });
      return { ruta, tomadaEn, ...escrita, limpiar };
    } catch (error) {
      await limpiar();
      throw error;
    }
  });
