// The products of a menu as an agent's words are matched against them.
import { clave, conMitades } from '../../../comun/nombres.ts';
import type { Canal } from '../../../comun/tipos/canales.ts';
import type { Base } from '../../db/sqlite.ts';
import { productosDelCanal } from '../catalogo/canalesService.ts';

/** The menu that the own voice reads out and orders from, whatever the order's type. */
export const CANAL_DE_LA_VOZ_PROPIA = 'domicilio';

export interface ProductoNombrable {
  id: number;
  nombre: string;
  precio: number;
  /** The name by `sinAcentos`. */
  norm: string;
  /** That by `sinPlurales`: whatever names the product holds it, and is found without a pattern. */
  raices: string;
}

/** Longest name first: a name that contains another has the first claim on the words. Sold-out ones stay. */
export const productosParaEstimar = (db: Base, canal: Canal): ProductoNombrable[] =>
  productosDelCanal(db, canal)
    .map(({ id, nombre, precio }) => {
      const norm = sinAcentos(nombre);
      return { id, nombre, precio, norm, raices: sinPlurales(norm) };
    })
    .filter(({ norm }) => norm)
    .sort((a, b) => b.norm.length - a.norm.length);

/** Plain lower-case words between single blanks: «Pan-Tumaca» gives «pan tumaca», and «½ Pollo» «mitad pollo». */
export const sinAcentos = (texto: string): string =>
  conMitades(clave(texto))
    .replace(/[^a-z0-9]+/g, ' ')
    .trim();

/** For a pattern: these words of `sinAcentos`, whole, each of them as it stands or in the plural. */
export const conPlurales = (palabras: string): string =>
  `(?<=^| )${palabras.replaceAll(' ', '(?:e?s)? ')}(?:e?s)?(?= |$)`;

/** Words of `sinAcentos` without what a plural may add to them: «flanes» and «flan» give the same. */
export const sinPlurales = (palabras: string): string => palabras.replace(/(?<=\w\w)e?s?(?= |$)/g, '');
