// The arithmetic of invoices: each line is rounded to a cent and the invoice is the sum of its lines.
import type { DesgloseIva, ImportesDeLinea, LineaFactura } from './tipos/factura.ts';

export const MAX_IVA = 30;

interface CalculoDeLinea {
  bruto: number;
  total: number;
  base: number;
  cuota: number;
}

/** Prices include VAT; `descuento` is the whole line's. */
export function calcularLinea({
  cantidad = 1,
  precio_unitario = 0,
  descuento = 0,
  iva_porcentaje = 0,
}: Partial<ImportesDeLinea>): CalculoDeLinea {
  const bruto = Math.round(cantidad * precio_unitario);
  const total = bruto - descuento;
  const base = Math.round(total / (1 + iva_porcentaje / 100));
  return { bruto, total, base, cuota: total - base };
}

export interface TotalesDeFactura {
  base: number;
  iva: number;
  total: number;
  /** One group for each rate, lowest first. */
  desglose: DesgloseIva[];
}

export function totalesDe(
  lineas: readonly Pick<LineaFactura, 'iva_porcentaje' | 'base' | 'cuota' | 'total'>[],
): TotalesDeFactura {
  const grupos = new Map<number, DesgloseIva>();
  const suma = { base: 0, iva: 0, total: 0 };
  for (const { iva_porcentaje: tipo, base, cuota, total } of lineas) {
    const grupo = grupos.get(tipo) ?? { tipo, base: 0, cuota: 0, total: 0 };
    grupos.set(tipo, {
      tipo,
      base: grupo.base + base,
      cuota: grupo.cuota + cuota,
      total: grupo.total + total,
    });
    suma.base += base;
    suma.iva += cuota;
    suma.total += total;
  }
  return { ...suma, desglose: [...grupos.values()].sort((a, b) => a.tipo - b.tipo) };
}
