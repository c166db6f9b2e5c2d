import type { MetodoPago } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';
import type { FilaEnvio } from './facturaService.ts';

type EnvioDebido = Pick<
  FilaEnvio,
  'pedido_id' | 'intentos' | 'ultimo_error' | 'created_at' | 'updated_at'
> & {
  metodo: MetodoPago;
};

/**
 * The sales that whoever invoices outside has not taken yet, in the order in which they were paid. An order that was
 * reopened, cancelled or settled in own invoicing since is not owed any more. One in doubt waits for a person and holds
 * nothing back: the provider may well have it.
 */
export const enviosDebidos = (db: Base): EnvioDebido[] =>
  db.sql.all<EnvioDebido>`
    SELECT f.pedido_id, f.intentos, f.ultimo_error, f.created_at, f.updated_at, coalesce(p.metodo_pago,
      (SELECT 'tarjeta' FROM pagos WHERE pedido_id = p.id AND estado = 'autorizado'), 'efectivo') AS metodo
    FROM facturas f CROSS JOIN pedidos p ON p.id = f.pedido_id
    WHERE f.estado IN ('pendiente', 'error') AND NOT (f.estado = 'error' AND f.en_duda)
      AND p.estado_pago = 'pagado' AND p.estado <> 'cancelado'
      AND NOT EXISTS (SELECT 1 FROM fact_facturas WHERE pedido_id = p.id AND estado = 'emitida'
        UNION ALL SELECT 1 FROM fact_sin_factura WHERE pedido_id = p.id
        UNION ALL SELECT 1 FROM facturas WHERE pedido_id = p.id AND estado = 'enviado')
    ORDER BY f.id`;
