import { PORCENTAJE_CONSUMO, precioConDescuento } from '../../../comun/consumoPersonal.ts';
import type { LineaEnCurso } from './pedidoEnCurso.ts';

/** Cents; `base` and `iva` are not rounded. */
export interface Totales {
  base: number;
  iva: number;
  total: number;
  /** What it would cost without the staff discount. */
  sinDescuento: number;
  descuento: number;
}

export const precioConsumoPersonal = (precio: number): number =>
  precioConDescuento(precio, PORCENTAJE_CONSUMO);

/** Cents of one unit as the menu has it, whoever pays it. */
export const precioDeCarta = (
  linea: Pick<LineaEnCurso, 'precioLibre' | 'menu'> & { producto: { precio: number } },
): number => linea.precioLibre ?? linea.menu?.precio ?? linea.producto.precio;

/** Cents charged for one unit before the staff discount. */
export const precioLinea = (linea: LineaEnCurso): number => (linea.invitacion ? 0 : precioDeCarta(linea));

export function calcularTotales(
  lineas: readonly LineaEnCurso[],
  ivaPorDefecto: number,
  cargos: readonly { importe: number }[] = [],
  descuentoPersonal = false,
): Totales {
  let [base, total, sinDescuento] = [0, 0, 0];
  const sumar = (precio: number, cantidad: number, iva: number) => {
    const importe = (descuentoPersonal ? precioConsumoPersonal(precio) : precio) * cantidad;
    sinDescuento += precio * cantidad;
    total += importe;
    base += importe / (1 + iva / 100);
  };
  for (const { importe } of cargos) sumar(importe, 1, ivaPorDefecto);
  for (const linea of lineas) {
    sumar(precioLinea(linea), linea.cantidad, linea.producto.iva_porcentaje ?? ivaPorDefecto);
  }
  return { base, iva: total - base, total, sinDescuento, descuento: sinDescuento - total };
}
