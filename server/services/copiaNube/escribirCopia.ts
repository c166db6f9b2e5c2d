// The writing of a cloud copy, for a thread. Every addition is made in the snapshot, never in the live base.
import { accessSync, constants, readFileSync, statSync } from 'node:fs';
import { hostname } from 'node:os';
import { extname, join } from 'node:path';
import { mb } from '../../../comun/megas.ts';
import { pluralizar } from '../../../comun/textos.ts';
import { type Base, instantanea, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { sha256Archivo, sha256De } from '../../utils/huella.ts';
import { type ArchivoDeCopia, listarFotos, PLANTILLA } from '../copias/archivos.ts';
import { conBaseSuelta, estaVacia, resumir } from '../copias/baseSuelta.ts';
import { huellaDeDatos } from './huellaDeDatos.ts';
import { DEMASIADO_GRANDE } from './interpretarRespuesta.ts';
import type { OpcionesDeCopiaNube } from './prepararCopia.ts';

/** Room below the limit for overflow pages, indexes and the table of information. */
const MARGEN = 2 * 1024 * 1024;
/** A large file takes a little more than its size inside the base. */
const SOBRECOSTE = 1.02;

const SECRETOS =
  'Ajustes secretos cifrados con Windows (van en la copia cifrados y solo se pueden descifrar en este PC y usuario de Windows): ';
const CLAVES_SSH = 'Claves SSH del túnel de este equipo (son la identidad del PC y no se copian)';
const SIN_CERTIFICADO =
  'Certificado de Veri*Factu: está puesto en Ajustes pero no se ha podido leer el fichero';
const DANADA =
  'La base de datos de este equipo está dañada (la comprobación de integridad ha fallado). No se sube la copia: avisa a soporte.';

interface Encargo extends Omit<OpcionesDeCopiaNube, 'ahora'> {
  rutaBase: string;
  ruta: string;
  tomadaEn: string;
  maxBytes: number;
  local: string;
  certificado: string;
}

type Fichero = ArchivoDeCopia & { bytes: number; modificado: string };

export async function escribirCopia(encargo: Encargo) {
  const { ruta, maxBytes } = encargo;
  await instantanea({ ruta: encargo.rutaBase }, ruta);
  const reunidos = await reunir(encargo);

  const datos = conBaseSuelta(ruta, 'integrity_check', fallo(DANADA, 422, 'BASE_DANADA'), (db) => {
    aligerar(db);
    const huellaBase = huellaDeDatos(db);
    const sitio = maxBytes - MARGEN - statSync(ruta).size;
    return transaccion(db, () => {
      db.exec(`CREATE TABLE _copia_ficheros (ruta TEXT PRIMARY KEY, contenido BLOB, sha256 TEXT, modificado TEXT);
        CREATE TABLE _copia_info (clave TEXT PRIMARY KEY, valor TEXT)`);
      const { firmas, noCaben } = meterFicheros(db, reunidos, sitio, maxBytes);
      const noIncluido = [...notaDeSecretos(db), CLAVES_SSH, ...reunidos.notas, ...noCaben];
      const versionEsquema = versionDeEsquema(db);
      anotarInfo(db, encargo, versionEsquema, noIncluido);
      const resumen = resumir(db);
      return {
        ficheros: firmas.length,
        huella: sha256De(huellaBase + JSON.stringify(firmas.sort())),
        noIncluido,
        versionEsquema,
        vacia: estaVacia(resumen),
        sinPedidos: !resumen.pedidos,
      };
    });
  });

  const bytes = statSync(ruta).size;
  if (bytes > maxBytes) {
    const tamanos = `La copia ocupa ${mb(bytes)} y el máximo es ${mb(maxBytes)}`;
    throw fallo(
      `${tamanos}: la propia base de datos es demasiado grande para subirla.`,
      413,
      DEMASIADO_GRANDE,
    );
  }
  return { ...datos, bytes, sha256: await sha256Archivo(ruta) };
}

/**
 * The versions of invoices that the office has, each with its PDF, are half of a busy base. The newest stays: by it
 * the office sync knows how far the central server had come.
 */
function aligerar(db: Base): void {
  db.sql.run`DELETE FROM oficina_cambios WHERE tipo = 'facturas' AND estado = 'confirmado' AND seq <
    (SELECT max(seq) FROM oficina_cambios WHERE tipo = 'facturas' AND estado = 'confirmado')`;
  db.exec('VACUUM');
}

async function reunir({ rutaPlantilla, dataDir, uploadsDir, certificado }: Encargo) {
  const extension = extname(certificado)
    .toLowerCase()
    .replace(/[^.a-z0-9]/g, '');
  const elCertificado = legible(`certificados/verifactu${extension || '.p12'}`, certificado);
  const fotos = uploadsDir ? await listarFotos(uploadsDir) : [];
  return {
    esenciales: [
      ...legible(`plantillas/${PLANTILLA}`, rutaPlantilla),
      ...legible('config/device-settings.json', dataDir && join(dataDir, 'device-settings.json')),
      ...elCertificado,
    ],
    fotos: fotos.flatMap(({ nombre, origen }) => legible(nombre, origen)).sort((a, b) => a.bytes - b.bytes),
    notas: certificado && !elCertificado.length ? [SIN_CERTIFICADO] : [],
  };
}

/** That one file, or none when it cannot be read. */
function legible(nombre: string, origen = ''): Fichero[] {
  try {
    accessSync(origen, constants.R_OK);
    const archivo = statSync(origen);
    return archivo.isFile()
      ? [{ nombre, origen, bytes: archivo.size, modificado: archivo.mtime.toISOString() }]
      : [];
  } catch {
    return [];
  }
}

function meterFicheros(
  db: Base,
  { esenciales, fotos }: { esenciales: Fichero[]; fotos: Fichero[] },
  sitio: number,
  maxBytes: number,
) {
  const firmas: string[] = [];
  let queda = sitio;
  /** Gives those that did not fit. */
  function meter(ficheros: Fichero[]): Fichero[] {
    const fuera: Fichero[] = [];
    for (const fichero of ficheros) {
      if (fichero.bytes * SOBRECOSTE > queda) {
        fuera.push(fichero);
        continue;
      }
      const contenido = readFileSync(fichero.origen);
      const sha256 = sha256De(contenido);
      db.sql
        .run`INSERT INTO _copia_ficheros VALUES (${fichero.nombre}, ${contenido}, ${sha256}, ${fichero.modificado})`;
      firmas.push(`${fichero.nombre}:${sha256}`);
      queda -= contenido.length * SOBRECOSTE;
    }
    return fuera;
  }

  const limite = `en el límite de ${mb(maxBytes)}`;
  const noCaben = meter(esenciales).map(({ nombre }) => `${nombre}: no cabe ${limite}`);
  const fuera = meter(fotos);
  if (fuera.length) {
    const peso = mb(fuera.reduce((suma, { bytes }) => suma + bytes, 0));
    noCaben.push(
      `${pluralizar(fuera.length, 'foto', 'fotos')} de productos (${peso}) por no caber ${limite}`,
    );
  }
  return { firmas, noCaben };
}

function notaDeSecretos(db: Base): string[] {
  const filas = db.sql.all<{
    clave: string;
  }>`SELECT clave FROM configuracion WHERE cifrado = 1 ORDER BY clave`;
  return filas.length ? [SECRETOS + filas.map(({ clave }) => clave).join(', ')] : [];
}

function versionDeEsquema(db: Base): string {
  const fijada = db.prepare('PRAGMA user_version').get()?.user_version;
  if (fijada) return String(fijada);
  const esquema = db.sql.all`SELECT name, sql FROM sqlite_master
    WHERE name NOT GLOB '_copia_*' AND name NOT GLOB 'sqlite_*' ORDER BY name`;
  return `esquema-${sha256De(JSON.stringify(esquema)).slice(0, 12)}`;
}

function anotarInfo(db: Base, encargo: Encargo, versionEsquema: string, noIncluido: string[]): void {
  const { versionApp = '', tomadaEn, local, origen } = encargo;
  const info = {
    version_tavol: versionApp,
    version_esquema: versionEsquema,
    equipo: hostname(),
    fecha_utc: tomadaEn,
    local,
    no_incluido: JSON.stringify(noIncluido),
    ...(origen && { origen }),
  };
  for (const [clave, valor] of Object.entries(info))
    db.sql.run`INSERT INTO _copia_info VALUES (${clave}, ${valor})`;
}
