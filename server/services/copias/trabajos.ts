// What the local copies and the restore have a thread do.
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { ResumenDeCopia } from '../../../comun/tipos/copias.ts';
import { abrirArchivo, type Base, instantanea, transaccion } from '../../db/sqlite.ts';
import { volcarAlDisco } from '../../utils/disco.ts';
import { fallo } from '../../utils/fallo.ts';
import { sha256De } from '../../utils/huella.ts';
import { leerJson } from '../../utils/json.ts';
import { BASE, esRutaDeFoto, esRutaSegura, FOTOS, PLANTILLA } from './archivos.ts';
import { conBaseSuelta, estaDanada, hayTabla, resumir } from './baseSuelta.ts';
import { type FilaDeAjuste, ponerAjustesDeEsteEquipo } from './clavesDeEsteEquipo.ts';
import { marcarRestaurada } from './marcaDeRestaurada.ts';

const danada = () => fallo('La base de datos de la copia está dañada', 400);

/** A snapshot that is known to be sound, so that a damaged base never pushes good copies out. */
export async function tomarInstantanea(rutaBase: string, destino: string): Promise<ResumenDeCopia> {
  await instantanea({ ruta: rutaBase }, destino);
  const siDanada = new Error('La base de datos de este equipo está dañada: avisa a soporte.');
  const resumen = conBaseSuelta(destino, 'quick_check', siDanada, resumir);
  volcarAlDisco(destino);
  return resumen;
}

/** Checks the base that a full copy has left in the pending folder. */
export const revisarBasePreparada = (carpeta: string, creada: string): ResumenDeCopia =>
  conBasePreparada(carpeta, (db) => {
    marcarRestaurada(db, { completa: true, creada });
    return resumir(db);
  });

/**
 * Turns the SQLite file that stands in the pending folder into a plain base, with its files beside it. A copy that
 * does not say when it was made is as old as its file.
 */
export const desplegarCopiaSqlite = (carpeta: string, propios: FilaDeAjuste[], escrita: string) =>
  conBasePreparada(carpeta, (db) => {
    const { creada, noIncluido } = leerInfo(db);
    // A daily copy has no table of files: it says nothing about the photos, so the present ones stay.
    const avisos = hayTabla(db, '_copia_ficheros') ? sacarFicheros(db, carpeta) : [];
    transaccion(db, () => {
      if (hayTabla(db, 'configuracion')) ponerAjustesDeEsteEquipo(db, propios);
      db.exec('DROP TABLE IF EXISTS _copia_ficheros; DROP TABLE IF EXISTS _copia_info');
    });
    marcarRestaurada(db, { completa: false, creada: creada ?? escrita });
    return { creada, resumen: resumir(db), avisos, noIncluido };
  });

export function inspeccionarSqlite(ruta: string) {
  // An immutable file gets no log beside it. SQLite wants a network folder's host as part of the path.
  const { host, pathname } = pathToFileURL(ruta);
  const db = abrirArchivo(`file://${host && `//${host}`}${pathname}?immutable=1`, { soloLectura: true });
  try {
    exigirTablas(db);
    const fotos = hayTabla(db, '_copia_ficheros')
      ? db.sql.get<{ n: number }>`SELECT COUNT(*) AS n FROM _copia_ficheros WHERE ruta GLOB 'uploads/*'`?.n
      : 0;
    return { ...leerInfo(db), resumen: resumir(db, ['usuarios', 'terminales']), fotos: fotos ?? 0 };
  } catch (error) {
    throw estaDanada(error) ? danada() : error;
  } finally {
    db.close();
  }
}

function conBasePreparada<T>(carpeta: string, trabajo: (db: Base) => T): T {
  return conBaseSuelta(join(carpeta, BASE), 'integrity_check', danada(), (db) => {
    exigirTablas(db);
    return trabajo(db);
  });
}

function exigirTablas(db: Base): void {
  if (!hayTabla(db, 'pedidos') || !hayTabla(db, 'productos'))
    throw fallo('El archivo no es una copia de seguridad de Tavol (faltan datos)', 400);
}

function leerInfo(db: Base) {
  const conInfo = hayTabla(db, '_copia_info');
  const leer = (clave: string): string | null =>
    (conInfo && db.sql.get<{ valor: string }>`SELECT valor FROM _copia_info WHERE clave = ${clave}`?.valor) ||
    null;
  const notas = leerJson(leer('no_incluido'));
  return {
    creada: leer('fecha_utc'),
    version: leer('version_tavol'),
    equipo: leer('equipo'),
    noIncluido: Array.isArray(notas) ? notas.map(String) : [],
  };
}

/** Writes the template and the photos out, one at a time, and gives a notice for each of the other files. */
function sacarFicheros(db: Base, carpeta: string): string[] {
  mkdirSync(join(carpeta, FOTOS));
  const avisos: string[] = [];
  for (const fila of db.prepare('SELECT ruta, contenido, sha256 FROM _copia_ficheros').iterate()) {
    const ruta = String(fila.ruta);
    if (!esRutaSegura(ruta)) throw fallo('La copia está dañada o incompleta', 400);
    const nombre = ruta === `plantillas/${PLANTILLA}` ? PLANTILLA : esRutaDeFoto(ruta) && ruta;
    if (!nombre) {
      const motivo = ruta.startsWith('certificados/')
        ? 'el certificado de Veri*Factu hay que volver a elegirlo en Ajustes'
        : 'es un ajuste propio de cada equipo';
      avisos.push(`No se restaura «${ruta}» (${motivo}).`);
      continue;
    }
    const contenido = (fila.contenido ?? '') as Uint8Array | string;
    if (fila.sha256 && sha256De(contenido) !== fila.sha256)
      throw fallo(`La copia está dañada: «${ruta}» no coincide con su firma`, 400);
    mkdirSync(dirname(join(carpeta, nombre)), { recursive: true });
    writeFileSync(join(carpeta, nombre), contenido, { flag: 'wx', flush: true });
  }
  return avisos;
}
