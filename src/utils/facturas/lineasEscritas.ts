// The lines of an invoice while they are being typed. Their amounts are worked out as the server will.
import { calcularLinea, MAX_IVA } from '../../../comun/calculoFactura.ts';
import { centimosDeTexto, eurosSinSimbolo } from '../../../comun/dinero.ts';
import { colapsar } from '../../../comun/nombres.ts';
import { numeroDeTexto } from '../../../comun/numeros.ts';
import { conComa } from '../../../comun/textosFactura.ts';
import type { LineaEscrita, LineaFactura } from '../../../comun/tipos/factura.ts';

/** Price and discount are euros, VAT included. */
export type FilaEscrita = Record<'descripcion' | 'cantidad' | 'precio' | 'descuento' | 'iva', string>;

/**
 * An untouched row is dropped only because enBlanco accepts the quantity '1' set here; another
 * starting quantity would make each new row count as typed.
 */
export const FILA_NUEVA: FilaEscrita = {
  descripcion: '',
  cantidad: '1',
  precio: '',
  descuento: '',
  iva: '10',
};

/**
 * A discount of 0 is shown as empty text, which leerFila reads back as 0.
 */
export const filaDeLinea = (linea: LineaEscrita): FilaEscrita => ({
  descripcion: linea.descripcion,
  cantidad: conComa(linea.cantidad),
  precio: eurosSinSimbolo(linea.precio_unitario),
  descuento: linea.descuento ? eurosSinSimbolo(linea.descuento) : '',
  iva: String(linea.iva_porcentaje),
});

/**
 * The VAT rate is left out, so changing it alone still leaves the row blank.
 */
const enBlanco = ({ descripcion, cantidad, precio, descuento }: FilaEscrita): boolean =>
  !descripcion.trim() && !precio && !descuento && (!cantidad || cantidad === '1');

/** The lines that can be read, and what is wrong with the first one at fault. */
export function validarLineasFactura(filas: readonly FilaEscrita[]): {
  lineas: LineaFactura[];
  error: string;
} {
  // Blank rows go before numbering, so the number in a message counts filled rows only.
  const leidas = filas.filter((fila) => !enBlanco(fila)).map((fila, i) => leerFila(fila, i + 1));
  return {
    lineas: leidas.flatMap(({ linea }) => linea ?? []),
    error: leidas.length
      ? (leidas.find(({ error }) => error)?.error ?? '')
      : 'La factura necesita al menos una línea',
  };
}

function leerFila(fila: FilaEscrita, n: number): { linea?: LineaFactura; error?: string } {
  const descripcion = colapsar(fila.descripcion);
  // Unreadable text becomes 0, so the check for quantities of 0 or less rejects it too.
  const cantidad = numeroDeTexto(fila.cantidad) ?? 0;
  const precio_unitario = centimosDeTexto(fila.precio);
  // An empty discount means 0, while null is kept for text that could not be read.
  const descuento = fila.descuento.trim() ? centimosDeTexto(fila.descuento, { min: 0 }) : 0;
  const iva_porcentaje = Number(fila.iva);
  if (!descripcion) return { error: `La línea ${n} no tiene descripción` };
  if (cantidad <= 0) return { error: `La cantidad de la línea ${n} no es válida` };
  if (precio_unitario === null) return { error: `El precio de la línea ${n} no es válido` };
  if (descuento === null) return { error: `El descuento de la línea ${n} no es válido` };
  // The negated range also catches NaN: 'abc' fails both comparisons and is rejected. An empty
  // text gives Number('') = 0 and passes as 0 %.
  if (!(iva_porcentaje >= 0 && iva_porcentaje <= MAX_IVA))
    return { error: `El IVA de la línea ${n} no es válido` };
  const importes = { cantidad, precio_unitario, descuento, iva_porcentaje };
  const { base, cuota, total } = calcularLinea(importes);
  // A negative total returns the line together with its error, so validarLineasFactura still lists
  // its amounts while reporting the fault. The earlier checks return no line.
  return {
    linea: { descripcion, ...importes, base, cuota, total },
    error: total < 0 ? `En la línea ${n} el descuento es mayor que el importe` : undefined,
  };
}
