// A family's form, and the words around deleting one.
import type { CartaDeCanal } from '../../../../comun/cartas.ts';
import { centimosDeTexto } from '../../../../comun/dinero.ts';
import { pluralizar } from '../../../../comun/textos.ts';
import type {
  CuerpoDeFamilia,
  Familia,
  FamiliaCompleta,
  FamiliaEliminada,
} from '../../../../comun/tipos/familia.ts';
import type { ProductoCompleto } from '../../../../comun/tipos/producto.ts';
import {
  CARTA_POR_ID,
  CARTAS_CANAL,
  familiaEnCarta,
  productoEnCarta,
} from '../../../utils/catalogo/cartasDeCanal.ts';
import { eurosEditables, eurosEditablesONulo, idLocal } from '../../../utils/catalogo/editorCarta.ts';

/** Prices are euros as typed. */
export interface FilaDePrecio {
  /**
   * Made locally to tell rows apart while they are edited; cuerpoDeFamilia does not send it.
   */
  _id: string;
  texto: string;
  precio: string;
  grande: string;
}

/**
 * With no arguments it gives a blank row, with an _id of its own on each call.
 */
export const filaDePrecio = (texto = '', precio = '', grande = ''): FilaDePrecio => ({
  _id: idLocal(),
  texto,
  precio,
  grande,
});

/**
 * Turns a saved family into the text fields of the form, and cuerpoDeFamilia does the reverse.
 * Without a family, every text is blank or comes from an absent price, and both lists are empty.
 */
export function fichaDeFamilia(familia?: FamiliaCompleta) {
  // May be absent even for an existing family, hence the optional reads below.
  const tabla = familia?.extras_ingredientes;
  return {
    nombre: familia?.nombre ?? '',
    extras: (familia?.extras ?? []).map(({ texto, suplemento }) =>
      filaDePrecio(texto, eurosEditables(suplemento)),
    ),
    defecto: eurosEditablesONulo(tabla?.precio_defecto),
    grande: eurosEditablesONulo(tabla?.precio_grande),
    precios: (tabla?.precios ?? []).map(({ ingrediente, precio, precio_grande }) =>
      filaDePrecio(ingrediente, eurosEditablesONulo(precio), eurosEditablesONulo(precio_grande)),
    ),
  };
}

/** Null for a blank field. What cannot be read is refused: as 0 it would be sold free. */
function leerPrecio(texto: string, de: string, min = 0): number | null {
  // Blank and unreadable must stay apart: this null is a valid answer, while the null from
  // centimosDeTexto below is an error.
  if (!texto.trim()) return null;
  // The amount is in cents, so the example in the message, 0,80, stands for 80. Extras pass
  // -Infinity as min so that a supplement may lower the price; the other prices keep the floor of
  // 0.
  const centimos = centimosDeTexto(texto, { min });
  if (centimos === null) throw new Error(`El precio de ${de} debe ser un importe en euros, como 0,80.`);
  return centimos;
}

/** Rows without a name, and ingredients without a price, are left out. Throws what to tell the user. */
export function cuerpoDeFamilia(ficha: ReturnType<typeof fichaDeFamilia>): CuerpoDeFamilia {
  // Trims before filtering, so a row holding just spaces is dropped too, and its price is not read
  // at all.
  const conNombre = (filas: FilaDePrecio[]) =>
    filas.map((fila) => ({ ...fila, texto: fila.texto.trim() })).filter(({ texto }) => texto);
  // A blank supplement becomes 0, since an extra may cost nothing, whereas blank default prices
  // stay null.
  return {
    nombre: ficha.nombre.trim(),
    extras: conNombre(ficha.extras).map(({ texto, precio }) => ({
      texto,
      suplemento: leerPrecio(precio, `«${texto}»`, -Infinity) ?? 0,
    })),
    extras_ingredientes: {
      precio_defecto: leerPrecio(ficha.defecto, 'los ingredientes por defecto'),
      precio_grande: leerPrecio(ficha.grande, 'los ingredientes en productos «(grande)»'),
      precios: conNombre(ficha.precios).flatMap((fila) => {
        // Both prices are read before the row is kept or dropped, so an unreadable large price
        // stops the save even when the normal one is blank.
        const precio = leerPrecio(fila.precio, `«${fila.texto}»`);
        const precio_grande = leerPrecio(fila.grande, `«${fila.texto}» (grande)`);
        // A price of 0 is kept, because the test is for null; the large price alone does not keep
        // a row.
        return precio === null ? [] : { ingrediente: fila.texto, precio, precio_grande };
      }),
    },
  };
}

/**
 * Counts what a deletion would touch. With 5 products, 3 of them in carta and 1 of those 3 also in
 * another menu, total is 5, compartidos 1 and soloAqui 2.
 */
export function contarProductosCategoria(
  familia: Familia,
  productos: ProductoCompleto[],
  carta: CartaDeCanal,
) {
  // The other menus that have this family; a product shared through a menu without the family does
  // not count as shared.
  const demas = CARTAS_CANAL.filter(({ id }) => id !== carta && familiaEnCarta(id, familia));
  const aqui = productos.filter((producto) => productoEnCarta(carta, producto));
  const compartidos = aqui.filter((producto) => demas.some(({ id }) => productoEnCarta(id, producto))).length;
  // The total covers products outside carta as well, so it can exceed soloAqui plus compartidos.
  // Menus with no product of the family are removed from otras.
  return {
    total: productos.length,
    compartidos,
    soloAqui: aqui.length - compartidos,
    otras: demas
      .map(({ id, titulo }) => ({
        titulo,
        cuantos: productos.filter((producto) => productoEnCarta(id, producto)).length,
      }))
      .filter(({ cuantos }) => cuantos),
  };
}

/**
 * The tuple order matches the arguments of pluralizar, into which it is spread.
 */
type Parte = [cuantos: number, singular: string, plural: string];

/** Those of the parts that count anything. */
const enumerar = (union: string, ...partes: Parte[]): string =>
  partes
    .filter(([cuantos]) => cuantos)
    .map((parte) => pluralizar(...parte))
    .join(union);

/**
 * Both counts at 0 give an empty string, which falls through to the sentence for a category with
 * no products here.
 */
export const textoSoloAqui = (soloAqui: number, compartidos: number): string =>
  enumerar(
    ' · ',
    [soloAqui, 'producto se elimina', 'productos se eliminan'],
    [compartidos, 'producto sigue en las otras cartas', 'productos siguen en las otras cartas'],
  ) || 'Aquí no tiene productos: solo desaparece de esta carta';

/**
 * Without a carta the sentence says the category was deleted; with one, that it was taken off that
 * menu.
 */
export function textoEliminada(
  nombre: string,
  { eliminados, quitados }: FamiliaEliminada,
  carta?: CartaDeCanal,
): string {
  // Uses the counts the server returned, not those worked out before the deletion, so it reports
  // what was done.
  const cuentas = enumerar(
    ', ',
    [eliminados, 'producto eliminado', 'productos eliminados'],
    [quitados, 'sigue en otras cartas', 'siguen en otras cartas'],
  );
  const hecho = carta ? `quitada de la carta ${CARTA_POR_ID[carta].etiqueta}` : 'eliminada';
  // With both counts at 0, cuentas is empty and the colon goes with it: «Categoría «Postres»
  // eliminada.»
  return `Categoría «${nombre}» ${hecho}${cuentas && `: ${cuentas}`}.`;
}
