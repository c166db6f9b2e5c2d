// What was collected for an order in each method, for tills and reports.
import type { MetodoPago } from '../../../comun/tipos/pedido.ts';
import { type Base, lista } from '../../db/sqlite.ts';

export interface Importes {
  efectivo: number;
  tarjeta: number;
}

interface PedidoCobrado {
  id: number;
  total: number;
  metodo_pago: MetodoPago | null;
  cobrado_caja: string | null;
}

interface Parte {
  importe: number;
  metodo: MetodoPago;
  caja: string;
}

export function importesDePedidos(
  db: Base,
  pedidos: PedidoCobrado[],
  caja: string | null = null,
): Map<number, Importes> {
  const ids = pedidos.map(({ id }) => id);
  const cobros = db.sql.all<Parte & { pedido_id: number }>`
    SELECT pedido_id, importe, metodo, coalesce(caja, 'principal') AS caja FROM cobros_pedido
    WHERE pedido_id IN (SELECT value FROM json_each(${lista(ids)}))`;
  const deCada = Map.groupBy(cobros, ({ pedido_id }) => pedido_id);
  return new Map(
    pedidos.map((pedido) => [pedido.id, sumar(deCada.get(pedido.id) ?? enUnaVez(pedido), caja)]),
  );
}

/** An order paid in one go has no rows: it counts as one part, whole. */
const enUnaVez = ({ total, metodo_pago, cobrado_caja }: PedidoCobrado): Parte[] => [
  { importe: total, metodo: metodo_pago ?? 'efectivo', caja: cobrado_caja ?? 'principal' },
];

function sumar(partes: Parte[], caja: string | null): Importes {
  const suma: Importes = { efectivo: 0, tarjeta: 0 };
  for (const parte of partes) if (!caja || parte.caja === caja) suma[parte.metodo] += parte.importe;
  return suma;
}
