// One dated file of the base a day, kept for some days.
import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { EstadoCopiasDiarias, ResultadoCopiaDiaria } from '../../../comun/tipos/copias.ts';
import type { Base } from '../../db/sqlite.ts';
import { PARCIAL, renombrar } from '../../utils/disco.ts';
import { mensajeDe } from '../../utils/fallo.ts';
import { fechaDeUtc, selloLocal } from '../../utils/fechas.ts';
import { crearAlarma, type Reloj } from '../../utils/reloj.ts';
import { enElActo } from '../../utils/segundoPlano.ts';
import { getConfig } from '../config/configService.ts';
import { estaVacia } from './baseSuelta.ts';
import {
  anotarCopia,
  anotarFallo,
  aparte,
  carpetaDeCopias,
  type EntornoDeCopias,
  enCarpetaDeCopias,
  historialDeCopias,
  porTurno,
} from './entorno.ts';

const PRIMERA_MS = 30_000;
const HORA_MS = 3_600_000;
const DIA_MS = 24 * HORA_MS;
const DIAS_POR_DEFECTO = 30;

export const hacerCopiaDiaria = (entorno: EntornoDeCopias): Promise<ResultadoCopiaDiaria> =>
  porTurno(entorno.db, async () => {
    const { db } = entorno;
    try {
      const carpeta = carpetaDeCopias(entorno);
      const dias = diasQueSeConservan(db);
      const ruta = join(carpeta, `pos-${selloLocal()}.db`);
      const resumen = await enCarpetaDeCopias(carpeta, async () => {
        const contado = await aparte('tomarInstantanea', db.ruta, ruta + PARCIAL);
        await renombrar(ruta + PARCIAL, ruta);
        return contado;
      });
      const copia = { ruta, tamano: (await stat(ruta)).size };
      anotarCopia(db, copia, null);
      // After a reset or a lost base, the old copies may be all that is left.
      if (!estaVacia(resumen)) await borrarViejas(carpeta, dias);
      return { ok: true, ...copia };
    } catch (error) {
      return anotarFallo(db, error);
    }
  });

/** Looks soon after the start, and then every hour, whether the daily copy is due. Gives what stops it. */
export function iniciarBackupsAutomaticos(entorno: EntornoDeCopias, reloj: Reloj): () => void {
  const alarma = crearAlarma(reloj);
  function comprobar(): void {
    alarma.poner(HORA_MS, comprobar);
    enElActo('copia', async () => tocaCopia(entorno.db, reloj.ahora()) && hacerCopiaDiaria(entorno));
  }
  alarma.poner(PRIMERA_MS, comprobar);
  return alarma.quitar;
}

export const estadoCopiasDiarias = (entorno: EntornoDeCopias): EstadoCopiasDiarias => ({
  carpeta: carpetaDeCopias(entorno),
  retenerDias: diasQueSeConservan(entorno.db),
  ultimoBackup: historialDeCopias(entorno.db, 1)[0] ?? null,
});

/** Full copies, which have a `detalle`, do not put it off; nor does a row from a clock that ran days ahead. */
function tocaCopia(db: Base, ahora: number): boolean {
  const ultima = db.sql.get<{ created_at: string }>`SELECT created_at FROM copias_seguridad
    WHERE estado = 'ok' AND detalle IS NULL ORDER BY id DESC LIMIT 1`;
  return !ultima || Math.abs(ahora - fechaDeUtc(ultima.created_at).getTime()) >= DIA_MS;
}

function diasQueSeConservan(db: Base): number {
  const dias = Number(getConfig(db, 'backup_retener_dias'));
  return Number.isInteger(dias) && dias > 0 ? dias : DIAS_POR_DEFECTO;
}

async function borrarViejas(carpeta: string, dias: number): Promise<void> {
  const limite = Date.now() - dias * DIA_MS;
  for (const nombre of await readdir(carpeta).catch(() => [])) {
    if (!/^pos-.*\.db$/.test(nombre)) continue;
    const ruta = join(carpeta, nombre);
    try {
      if ((await stat(ruta)).mtimeMs < limite) await rm(ruta);
    } catch (error) {
      console.error('[copia] no se pudo borrar una copia antigua:', mensajeDe(error));
    }
  }
}
