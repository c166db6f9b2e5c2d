// Taking back what was collected by mistake, while its till is open and nobody outside knows the sale.

import { type Base, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { marcarReabierta } from '../facturacion/marcaReabierta.ts';
import { exigirSinFacturaFuera } from '../verifactu/facturadoFuera.ts';
import { alDeshacer } from './devoluciones.ts';
import { lectorDeContados } from './periodosCaja.ts';
import type { FilaCobro } from './registrarCobro.ts';

/** Gives the row that is gone. */
export function deshacerCobro(db: Base, pedidoId: number, cobroId: number): FilaCobro {
  return transaccion(db, () => {
    // Both ids have to match, so a payment of another order counts as one that does not exist.
    const cobro = db.sql.get<FilaCobro>`SELECT * FROM cobros_pedido
      WHERE id = ${cobroId} AND pedido_id = ${pedidoId}`;
    if (!cobro) throw fallo('El cobro no existe', 404);
    deshacer(db, pedidoId, [cobro]);
    return cobro;
  });
}

/**
 * All or nothing: a single payment in a closed till stops the whole undoing.
 */
export function deshacerTodosLosCobros(db: Base, pedidoId: number): FilaCobro[] {
  return transaccion(db, () => {
    const cobros = db.sql
      .all<FilaCobro>`SELECT * FROM cobros_pedido WHERE pedido_id = ${pedidoId} ORDER BY id`;
    if (!cobros.length) throw fallo('Esta cuenta no tiene cobros que deshacer', 404);
    deshacer(db, pedidoId, cobros);
    return cobros;
  });
}

function deshacer(db: Base, pedidoId: number, cobros: FilaCobro[]): void {
  const contado = lectorDeContados(db);
  // Another till may have been closed with the date ahead: that says nothing of when this one took its money.
  const cerrado = db.sql.get<{ hasta: string | null }>`SELECT max(hasta) AS hasta FROM cierres_caja
    WHERE hasta <= datetime('now')`?.hasta;
  // The second test goes across tills: after any close-out that ended at 14:00:00, a payment of
  // that second or earlier stays, whichever till took it.
  const enCajaCerrada = ({ caja, created_at: cuando, tras_cierre }: FilaCobro): boolean =>
    contado({ caja, cuando, tras_cierre }) || cuando <= (cerrado ?? '');
  if (cobros.some(enCajaCerrada)) {
    throw fallo('Ese cobro pertenece a una caja ya cerrada y no se puede deshacer', 409);
  }
  // Read before anything is deleted, since it decides both the invoice check and whether the order
  // is reopened.
  const saldada = db.sql.get`SELECT 1 FROM pedidos WHERE id = ${pedidoId} AND estado_pago = 'pagado'`;
  if (saldada) {
    exigirSinFacturaFuera(
      db,
      pedidoId,
      'La cuenta ya está facturada: no se puede reabrir ni deshacer sus cobros',
    );
  }
  // `alDeshacer` compares the order's cash before and after this callback, so every change to its
  // payments has to happen inside. If 3000 in cash goes and 1000 had already been returned for a
  // cancelled invoice, that 1000 is not handed back twice.
  alDeshacer(db, pedidoId, () => {
    for (const { id } of cobros) db.sql.run`DELETE FROM cobros_pedido WHERE id = ${id}`;
    if (!saldada) return;
    // Undoing one part is enough to reopen a settled order. The others still count: 3000 paid as
    // 1000 and 2000, without the first, leaves 1000 due.
    db.sql.run`UPDATE pedidos SET estado_pago = 'pendiente', metodo_pago = NULL, pagado_at = NULL,
      tras_cierre = NULL, updated_at = datetime('now') WHERE id = ${pedidoId}`;
    marcarReabierta(db, pedidoId);
  });
}
