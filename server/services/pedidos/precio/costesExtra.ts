// Amounts typed by hand that no product of the menu stands for.
import type { CosteExtra } from '../../../../comun/tipos/pedido.ts';
import type { Base } from '../../../db/sqlite.ts';
import { numeroDe, textoRecortado } from '../../../utils/entradas.ts';
import { fallo } from '../../../utils/fallo.ts';
import { exigirCabida } from '../lineas/limitesPedido.ts';
import { obtenerProductoCosteExtra } from '../lineas/productosInternos.ts';

const MAX_CONCEPTO = 80;
/**
 * In cents: 1_000_000 is the 10.000 € that the error message names.
 */
const MAX_COSTE_EXTRA = 1_000_000;

/**
 * Turns input of unknown shape into extras ready to store. No list gives an empty one, and one bad
 * entry throws, which refuses the whole list.
 */
export function normalizarExtras(extras: unknown): CosteExtra[] {
  if (extras === undefined || extras === null) return [];
  if (!Array.isArray(extras)) throw fallo('extras: debe ser una lista', 400);
  exigirCabida(extras.length);
  return (extras as unknown[]).map((extra) => {
    const dado = (extra ?? {}) as { concepto?: unknown; importe?: unknown };
    const concepto = textoRecortado(dado.concepto, 'concepto') ?? '';
    if (!concepto || concepto.length > MAX_CONCEPTO) {
      throw fallo('El coste extra necesita un concepto (hasta 80 caracteres)', 400);
    }
    // Rounding comes before the range check: 0.4 becomes 0 and is refused, 0.5 becomes 1 and
    // passes. The range is negated as a whole so that NaN, which fails any comparison, ends in the
    // error too.
    const importe = Math.round(numeroDe(dado.importe));
    if (!(importe > 0 && importe <= MAX_COSTE_EXTRA)) {
      throw fallo('El importe del coste extra debe ser mayor que cero y menor de 10.000 €', 400);
    }
    return { concepto, importe };
  });
}

/** Always a line of its own; the caller recomputes the total. */
export function insertarCosteExtra(db: Base, pedidoId: number, { concepto, importe }: CosteExtra): void {
  // The concept goes into `notas` because the extras share one product, whose name cannot tell
  // them apart.
  db.sql.run`INSERT INTO items_pedido (pedido_id, producto_id, cantidad, precio_unitario, notas)
    VALUES (${pedidoId}, ${obtenerProductoCosteExtra(db)}, 1, ${importe}, ${concepto})`;
}
