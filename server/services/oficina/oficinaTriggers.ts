// Notes in `oficina_marcas`, inside the change itself, every record that the owner's office must get again.
// Nothing is noted while the office sync is off.
import { asegurarDisparador } from '../../db/disparadores.ts';
import type { Base } from '../../db/sqlite.ts';

/** What follows a trigger's name. The switch comes last: most changes are settled by looking at their own row. */
const anotar = (suceso: string, condicion: string | null, marcas: string): string =>
  `AFTER ${suceso}
  WHEN ${condicion ? `${condicion} AND ` : ''}(SELECT valor FROM configuracion WHERE clave = 'oficina_activa') = 'si'
  BEGIN
    INSERT INTO oficina_marcas (tipo, ref) ${marcas} ON CONFLICT DO NOTHING;
  END`;

export const marca = (suceso: string, condicion: string | null, tipo: string, ref: string): string =>
  anotar(suceso, condicion, `VALUES ('${tipo}', ${ref})`);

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
  ['verifactu_venta_ins', marca('INSERT ON verifactu_registros', null, 'venta', "'' || NEW.pedido_id")],
  ['cierre_ins', marca('INSERT ON cierres_caja', null, 'cierre_caja', "'' || NEW.id")],
  ['anulado_ins', marca('INSERT ON pedidos_anulados', null, 'anulacion', "'' || NEW.id")],
  // The order came back from the recycle bin.
  ['anulado_upd', marca('UPDATE OF restaurado_en ON pedidos_anulados', null, 'anulacion', "'' || NEW.id")],
  ['accion_ins', marca('INSERT ON registro_acciones', null, 'accion', "'' || NEW.id")],
  ...(
    [
      ['item_inv', 'invitacion_tipo', 'precio_original'],
      ['item_dto', 'precio_sin_dto', 'precio_unitario'],
    ] as const
  ).flatMap(([nombre, columna, importe]) => {
    const definir = (suceso: string, filas: readonly string[], id = 'NEW') =>
      marca(
        `${suceso} ON items_pedido`,
        `(${filas.map((fila) => `${fila}.${columna} IS NOT NULL`).join(' OR ')})`,
        'descuento',
        `'' || ${id}.id`,
      );
    return [
      [`${nombre}_upd`, definir(`UPDATE OF ${columna}, ${importe}, cantidad`, ['NEW', 'OLD'])],
      [`${nombre}_ins`, definir('INSERT', ['NEW'])],
      [`${nombre}_del`, definir('DELETE', ['OLD'], 'OLD')],
    ] as const;
  }),
  // What a cancelled order gave away was never given.
  [
    'descuentos_pedido',
    anotar(
      'UPDATE OF estado ON pedidos',
      "(NEW.estado = 'cancelado') <> (OLD.estado = 'cancelado')",
      `SELECT 'descuento', '' || id FROM items_pedido
        WHERE pedido_id = NEW.id AND coalesce(invitacion_tipo, precio_sin_dto) IS NOT NULL`,
    ),
  ],
];

export function asegurarTriggersOficina(db: Base): void {
  for (const [nombre, definicion] of DISPARADORES) {
    asegurarDisparador(db, `trg_oficina_${nombre}`, definicion);
  }
}
