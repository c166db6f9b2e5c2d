// Tries again the orders that their outside provider has not taken, in the order in which they were paid.
import { setImmediate as otroTurno } from 'node:timers/promises';
import type { MetodoPago } from '../../comun/tipos/pedido.ts';
import type { Base } from '../db/sqlite.ts';
import { getFactura, intentarFacturar, modoPropio } from '../services/verifactu/facturaService.ts';
import type { ServidorIo } from '../utils/io.ts';
import { cadaCierto } from '../utils/segundoPlano.ts';
import { descansa } from './descanso.ts';

export const iniciarReintentosFacturas = (db: Base, io: ServidorIo): (() => void) =>
  cadaCierto('factura', 60_000, () => ejecutarCicloReintentoFacturas(db, io));

/** A newer order is never sent while an older one is still owed. */
export async function ejecutarCicloReintentoFacturas(db: Base, io: ServidorIo | null): Promise<void> {
  if (modoPropio(db)) return;
  // An order that was reopened, cancelled or settled in own invoicing since is not owed any more. One in
  // doubt waits for a person and holds nothing back: the provider may well have it.
  const debidas = db.sql.all<{ pedido_id: number; intentos: number; updated_at: string; metodo: MetodoPago }>`
    SELECT f.pedido_id, f.intentos, f.updated_at, coalesce(p.metodo_pago,
      (SELECT 'tarjeta' FROM pagos WHERE pedido_id = p.id AND estado = 'autorizado'), 'efectivo') AS metodo
    FROM facturas f CROSS JOIN pedidos p ON p.id = f.pedido_id
    WHERE f.estado IN ('pendiente', 'error') AND NOT (f.estado = 'error' AND f.en_duda)
      AND p.estado_pago = 'pagado' AND p.estado <> 'cancelado'
      AND NOT EXISTS (SELECT 1 FROM fact_facturas WHERE pedido_id = p.id AND estado = 'emitida'
        UNION ALL SELECT 1 FROM fact_sin_factura WHERE pedido_id = p.id
        UNION ALL SELECT 1 FROM facturas WHERE pedido_id = p.id AND estado = 'enviado')
    ORDER BY f.id`;
  for (const { pedido_id: id, metodo, ...envio } of debidas) {
    if (descansa(envio)) return;
    await intentarFacturar(db, io, id, metodo);
    // Signing never waits, so a long backlog would keep every screen waiting.
    await otroTurno();
    if (!db.isOpen || getFactura(db, id)?.estado !== 'enviado') return;
  }
}
