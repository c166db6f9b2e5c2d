// Puts a staged restore in place before the base is opened. The data are only ever renamed, and a rename whose
// source is gone is skipped: a start after a power cut simply goes on.
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import type { Restauracion } from '../../montaje/servidor.ts';
import { A_FONDO, escribirEntero, motivoLegible, renombrarYa } from '../../utils/disco.ts';
import { mensajeDe } from '../../utils/fallo.ts';
import { intentar } from '../../utils/segundoPlano.ts';
import { ANTES_DE_RESTAURAR, BASE, FOTOS, PENDIENTE, PLANTILLA } from './archivos.ts';

const LISTO = 'LISTO';
const APLICANDO = 'APLICANDO';

type Rutas = ReturnType<typeof rutasDe>;

const rutasDe = (dbPath: string) => ({
  datos: dirname(dbPath),
  base: basename(dbPath),
  pendiente: join(dirname(dbPath), PENDIENTE),
  antes: join(dirname(dbPath), ANTES_DE_RESTAURAR),
});

/** Throws only when the old base is out of its place and cannot be put back: no empty one may be made there. */
export function aplicarRestauracionPendiente(dbPath: string, destinoPlantilla: string): Restauracion {
  const rutas = rutasDe(dbPath);
  const { datos, pendiente, antes } = rutas;
  if (!existsSync(pendiente)) return { aplicada: false };
  const aplicando = () => existsSync(join(pendiente, APLICANDO));
  let resultado: Restauracion = { aplicada: false };
  try {
    if (hayRestauracionPendiente(datos)) {
      if (!existsSync(join(pendiente, BASE))) throw new Error('falta la base de datos preparada');
      rmSync(antes, A_FONDO);
      mkdirSync(antes);
      renombrarYa(join(pendiente, LISTO), join(pendiente, APLICANDO));
    }
    if (aplicando()) {
      if (existsSync(join(pendiente, BASE))) cambiarDatos(rutas);
      intentar('[copia] no se pudo restaurar la plantilla del ticket:', () =>
        cambiarPlantilla(rutas, destinoPlantilla),
      );
      resultado = { aplicada: true };
    }
  } catch (error) {
    console.error('[copia] no se pudo aplicar la restauración:', mensajeDe(error));
    if (aplicando()) deshacer(rutas);
    resultado = { aplicada: false, error: motivoLegible(error) };
  }
  intentar('[copia] no se pudo borrar la restauración preparada:', () => {
    quitarMarcas(datos);
    rmSync(pendiente, A_FONDO);
  });
  return resultado;
}

export const hayRestauracionPendiente = (dataDir: string): boolean =>
  existsSync(join(dataDir, PENDIENTE, LISTO));

export const marcarLista = (dataDir: string, datos: object): void =>
  escribirEntero(
    join(dataDir, PENDIENTE, LISTO),
    JSON.stringify({ ...datos, preparada: new Date().toISOString() }),
  );

/** Comes before deleting the pending folder: what a power cut leaves of it must never be applied. */
export function quitarMarcas(dataDir: string): void {
  for (const marca of [LISTO, APLICANDO]) rmSync(join(dataDir, PENDIENTE, marca), A_FONDO);
}

function cambiarDatos({ datos, base, pendiente, antes }: Rutas): void {
  for (const nombre of [`${base}-wal`, `${base}-shm`, base]) mover(nombre, datos, antes);
  if (existsSync(join(pendiente, FOTOS))) {
    mover(FOTOS, datos, antes);
    mover(FOTOS, pendiente, datos);
  }
  renombrarYa(join(pendiente, BASE), join(datos, base));
}

/** Goes by what has been put aside, not by what this start did: an earlier one may have done part of it. */
function deshacer({ datos, base, pendiente, antes }: Rutas): void {
  try {
    if (existsSync(join(antes, FOTOS))) mover(FOTOS, datos, pendiente);
    for (const nombre of [FOTOS, base, `${base}-shm`, `${base}-wal`]) mover(nombre, antes, datos);
  } catch (error) {
    const consejo = `Los datos anteriores están en ${antes}. Reinicia el PC y vuelve a abrir Tavol.`;
    throw new Error(`la restauración se ha quedado a medias (${motivoLegible(error)}). ${consejo}`);
  }
}

/** The template may live on another disk than the data, so it is copied. */
function cambiarPlantilla({ pendiente, antes }: Rutas, destino: string): void {
  if (!existsSync(join(pendiente, PLANTILLA))) return;
  if (existsSync(destino) && !existsSync(join(antes, PLANTILLA)))
    escribirEntero(join(antes, PLANTILLA), readFileSync(destino));
  escribirEntero(destino, readFileSync(join(pendiente, PLANTILLA)));
}

function mover(nombre: string, de: string, a: string): void {
  if (existsSync(join(de, nombre))) renombrarYa(join(de, nombre), join(a, nombre));
}
