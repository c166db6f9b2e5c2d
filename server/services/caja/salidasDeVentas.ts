// Reports over many days show each sale as it is now. What was given back for a sale that counts less cash since
// would leave the till twice there: once with the sale, and once as an exit.
import type { MovimientoCaja } from '../../../comun/tipos/caja.ts';
import type { MetodoPago } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';
import { tarjetaAlBorrar } from './devoluciones.ts';
import { pagosDePedidos, sumarPagos } from './importesCobrados.ts';

type Salida = MovimientoCaja & { factura_id: number | null; ya_rebajada: number | null };

/** The same exits, each without what its sale no longer counts. */
export function sinLoRebajado(db: Base, salidas: readonly MovimientoCaja[]): MovimientoCaja[] {
  const filas = salidas as readonly Salida[];
  const sobra = new Map<number, number>();
  for (const factura of new Set(filas.map(({ factura_id }) => factura_id))) {
    if (factura !== null) for (const [id, importe] of sobranteDe(db, factura)) sobra.set(id, importe);
  }
  return filas.map((salida) => ({
    ...salida,
    importe: yaRebajada(salida) ? 0 : salida.importe - (sobra.get(salida.id) ?? 0),
  }));
}

/**
 * Older versions, which may have worked on this base at any time, do not say so: they noted this exit only for a
 * payment that a close-out had counted.
 */
const yaRebajada = ({ ya_rebajada, equipo, concepto }: Salida): boolean =>
  Boolean(ya_rebajada ?? (!equipo && /^Devolución del pedido \d+, ya cobrado$/.test(concepto)));

/** By exit, the latest first. What was paid by card and given back in cash did leave the till. */
function sobranteDe(db: Base, facturaId: number): [salida: number, importe: number][] {
  const movimientos = db.sql
    .all<Salida>`SELECT * FROM salidas_caja WHERE factura_id = ${facturaId} ORDER BY id DESC`;
  const devuelto = movimientos.reduce(
    (suma, { tipo, importe }) => suma + (tipo === 'entrada' ? -importe : importe),
    0,
  );
  let sobra = devuelto - cubierto(db, facturaId, devuelto);
  return movimientos
    .filter(({ tipo }) => tipo !== 'entrada')
    .map(({ id, importe }) => {
      const parte = Math.max(0, Math.min(sobra, importe));
      sobra -= parte;
      return [id, parte];
    });
}

/** How much of it was for cash that the sale still counts, or for money that came by card. */
function cubierto(db: Base, facturaId: number, devuelto: number): number {
  const { pedido_id, forma_pago, metodo_pago, partes, tarjeta } = db.sql.get`
    SELECT f.pedido_id, f.forma_pago, p.metodo_pago, count(c.id) AS partes,
      coalesce(sum(c.importe) FILTER (WHERE c.metodo = 'tarjeta'), 0) AS tarjeta
    FROM fact_facturas f LEFT JOIN pedidos p ON p.id = f.pedido_id LEFT JOIN cobros_pedido c ON c.pedido_id = p.id
    WHERE f.id = ${facturaId}` as Record<'partes' | 'tarjeta', number> & {
    pedido_id: number | null;
    forma_pago: string | null;
    metodo_pago: MetodoPago | null;
  };
  if (pedido_id === null) {
    if (forma_pago === 'mixto') return tarjetaAlBorrar(db, facturaId);
    return forma_pago === 'efectivo' ? 0 : devuelto;
  }
  if (!partes && metodo_pago === 'tarjeta') return devuelto;
  return tarjeta + sumarPagos(pagosDePedidos(db, [{ id: pedido_id }]).get(pedido_id)).efectivo;
}
