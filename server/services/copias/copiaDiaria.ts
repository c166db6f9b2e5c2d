// One dated file of the base a day, kept for some days.
import { readdir, rm, stat } from 'node:fs/promises';
import { basename, join, relative } from 'node:path';
import type {
  AvisoDeCopias,
  EstadoCopiasDiarias,
  ResultadoCopiaDiaria,
} from '../../../comun/tipos/copias.ts';
import type { Base } from '../../db/sqlite.ts';
import { PARCIAL, renombrar } from '../../utils/disco.ts';
import { mensajeDe } from '../../utils/fallo.ts';
import { fechaDeUtc, selloLocal } from '../../utils/fechas.ts';
import { crearAlarma, type Reloj } from '../../utils/reloj.ts';
import { enElActo } from '../../utils/segundoPlano.ts';
import { getConfig } from '../config/configService.ts';
import { estaVacia } from './baseSuelta.ts';
import { rutaCopia } from './copiaCompleta.ts';
import {
  anotarCopia,
  anotarFallo,
  aparte,
  carpetaDeCopias,
  carpetaPorDefecto,
  type EntornoDeCopias,
  enCarpetaDeCopias,
  historialDeCopias,
  porTurno,
} from './entorno.ts';

const PRIMERA_MS = 30_000;
const HORA_MS = 3_600_000;
const DIA_MS = 24 * HORA_MS;
const DIAS_POR_DEFECTO = 30;
const RESERVA = 'En la carpeta habitual: ';

export const hacerCopiaDiaria = (entorno: EntornoDeCopias): Promise<ResultadoCopiaDiaria> =>
  porTurno(entorno.db, async () => {
    const { db } = entorno;
    const carpeta = carpetaDeCopias(entorno);
    try {
      const copia = await copiarEn(carpeta, db);
      anotarCopia(db, copia, null);
      return { ok: true, ...copia };
    } catch (error) {
      return anotarFallo(db, error, '', carpeta);
    }
  });

/** Once a day while the chosen folder keeps failing. It is not the day's copy, which is still tried every hour. */
const hacerCopiaDeReserva = (entorno: EntornoDeCopias, ahora: number): Promise<void> =>
  porTurno(entorno.db, async () => {
    const { db } = entorno;
    const reserva = avisoDeCopias(entorno)?.reserva;
    if (!reserva || !haceUnDia(ultimaReserva(db), ahora)) return;
    try {
      const copia = await copiarEn(reserva.carpeta, db);
      anotarCopia(db, copia, RESERVA + basename(copia.ruta));
    } catch (error) {
      anotarFallo(db, error, RESERVA);
    }
  });

async function copiarEn(carpeta: string, db: Base): Promise<{ ruta: string; tamano: number }> {
  const dias = diasQueSeConservan(db);
  const ruta = join(carpeta, `pos-${selloLocal()}.db`);
  const resumen = await enCarpetaDeCopias(carpeta, async () => {
    const contado = await aparte('tomarInstantanea', db.ruta, ruta + PARCIAL);
    await renombrar(ruta + PARCIAL, ruta);
    return contado;
  });
  const { size: tamano } = await stat(ruta);
  // After a reset or a lost base, the old copies may be all that is left.
  if (!estaVacia(resumen)) await borrarViejas(carpeta, dias);
  return { ruta, tamano };
}

/** Looks soon after the start, and then every hour, whether the daily copy is due. Gives what stops it. */
export function iniciarBackupsAutomaticos(entorno: EntornoDeCopias, reloj: Reloj): () => void {
  const alarma = crearAlarma(reloj);
  function comprobar(): void {
    alarma.poner(HORA_MS, comprobar);
    enElActo('copia', async () => {
      if (!haceUnDia(ultimaDiaria(entorno.db), reloj.ahora())) return;
      const { ok } = await hacerCopiaDiaria(entorno);
      if (!ok) await hacerCopiaDeReserva(entorno, reloj.ahora());
    });
  }
  alarma.poner(PRIMERA_MS, comprobar);
  return alarma.quitar;
}

export const estadoCopiasDiarias = (entorno: EntornoDeCopias): EstadoCopiasDiarias => ({
  carpeta: carpetaDeCopias(entorno),
  retenerDias: diasQueSeConservan(entorno.db),
  ultimoBackup: historialDeCopias(entorno.db, 1)[0] ?? null,
});

interface Hecha {
  created_at: string;
}

/** Full copies have a `detalle`, and do not put it off. */
const ultimaDiaria = (db: Base): Hecha | undefined =>
  db.sql.get<Hecha>`SELECT created_at FROM copias_seguridad
    WHERE estado = 'ok' AND detalle IS NULL ORDER BY id DESC LIMIT 1`;

const ultimaReserva = (db: Base): Hecha | undefined =>
  db.sql.get<Hecha>`SELECT created_at FROM copias_seguridad
    WHERE estado = 'ok' AND detalle LIKE ${`${RESERVA}%`} ORDER BY id DESC LIMIT 1`;

/** A row from a clock that ran days ahead puts nothing off. */
const haceUnDia = (copia: Hecha | undefined, ahora: number): boolean =>
  !copia || Math.abs(ahora - fechaDeUtc(copia.created_at).getTime()) >= DIA_MS;

/** For the screens, once the folder that is set now has taken no copy for a whole day of tries. */
export function avisoDeCopias(entorno: EntornoDeCopias): AvisoDeCopias | null {
  const { db, documentos } = entorno;
  const carpeta = carpetaDeCopias(entorno);
  // A stick that is only there at closing takes the full copy.
  const { desde } = db.sql.get<{ desde: number }>`SELECT coalesce(max(id), 0) AS desde FROM copias_seguridad
    WHERE estado = 'ok' AND (detalle IS NULL OR ruta = ${rutaCopia(entorno)})` as { desde: number };
  // Between two tries the PC may have been off for a night, which counts, or for days, which do not.
  const { segundos } = db.sql.get<{ segundos: number }>`SELECT total(hueco) AS segundos FROM (
      SELECT unixepoch(created_at) - lag(unixepoch(created_at)) OVER (ORDER BY id) AS hueco
      FROM copias_seguridad
      WHERE estado = 'error' AND ruta = ${carpeta} AND id > ${desde})
    WHERE hueco BETWEEN 0 AND ${(DIA_MS + HORA_MS) / 1000}` as { segundos: number };
  if (segundos * 1000 < DIA_MS) return null;
  const habitual = carpetaPorDefecto(documentos);
  if (!relative(carpeta, habitual)) return { carpeta, reserva: null };
  const ultima = db.sql.get<{ estado: string }>`SELECT estado FROM copias_seguridad
    WHERE detalle LIKE ${`${RESERVA}%`} AND id > ${desde} ORDER BY id DESC LIMIT 1`;
  return { carpeta, reserva: { carpeta: habitual, seGuarda: ultima?.estado !== 'error' } };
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
