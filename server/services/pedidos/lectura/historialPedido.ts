/*
 * Adds events to an order's history, cut to a maximum length, and reads them back by ascending id.
 */
import type { EventoPedido } from '../../../../comun/tipos/pedido.ts';
import type { Base } from '../../../db/sqlite.ts';

const MAX_EVENTO = 60;
const MAX_DETALLE = 1000;

export function registrarHistorial(db: Base, pedidoId: number, evento: unknown, detalle?: unknown): void {
  // A missing detail is stored as an empty text, not as NULL.
  db.sql.run`INSERT INTO pedido_historial (pedido_id, evento, detalle)
    VALUES (${pedidoId}, ${String(evento).slice(0, MAX_EVENTO)}, ${String(detalle ?? '').slice(0, MAX_DETALLE)})`;
}

/** Tells whether it was news. */
export function registrarUnaVez(db: Base, pedidoId: number, evento: string, texto: string): boolean {
  // Cut before the lookup because the stored text is cut too: 1200 characters would never equal
  // the 1000 kept, and each call would add the event again.
  const detalle = texto.slice(0, MAX_DETALLE);
  const yaEsta = db.sql.get`SELECT 1 FROM pedido_historial
    WHERE pedido_id = ${pedidoId} AND evento = ${evento} AND detalle = ${detalle}`;
  if (!yaEsta) registrarHistorial(db, pedidoId, evento, detalle);
  return !yaEsta;
}

export const eventosDePedido = (db: Base, pedidoId: number): EventoPedido[] =>
  db.sql.all<EventoPedido>`SELECT id, evento, detalle, created_at FROM pedido_historial
    WHERE pedido_id = ${pedidoId} ORDER BY id`;
