import type { Base } from './sqlite.ts';

/**
 * `cobrado` gives every payment of the orders that stand, whether they paid in parts (a row each) or in one go (what
 * the order itself says). It is of the connection, not of the base: an older version, or a table made anew, would
 * stumble over it. Ask it for given orders, tills or times: to a column of an outer query it would be read whole.
 */
export function ponerVistas(db: Base): void {
  db.exec(`CREATE TEMP VIEW cobrado AS
    SELECT c.pedido_id, c.importe, c.metodo, coalesce(c.caja, 'principal') AS caja,
      coalesce(nullif(c.equipo, ''), 'principal') AS equipo, c.created_at AS cuando, c.tras_cierre,
      c.antes_de_salir, c.en_mano_de, c.id AS cobro_id
    FROM cobros_pedido c JOIN pedidos p ON p.id = c.pedido_id WHERE p.estado <> 'cancelado'
    UNION ALL
    SELECT id, total, coalesce(metodo_pago, 'efectivo'), coalesce(cobrado_caja, 'principal'),
      coalesce(nullif(cobrado_equipo, ''), 'principal'), coalesce(pagado_at, updated_at), tras_cierre,
      pagado_antes_de_salir, en_mano_de, NULL
    FROM pedidos p WHERE estado_pago = 'pagado' AND estado <> 'cancelado'
      AND NOT EXISTS (SELECT 1 FROM cobros_pedido WHERE pedido_id = p.id)`);
}
