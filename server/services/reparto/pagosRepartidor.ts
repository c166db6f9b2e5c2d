// The payments of a driver's orders by the way they were paid, with the tips that came with them.
import type { FilaPedido } from '../../../comun/tipos/pedido.ts';
import type { PagoDeRepartidor, ResumenDePagos } from '../../../comun/tipos/reparto.ts';
import type { Base } from '../../db/sqlite.ts';
import { rangoUtc } from '../../utils/fechas.ts';
import { formaDePago } from '../pedidos/lectura/listasPedidos.ts';

export type PedidoPagado = Pick<
  FilaPedido,
  'id' | 'numero_dia' | 'direccion' | 'total' | 'metodo_pago' | 'pagado_at' | 'propina'
> & { con_datafono: number };

export function resumirPagos(filas: readonly PedidoPagado[]): ResumenDePagos {
  const pagos = filas.map(
    (fila): PagoDeRepartidor => ({
      pedido_id: fila.id,
      numero_dia: fila.numero_dia,
      hora: fila.pagado_at,
      direccion: fila.direccion ?? '',
      importe: fila.total,
      forma: formaDePago(fila),
      propina: fila.propina,
    }),
  );
  const totales = {
    efectivo: { importe: 0, cuenta: 0 },
    datafono: { importe: 0, cuenta: 0 },
    tarjeta: { importe: 0, cuenta: 0 },
    propinas: { efectivo: 0, tarjeta: 0, total: 0 },
  };
  for (const { forma, importe, propina } of pagos) {
    totales[forma].importe += importe;
    totales[forma].cuenta++;
    totales.propinas[forma === 'efectivo' ? 'efectivo' : 'tarjeta'] += propina;
    totales.propinas.total += propina;
  }
  return { pagos, totales };
}

/** A local day, today unless given, whatever the shifts: closed ones count too. */
export function pagosDelDia(db: Base, repartidorId: number, fecha?: string) {
  const { desdeUtc: desde, hastaUtc: hasta, desdeYMD } = rangoUtc(fecha, fecha);
  // The plus keeps the planner on the day's payments instead of the driver's whole life.
  const filas = db.sql
    .all<PedidoPagado>`SELECT id, numero_dia, direccion, total, metodo_pago, pagado_at, propina,
      EXISTS (SELECT 1 FROM cobros_datafono_master c
        WHERE c.pedido_id = p.id AND c.estado = 'registrado') AS con_datafono
    FROM pedidos p WHERE estado_pago = 'pagado' AND coalesce(pagado_at, updated_at) BETWEEN ${desde} AND ${hasta}
      AND pagado_at IS NOT NULL AND +repartidor_id = ${repartidorId} AND estado <> 'cancelado'
    ORDER BY pagado_at, id`;
  return { fecha: desdeYMD, desde, hasta, ...resumirPagos(filas) };
}
