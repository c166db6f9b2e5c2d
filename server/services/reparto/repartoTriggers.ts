// Notes in `reparto_marcas` the orders whose change the delivery web has to see, whoever made it.
import { asegurarDisparador } from '../../db/disparadores.ts';
import type { Base } from '../../db/sqlite.ts';

const COLUMNAS =
  'tipo, estado, repartidor_id, direccion, total, estado_pago, metodo_pago, pagado_at, numero_dia, paga_con';

/** Payments mark every order, delivery or not: a trigger on their table must not name `pedidos`. */
const DISPARADORES: [nombre: string, suceso: string, condicion: string | null, pedido: string][] = [
  ['pedido_ins', 'INSERT ON pedidos', "NEW.tipo = 'delivery'", 'NEW.id'],
  [
    'pedido_upd',
    `UPDATE OF ${COLUMNAS} ON pedidos`,
    "(NEW.tipo = 'delivery' OR OLD.tipo = 'delivery')",
    'NEW.id',
  ],
  ['pedido_del', 'DELETE ON pedidos', "OLD.tipo = 'delivery'", 'OLD.id'],
  ['cobro_ins', 'INSERT ON cobros_pedido', null, 'NEW.pedido_id'],
  ['cobro_del', 'DELETE ON cobros_pedido', null, 'OLD.pedido_id'],
];

export function asegurarTriggersReparto(db: Base): void {
  for (const [nombre, suceso, condicion, pedido] of DISPARADORES) {
    asegurarDisparador(
      db,
      `trg_reparto_${nombre}`,
      `AFTER ${suceso}
      WHEN ${condicion ? `${condicion} AND ` : ''}(SELECT valor FROM configuracion WHERE clave = 'reparto_sync_activa') = 'si'
      BEGIN
        INSERT INTO reparto_marcas (pedido_id) VALUES (${pedido}) ON CONFLICT DO NOTHING;
      END`,
    );
  }
}
