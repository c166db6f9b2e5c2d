// Where the two QR codes of a display lead: the order's payment and its invoice.
import type { PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';
import { obtenerUrlPago } from '../config/urlPublica.ts';
import { masterConfigurado } from '../equipos/enlaceMaster.ts';
import { redsysConfigurado } from '../pagos/redsys.ts';
import { verifactuActivo } from '../verifactu/estado.ts';
import { leerAjustes } from './ajustes.ts';

export interface DependenciasDePago {
  db: Base;
  puerto(): number;
  tunelConectado(): boolean;
  /** The central server's link for what the order has pending. */
  solicitarEnlace(pedido: { id: number }): Promise<{ url: string } | null>;
}

export async function urlDePago(
  { db, puerto, tunelConectado, solicitarEnlace }: DependenciasDePago,
  pedido: Pick<PedidoCompleto, 'id' | 'tipo'>,
): Promise<string | undefined> {
  if (!leerAjustes(db).mostrar_qr_pago) return undefined;
  if (masterConfigurado(db)) {
    if (!tunelConectado()) return undefined;
    if (pedido.tipo === 'delivery') return (await solicitarEnlace(pedido))?.url;
  }
  return redsysConfigurado(db) ? obtenerUrlPago(db, puerto(), pedido.id) : undefined;
}

export function urlDeFactura(db: Base, pedidoId: number): string | undefined {
  if (!verifactuActivo(db)) return undefined;
  return db.sql.get<{ qr_url: string }>`
    SELECT qr_url FROM verifactu_registros WHERE pedido_id = ${pedidoId} ORDER BY id DESC LIMIT 1`?.qr_url;
}
