// Notes in `oficina_marcas`, inside the change itself, every record that the owner's office must get again.
// Nothing is noted while the office sync is off.
import { asegurarDisparador } from '../../db/disparadores.ts';
import type { Base } from '../../db/sqlite.ts';

/** What follows a trigger's name. The switch comes last: most changes are settled by looking at their own row. */
export const marca = (suceso: string, condicion: string | null, tipo: string, ref: string): string =>
  `AFTER ${suceso}
  WHEN ${condicion ? `${condicion} AND ` : ''}(SELECT valor FROM configuracion WHERE clave = 'oficina_activa') = 'si'
  BEGIN
    INSERT INTO oficina_marcas (tipo, ref) VALUES ('${tipo}', ${ref}) ON CONFLICT DO NOTHING;
  END`;

/**
 * Name and definition of each trigger, in order. The management web makes its own copy of them by replacing
 * `oficina_marcas` and `'oficina_activa'`, so these two texts must stand for nothing else.
 */
export const DISPARADORES: readonly (readonly [nombre: string, definicion: string])[] = [
  ['pedido_ins', marca('INSERT ON pedidos', "NEW.estado_pago = 'pagado'", 'venta', "'' || NEW.id")],
  [
    'pedido_upd',
    marca(
      'UPDATE OF estado_pago, total, metodo_pago, estado ON pedidos',
      "(NEW.estado_pago = 'pagado' OR OLD.estado_pago = 'pagado')",
      'venta',
      "'' || NEW.id",
    ),
  ],
  ['pedido_del', marca('DELETE ON pedidos', "OLD.estado_pago = 'pagado'", 'venta', "'' || OLD.id")],
  ['cobro_ins', marca('INSERT ON cobros_pedido', null, 'venta', "'' || NEW.pedido_id")],
  ['verifactu_ins', marca('INSERT ON verifactu_registros', null, 'factura', "'v' || NEW.id")],
  [
    'verifactu_upd',
    marca('UPDATE OF estado, csv_rvs ON verifactu_registros', null, 'factura', "'v' || NEW.id"),
  ],
  ['factura_ins', marca('INSERT ON facturas', "NEW.estado = 'enviado'", 'factura', "'q' || NEW.id")],
  [
    'factura_upd',
    marca('UPDATE OF estado ON facturas', "NEW.estado = 'enviado'", 'factura', "'q' || NEW.id"),
  ],
  ['factura_propia_ins', marca('INSERT ON fact_facturas', null, 'factura', "'f' || NEW.id")],
  ['factura_propia_upd', marca('UPDATE ON fact_facturas', null, 'factura', "'f' || NEW.id")],
  // A sale carries the number of its invoice in force.
  [
    'factura_propia_venta_ins',
    marca('INSERT ON fact_facturas', 'NEW.pedido_id IS NOT NULL', 'venta', "'' || NEW.pedido_id"),
  ],
  [
    'factura_propia_venta_upd',
    marca('UPDATE ON fact_facturas', 'NEW.pedido_id IS NOT NULL', 'venta', "'' || NEW.pedido_id"),
  ],
  ['cierre_ins', marca('INSERT ON cierres_caja', null, 'cierre_caja', "'' || NEW.id")],
  ['anulado_ins', marca('INSERT ON pedidos_anulados', null, 'anulacion', "'' || NEW.id")],
  ['accion_ins', marca('INSERT ON registro_acciones', null, 'accion', "'' || NEW.id")],
  ...(['invitacion_tipo', 'precio_sin_dto'] as const).flatMap((columna) => {
    const nombre = columna === 'invitacion_tipo' ? 'item_inv' : 'item_dto';
    const definir = (suceso: string) =>
      marca(`${suceso} ON items_pedido`, `NEW.${columna} IS NOT NULL`, 'descuento', "'' || NEW.id");
    return [
      [`${nombre}_upd`, definir(`UPDATE OF ${columna}`)],
      [`${nombre}_ins`, definir('INSERT')],
    ] as const;
  }),
];

export function asegurarTriggersOficina(db: Base): void {
  for (const [nombre, definicion] of DISPARADORES) {
    asegurarDisparador(db, `trg_oficina_${nombre}`, definicion);
  }
}
