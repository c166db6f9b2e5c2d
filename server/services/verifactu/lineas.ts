// An order's lines as the invoices that are issued outside tell them.
import { PRODUCTO_TELEFONO } from '../../../comun/filasDeSistema.ts';
import type { LineaPedido } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';

export interface LineaConIva {
  /** Absent when the product has no rate of its own. */
  iva_porcentaje?: number | null;
  /** In cents, for all the units. */
  importe: number;
}

/** The rates in order of appearance, with base and quota in cents and not rounded. */
export function calcularDesglosePorTipo(
  lineas: readonly LineaConIva[],
  general: number,
): { tipo: number; base: number; cuota: number }[] {
  const totales = new Map<number, number>();
  for (const { iva_porcentaje, importe } of lineas) {
    const tipo = iva_porcentaje ?? general;
    totales.set(tipo, (totales.get(tipo) ?? 0) + importe);
  }
  return [...totales].map(([tipo, total]) => {
    // In this order half a cent comes out exact, and so rounds up.
    const base = (total * 100) / (100 + tipo);
    return { tipo, base, cuota: total - base };
  });
}

/** A line that has been invoiced keeps its rate, whatever the menu and the settings say now. */
export const conIvaFacturado = (
  lineas: readonly LineaPedido[],
  ivaDeHoy: (linea: LineaPedido) => number,
): LineaPedido[] =>
  lineas.map((linea) => ({ ...linea, iva_facturado: linea.iva_facturado ?? ivaDeHoy(linea) }));

/** For once the invoice exists: one that was refused may be mended by changing a rate. */
export function guardarIvaFacturado(db: Base, lineas: readonly LineaPedido[]): void {
  const ivas = JSON.stringify(lineas.map(({ id, iva_facturado }) => [id, iva_facturado]));
  db.sql.run`UPDATE items_pedido SET iva_facturado = value ->> 1 FROM json_each(${ivas})
    WHERE items_pedido.id = value ->> 0`;
}

/** A voice order that was never split into products has nothing to say but its note. */
export function descripcionDeLinea(producto: string, notas: string | null): string {
  if (!notas) return producto;
  return producto === PRODUCTO_TELEFONO ? notas : `${producto} (${notas})`;
}
