// Limits that no restaurant meets.
import { fallo } from '../../../utils/fallo.ts';

/** An order is priced in one go, while every till waits. */
const MAX_LINEAS = 1000;

export function exigirCabida(lineas: number): void {
  if (lineas > MAX_LINEAS) throw fallo(`Un pedido no puede tener más de ${MAX_LINEAS} líneas`, 400);
}

/** Ten million euros: the sums of a till's balance must stay numbers that can be read back. */
const MAX_TOTAL = 1_000_000_000;

export function exigirTotalRazonable(total: number): void {
  if (total > MAX_TOTAL) throw fallo('El total del pedido es demasiado alto', 400);
}
