/*
 * Packs named buffers into a ZIP held in memory. Each pass of the loop writes one entry's header
 * and data and, in step, its directory record; the directory and closing record follow all the
 * entries.
 */
import { crc32, deflateRawSync } from 'node:zlib';

const VERSION = 20;
const NOMBRES_EN_UTF8 = 0x0800;
const DEFLATE = 8;
/** 1 January 1980, the first day that the format knows. */
const DIA = 0x21;

/** A ZIP file with these contents, by name. */
export function crearZip(archivos: Readonly<Record<string, Buffer>>): Buffer {
  const cuerpos: Buffer[] = [];
  const directorio: Buffer[] = [];
  let posicion = 0;
  for (const [ruta, contenido] of Object.entries(archivos)) {
    const nombre = Buffer.from(ruta);
    const comprimido = deflateRawSync(contenido);
    // These 26 bytes go unchanged into both the entry's header and its directory record, so the
    // two cannot disagree.
    const ficha = Buffer.concat([
      de16(VERSION, NOMBRES_EN_UTF8, DEFLATE, 0, DIA),
      de32(crc32(contenido), comprimido.length, contenido.length),
      de16(nombre.length, 0),
    ]);
    const cuerpo = Buffer.concat([de32(0x04034b50), ficha, nombre, comprimido]);
    cuerpos.push(cuerpo);
    directorio.push(
      Buffer.concat([de32(0x02014b50), de16(VERSION), ficha, de16(0, 0, 0), de32(0, posicion), nombre]),
    );
    // The directory stores where each entry starts: a first one with a 5-byte name and 10
    // compressed bytes takes 30 + 5 + 10, so the second starts at 45.
    posicion += cuerpo.length;
  }
  const indice = Buffer.concat(directorio);
  const fin = [
    de32(0x06054b50),
    de16(0, 0, cuerpos.length, cuerpos.length),
    de32(indice.length, posicion),
    de16(0),
  ];
  return Buffer.concat([...cuerpos, indice, ...fin]);
}

const enteros =
  (bytes: number) =>
  (...valores: number[]): Buffer => {
    const salida = Buffer.alloc(valores.length * bytes);
    // `writeUIntLE` throws on a value too big for its width, such as 65536 in two bytes, rather
    // than cutting it.
    for (const [i, valor] of valores.entries()) salida.writeUIntLE(valor, i * bytes, bytes);
    return salida;
  };
const de16 = enteros(2);
const de32 = enteros(4);
