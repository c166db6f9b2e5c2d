// The display's logo, background photo and promotions. The files are the truth: no setting names them.
import { existsSync, mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { extname, join } from 'node:path';
import { colapsar } from '../../../comun/nombres.ts';
import { renombrarYa } from '../../utils/disco.ts';
import { fallo } from '../../utils/fallo.ts';
import type { Registro } from '../../utils/json.ts';
import { textoHasta } from './valores.ts';

/**
 * Stores, lists and removes images in one folder, with promotions in a subfolder of it. The logo
 * and the background are single: their names carry the upload time and the last in natural order
 * is shown. Promotions keep a cleaned form of their own name and are shown in that same order.
 * Since listing reads the disk each time, files added by hand appear without any registration.
 */
export const RUTA_ARCHIVOS = '/pantalla-cliente/archivos';
const MAX_BYTES = 5 * 1024 * 1024;
/**
 * Numbers inside names compare by value, so 'oferta-2' comes before 'oferta-10'.
 */
const ordenNatural = new Intl.Collator('es', { numeric: true }).compare;

export const carpetaPromos = (carpeta: string): string => join(carpeta, 'promos');

export const esImagen = (nombre: string): boolean => /\.(png|jpe?g|webp|gif)$/i.test(extname(nombre));

const esUnica = (tipo: unknown): tipo is 'logo' | 'fondo' => tipo === 'logo' || tipo === 'fondo';

export function listarImagenes(carpeta: string) {
  // An upload gets a new time in its name and so a new URL, which changes the version the displays
  // compare.
  const ultima = (tipo: string) => {
    const archivo = deTipo(carpeta, tipo).at(-1);
    return archivo ? `${RUTA_ARCHIVOS}/${encodeURIComponent(archivo)}` : null;
  };
  const promos = imagenesDe(carpetaPromos(carpeta)).map((archivo) => ({
    archivo,
    url: `${RUTA_ARCHIVOS}/promos/${encodeURIComponent(archivo)}`,
  }));
  return { logo: ultima('logo'), foto: ultima('fondo'), promos };
}

export function guardarImagen(carpeta: string, { tipo, nombre, datos }: Registro): void {
  const original = colapsar(nombre);
  if (!esImagen(original)) throw fallo('La imagen debe ser PNG, JPG, WEBP o GIF', 400);
  // Accepts plain base64 or a data URL, whose prefix up to the first comma is cut. Anything but a
  // string becomes zero bytes and fails below; the size limit applies to the decoded bytes.
  const bytes = Buffer.from(typeof datos === 'string' ? datos.replace(/^data:[^,]*,/, '') : '', 'base64');
  if (!bytes.length) throw fallo('La imagen está vacía', 400);
  if (bytes.length > MAX_BYTES) throw fallo('La imagen pesa demasiado (máximo 5 MB)', 400);

  const extension = extname(original).toLowerCase();
  // Listed before writing, so these are the files to remove once the new one is in place.
  const anteriores = esUnica(tipo) ? deTipo(carpeta, tipo).map((archivo) => join(carpeta, archivo)) : [];
  const destino = esUnica(tipo)
    ? join(carpeta, `${tipo}-${Date.now()}${extension}`)
    : rutaLibre(carpetaPromos(carpeta), nombreDePromo(original.slice(0, -extension.length)), extension);
  // It gets its name only when it is whole, and the former one goes only after that.
  const aMedias = join(carpeta, 'subida.tmp');
  // Creating the subfolder recursively also creates `carpeta`, which the temporary file needs.
  mkdirSync(carpetaPromos(carpeta), { recursive: true });
  // Flushed to disk before the rename, so the final name does not point at data still unwritten.
  // The .tmp extension keeps a leftover out of the listings.
  writeFileSync(aMedias, bytes, { flush: true });
  renombrarYa(aMedias, destino);
  for (const anterior of anteriores) if (anterior !== destino) rmSync(anterior, { force: true });
}

/**
 * For the logo or background, removes all files of that type, or an older one would reappear. A
 * promotion must be a bare file name that the listing contains; if it is already gone, nothing
 * happens.
 */
export function quitarImagen(carpeta: string, tipo: unknown, archivo: unknown): void {
  if (esUnica(tipo)) {
    for (const nombre of deTipo(carpeta, tipo)) rmSync(join(carpeta, nombre), { force: true });
    return;
  }
  if (typeof archivo !== 'string' || /[/\\]/.test(archivo) || !esImagen(archivo))
    throw fallo('Imagen no válida', 400);
  const promos = carpetaPromos(carpeta);
  if (imagenesDe(promos).includes(archivo)) rmSync(join(promos, archivo), { force: true });
}

/** Hidden files are left out: they are not served, and other systems drop them beside the images. */
function imagenesDe(carpeta: string): string[] {
  if (!existsSync(carpeta)) return [];
  return readdirSync(carpeta, { withFileTypes: true })
    .filter((entrada) => entrada.isFile() && esImagen(entrada.name) && !entrada.name.startsWith('.'))
    .map(({ name }) => name)
    .sort(ordenNatural);
}

/**
 * The hyphen matters: 'logotipo.png' is not taken for a logo.
 */
const deTipo = (carpeta: string, tipo: string): string[] =>
  imagenesDe(carpeta).filter((archivo) => archivo.startsWith(`${tipo}-`));

function nombreDePromo(original: string): string {
  // normalize() joins a letter and its separate accent into one character; otherwise the filter
  // would strip the accent. A name with nothing left, such as '???', becomes 'promo'.
  const nombre = textoHasta(original.normalize().replace(/[^\w áéíóúüñ-]/gi, ''), 60) || 'promo';
  // Windows takes these for devices, whatever their extension.
  return /^(con|prn|aux|nul|com\d|lpt\d)$/i.test(nombre) ? `${nombre}_` : nombre;
}

/**
 * Never returns an existing path: with 'oferta.png' and 'oferta-2.png' present, it gives
 * 'oferta-3.png'.
 */
function rutaLibre(carpeta: string, nombre: string, extension: string): string {
  for (let n = 1; ; n++) {
    const ruta = join(carpeta, `${nombre}${n > 1 ? `-${n}` : ''}${extension}`);
    if (!existsSync(ruta)) return ruta;
  }
}
