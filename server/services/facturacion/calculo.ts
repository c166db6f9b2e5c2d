/*
 * Turns untyped lines into invoice lines with their base, tax and total. Each line is checked
 * field by field, and the first bad value stops the whole list with a 400 that names the line. The
 * amounts are worked out only from values that passed, so one wrong line means no result at all.
 */
import { calcularLinea, MAX_IVA } from '../../../comun/calculoFactura.ts';
import { MAX_PRECIO } from '../../../comun/dinero.ts';
import type { LineaFactura } from '../../../comun/tipos/factura.ts';
import { numeroDe, sinValor } from '../../utils/entradas.ts';
import { type Fallo, fallo } from '../../utils/fallo.ts';
import { limpiar } from './textos.ts';

const MAX_CANTIDAD = 10_000;

export const errorDatos = (mensaje: string): Fallo => fallo(mensaje, 400);

/** Checks lines as they came from a screen or an order, and works out their amounts. */
export function normalizarLineas(lineas: unknown): LineaFactura[] {
  if (!Array.isArray(lineas) || !lineas.length) throw errorDatos('La factura necesita al menos una línea');
  // A null line becomes an empty one, so it fails for lack of a description, with its position
  // counted from 1.
  return lineas.map((linea, i) => normalizarLinea((linea ?? {}) as Record<string, unknown>, i + 1));
}

function normalizarLinea(linea: Record<string, unknown>, posicion: number): LineaFactura {
  const descripcion = limpiar(linea.descripcion, 200);
  if (!descripcion) throw errorDatos(`La línea ${posicion} no tiene descripción`);
  const cantidad = numeroDe(linea.cantidad);
  // Written as a negation so that NaN, which fails any comparison, is refused too.
  if (!(cantidad > 0 && cantidad <= MAX_CANTIDAD)) {
    throw errorDatos(`La cantidad de «${descripcion}» no es válida`);
  }
  const precio_unitario = numeroDe(linea.precio_unitario);
  if (!Number.isInteger(precio_unitario) || Math.abs(precio_unitario) > MAX_PRECIO) {
    throw errorDatos(`El precio de «${descripcion}» no es válido (céntimos, número entero)`);
  }
  // Only the discount may be left blank.
  const descuento = sinValor(linea.descuento) ? 0 : numeroDe(linea.descuento);
  if (!Number.isInteger(descuento) || descuento < 0) {
    throw errorDatos(`El descuento de «${descripcion}» no es válido`);
  }
  const iva_porcentaje = numeroDe(linea.iva_porcentaje);
  if (!(iva_porcentaje >= 0 && iva_porcentaje <= MAX_IVA)) {
    throw errorDatos(`El IVA de «${descripcion}» no es válido (0 a 30)`);
  }
  const importes = { cantidad, precio_unitario, descuento, iva_porcentaje };
  // Amounts that came with the line are ignored.
  const { base, cuota, total } = calcularLinea(importes);
  // Can only be checked once calculated; a total of exactly 0 is accepted.
  if (total < 0) {
    throw errorDatos(`«${descripcion}»: el descuento es mayor que el importe de la línea`);
  }
  return { descripcion, ...importes, base, cuota, total };
}
