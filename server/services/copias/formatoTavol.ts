// The full copy's file: one gzip stream. Inflated, with unsigned big-endian numbers:
//   "TAVOLBK1"
//   length (4), header as UTF-8 JSON
//   for each file: name length (2), name (UTF-8), size (8), bytes
//   0 (2), and nothing after it
import { createReadStream, createWriteStream } from 'node:fs';
import { mkdir, open } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import { createGunzip, createGzip } from 'node:zlib';
import type { ResumenDeCopia } from '../../../comun/tipos/copias.ts';
import { codigoDeArchivo } from '../../utils/disco.ts';
import { fallo } from '../../utils/fallo.ts';
import { esRegistro, leerJson } from '../../utils/json.ts';
import { type ArchivoDeCopia, BASE, esRutaDeFoto, PLANTILLA } from './archivos.ts';

const MAGIA = Buffer.from('TAVOLBK1');
const MAGIA_GZIP = Buffer.from([0x1f, 0x8b]);
const MAX_CABECERA = 64 * 1024;
/** Each piece costs a trip to another thread: the usual 16 kB would make a copy several times slower. */
const TROZO = 256 * 1024;

interface CabeceraTavol {
  creada: string;
  version: string;
  resumen: ResumenDeCopia;
  fotos: number;
}

const ajena = () => fallo('El archivo no es una copia de seguridad de Tavol', 400);
const danada = () => fallo('La copia está dañada o incompleta', 400);

/** The base comes first. Any other file that is not there any more is left out. */
export async function escribirTavol(
  destino: string,
  cabecera: CabeceraTavol,
  archivos: ArchivoDeCopia[],
): Promise<void> {
  async function* contenido() {
    const json = Buffer.from(JSON.stringify(cabecera));
    yield Buffer.concat([MAGIA, numero(json.length, 4), json]);
    for (const archivo of archivos) yield* entrada(archivo);
    yield numero(0, 2);
  }
  const gzip = createGzip({ level: 1, chunkSize: TROZO });
  await pipeline(contenido, gzip, createWriteStream(destino, { flush: true }));
}

async function* entrada({ nombre, origen }: ArchivoDeCopia) {
  await using archivo = await open(origen).catch((error) => {
    if (nombre === BASE || codigoDeArchivo(error) !== 'ENOENT') throw error;
    return undefined;
  });
  if (!archivo) return;
  const { size } = await archivo.stat();
  const texto = Buffer.from(nombre);
  yield Buffer.concat([numero(texto.length, 2), texto, numero(size, 8)]);
  for (let quedan = size; quedan > 0; ) {
    const { buffer: trozo, bytesRead } = await archivo.read(Buffer.allocUnsafe(Math.min(quedan, TROZO)));
    if (!bytesRead) throw new Error(`«${nombre}» ha cambiado mientras se copiaba.`);
    quedan -= bytesRead;
    yield trozo.subarray(0, bytesRead);
  }
}

function numero(valor: number, octetos: number): Buffer {
  const entero = Buffer.alloc(8);
  entero.writeBigUInt64BE(BigInt(valor));
  return entero.subarray(-octetos);
}

export const leerCabeceraTavol = (ruta: string): Promise<CabeceraTavol> => leerTavol(ruta, async () => {});

/** Writes its files into an empty folder. It reads to the very end, where gzip keeps the sum of all of it. */
export const extraerTavol = (ruta: string, carpeta: string): Promise<CabeceraTavol> =>
  leerTavol(ruta, async (flujo) => {
    for (let largo = await flujo.numero(2); largo; largo = await flujo.numero(2)) {
      const nombre = String(await buffer(flujo.trozos(largo)));
      if (nombre !== BASE && nombre !== PLANTILLA && !esRutaDeFoto(nombre)) throw danada();
      const destino = join(carpeta, nombre);
      await mkdir(dirname(destino), { recursive: true });
      const trozos = flujo.trozos(await flujo.numero(8));
      await pipeline(trozos, createWriteStream(destino, { flags: 'wx', flush: true }));
    }
    if (await flujo.quedaAlgo()) throw danada();
  });

/** The first bytes of a file, fewer when it is shorter. */
export const principioDe = (ruta: string, octetos: number): Promise<Buffer> =>
  buffer(createReadStream(ruta, { end: octetos - 1 }));

async function leerTavol(ruta: string, seguir: (flujo: Flujo) => Promise<void>): Promise<CabeceraTavol> {
  if (!MAGIA_GZIP.equals(await principioDe(ruta, MAGIA_GZIP.length))) throw ajena();
  const inflado = createGunzip({ chunkSize: TROZO });
  // A failure of either stream reaches whoever reads the inflated one.
  const lectura = pipeline(createReadStream(ruta, { highWaterMark: TROZO }), inflado).catch(() => {});
  try {
    const flujo = crearFlujo(inflado[Symbol.asyncIterator]());
    if (!MAGIA.equals(await buffer(flujo.trozos(MAGIA.length, ajena)))) throw ajena();
    const largo = await flujo.numero(4);
    const cabecera = largo <= MAX_CABECERA && leerJson(String(await buffer(flujo.trozos(largo))));
    if (!esRegistro(cabecera) || !esRegistro(cabecera.resumen)) throw danada();
    await seguir(flujo);
    return cabecera as unknown as CabeceraTavol;
  } catch (error) {
    // Besides gzip's own failures: a name that is repeated, or is both a file and a folder.
    throw /^(Z_|EEXIST|ENOTDIR|EISDIR)/.test(codigoDeArchivo(error)) ? danada() : error;
  } finally {
    inflado.destroy();
    await lectura;
  }
}

type Flujo = ReturnType<typeof crearFlujo>;

function crearFlujo(fuente: AsyncIterator<Buffer>) {
  let resto: Buffer = Buffer.alloc(0);

  async function quedaAlgo(): Promise<boolean> {
    if (!resto.length) resto = (await fuente.next()).value ?? resto;
    return resto.length > 0;
  }

  async function* trozos(octetos: number, siFaltan = danada) {
    for (let quedan = octetos; quedan > 0; ) {
      if (!(await quedaAlgo())) throw siFaltan();
      const trozo = resto.subarray(0, quedan);
      resto = resto.subarray(trozo.length);
      quedan -= trozo.length;
      yield trozo;
    }
  }

  const numero = async (octetos: number): Promise<number> =>
    (await buffer(trozos(octetos))).reduce((valor, octeto) => valor * 256 + octeto, 0);

  return { quedaAlgo, trozos, numero };
}
