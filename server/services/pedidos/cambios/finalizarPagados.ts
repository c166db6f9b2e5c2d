// Paid orders that nobody moved, finished together.
import type { FilaPedido, FinalizacionDePedidos } from '../../../../comun/tipos/pedido.ts';
import { ESTADOS_PRE_SALIDA } from '../../../../comun/tipos/reparto.ts';
import { type Base, lista, transaccion } from '../../../db/sqlite.ts';
import { apuntarEfectivoEnCaja, sincronizarRepartidor } from './liberarRepartidor.ts';

interface Finalizacion extends FinalizacionDePedidos {
  ids: number[];
}

/**
 * Of those given, the ones that are paid and not finished; what its kitchens have still to hear of stays, and a web
 * order that nobody has answered. It takes the same few statements however many they are: nobody is served meanwhile.
 */
export function finalizarPagados(db: Base, pedidosIds: readonly unknown[]): Finalizacion {
  let ids: number[] = [];
  const resultado = transaccion(db, (): FinalizacionDePedidos => {
    const pedidos = db.sql.all<Pick<FilaPedido, 'id' | 'estado' | 'repartidor_id'>>`
      SELECT id, estado, repartidor_id FROM pedidos
      WHERE id IN (SELECT value FROM json_each(${JSON.stringify(pedidosIds)}))
        AND estado_pago = 'pagado' AND estado NOT IN ('entregado', 'cancelado') AND NOT cocina_retenida
        AND NOT EXISTS (SELECT 1 FROM pedidos_web WHERE pedido_id = pedidos.id AND estado_web = 'recibido')`;
    ids = pedidos.map(({ id }) => id);
    db.sql.run`UPDATE pedidos
      SET estado = 'entregado', estado_actualizado_en = datetime('now'), updated_at = datetime('now')
      WHERE id IN (SELECT value FROM json_each(${lista(ids)}))`;
    const enCasa = pedidos.filter(({ estado }) => ESTADOS_PRE_SALIDA.includes(estado));
    apuntarEfectivoEnCaja(
      db,
      enCasa.map(({ id }) => id),
    );
    for (const repartidor of new Set(pedidos.map(({ repartidor_id }) => repartidor_id))) {
      if (repartidor) sincronizarRepartidor(db, repartidor);
    }
    return { finalizados: ids.length };
  });
  return { ...resultado, ids };
}
