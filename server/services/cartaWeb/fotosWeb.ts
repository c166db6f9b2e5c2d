// The product photos, from the uploads folder to what the online-menu service takes.
import { readFile, stat } from 'node:fs/promises';
import { extname, join, win32 } from 'node:path';
import type { Producto } from '../../../comun/tipos/producto.ts';
import type { Imagen } from './cartaWebCliente.ts';

/** The service makes its own copies at 800 pixels: from this size they lose nothing. */
const LADO_MAX = 1200;
const MAX_BYTES = 10 * 1024 * 1024;
const TIPOS: Record<string, Imagen['tipo']> = {
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.png': 'image/png',
};

export interface Foto {
  productoId: number;
  archivo: string;
  /** It changes when the file is replaced. */
  huella: string;
}

/** A product whose file is missing counts as having no photo. */
export async function fotosDePublicados(
  publicados: readonly Pick<Producto, 'id' | 'foto_path'>[],
  uploadsDir: string,
): Promise<Foto[]> {
  const fotos = publicados.map(async ({ id, foto_path }) => {
    if (!foto_path) return [];
    // The Windows rule cuts at both kinds of slash, so that no path leads out of the folder.
    const nombre = win32.basename(foto_path);
    const archivo = join(uploadsDir, nombre);
    const datos = await stat(archivo).catch(() => null);
    if (!datos?.isFile()) return [];
    return [{ productoId: id, archivo, huella: `${nombre}:${datos.size}:${Math.round(datos.mtimeMs)}` }];
  });
  return (await Promise.all(fotos)).flat();
}

/** Scales on sharp's own threads. What it cannot read goes as it is if the service may take it, else null. */
export async function redimensionarFoto(archivo: string): Promise<Imagen | null> {
  const bytes = await readFile(archivo);
  try {
    const { default: sharp } = await import('sharp');
    const escalada = await sharp(bytes)
      .autoOrient()
      .resize(LADO_MAX, LADO_MAX, { fit: 'inside', withoutEnlargement: true })
      .flatten({ background: 'white' })
      .jpeg({ quality: 82 })
      .toBuffer();
    return { bytes: escalada, tipo: 'image/jpeg' };
  } catch {
    const tipo = TIPOS[extname(archivo).toLowerCase()];
    return tipo && bytes.length <= MAX_BYTES ? { bytes, tipo } : null;
  }
}
