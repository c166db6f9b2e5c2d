// The orders table of an older base, made anew so that it admits the current states and origins.
import { copyFileSync, existsSync } from 'node:fs';
import { type Base, transaccion } from '../sqlite.ts';
import { leFalta, rehacerTabla } from './rehacerTabla.ts';

/** Admits the delivery state, and gives the orders already paid a method and a moment of payment. */
export function migrarPedidosARepartidores(db: Base, esquema: string): void {
  rehacerPedidos(db, esquema, "'en_reparto'", 'antes-repartidores', () => {
    db.exec(`UPDATE pedidos SET pagado_at = updated_at, metodo_pago = CASE
      WHEN id IN (SELECT pedido_id FROM pagos WHERE estado = 'autorizado') THEN 'tarjeta' ELSE 'efectivo' END
      WHERE estado_pago = 'pagado'`);
  });
}

/** `marca` is a value, with its quotes, that only the new list of origins holds. */
export function migrarPedidosOrigen(db: Base, esquema: string, marca: string, etiquetaBak: string): void {
  rehacerPedidos(db, esquema, marca, etiquetaBak);
}

function rehacerPedidos(
  db: Base,
  esquema: string,
  marca: string,
  etiqueta: string,
  completar?: () => void,
): void {
  if (!leFalta(db, 'pedidos', marca)) return;
  copiarBase(db, etiqueta);
  // With foreign keys on, the drop would delete every line, payment, print and invoice by cascade. The
  // setting does nothing inside a transaction.
  db.exec('PRAGMA foreign_keys = OFF');
  try {
    transaccion(db, () => {
      rehacerTabla(db, esquema, 'pedidos');
      completar?.();
    });
    const rotas = db.sql.all`PRAGMA foreign_key_check`.length;
    if (rotas) throw new Error(`La migración de pedidos dejó ${rotas} referencias rotas`);
  } finally {
    db.exec('PRAGMA foreign_keys = ON');
  }
}

function copiarBase(db: Base, etiqueta: string): void {
  if (!db.ruta || !existsSync(db.ruta)) return;
  db.exec('PRAGMA wal_checkpoint(TRUNCATE)');
  copyFileSync(db.ruta, `${db.ruta}.${etiqueta}.bak`);
}
