// The addresses and phones that invoices were sent to, offered again on every device.
import type { DestinoDeEnvio } from '../../../../comun/tipos/envioFacturas.ts';
import type { Columnas } from '../../../db/migraciones/columnas.ts';
import { type Base, transaccion } from '../../../db/sqlite.ts';
import { fallo } from '../../../utils/fallo.ts';
import { nowUtc } from '../../../utils/fechas.ts';
import { leerJson } from '../../../utils/json.ts';
import { esCanal, exigirCanal } from './mensajes.ts';

const MAX_LISTA = 40;

/** Remembers one use. Capitals in an address, and blanks or signs in a phone, make no other destination. */
export function anotar(db: Base, canal: unknown, texto: unknown, cuando: string = nowUtc()): void {
  const destino = String(texto ?? '')
    .trim()
    .slice(0, 200);
  const clave = canal === 'whatsapp' ? destino.replace(/\D/g, '') : destino.toLowerCase();
  if (!esCanal(canal) || !clave) return;
  db.sql.run`INSERT INTO envio_destinos (canal, destino, clave, usado_at)
    VALUES (${canal}, ${destino}, ${clave}, ${cuando})
    ON CONFLICT (canal, clave) DO UPDATE
      SET destino = excluded.destino, veces = veces + 1, usado_at = max(usado_at, excluded.usado_at)`;
}

export const listar = (db: Base, canal: unknown): DestinoDeEnvio[] =>
  db.sql.all<DestinoDeEnvio>`SELECT id, destino, veces FROM envio_destinos WHERE canal = ${exigirCanal(canal)}
    ORDER BY usado_at DESC, id DESC LIMIT ${MAX_LISTA}`;

export const borrar = (db: Base, id: number): { ok: true } =>
  transaccion(db, () => {
    const { changes } = db.sql.run`DELETE FROM envio_destinos WHERE id = ${id}`;
    if (!changes) throw fallo('Ese destino ya no está en la lista', 404);
    return { ok: true };
  });

/** A base that had no such list starts it with the sends of its trail, whose reasons begin with the channel. */
export function asegurarEsquema(db: Base, anteriores: Columnas): void {
  if (anteriores.has('envio_destinos')) return;
  const envios = db.sql.all<{ motivo: string | null; despues_json: string | null; created_at: string }>`
    SELECT motivo, despues_json, created_at FROM fact_auditoria WHERE accion = 'enviar' ORDER BY id`;
  for (const { motivo, despues_json, created_at } of envios) {
    anotar(db, motivo?.split(' ')[0], leerJson<{ destino?: unknown }>(despues_json)?.destino, created_at);
  }
}
