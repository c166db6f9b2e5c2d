// Cuts off revoked terminals, keeps them out after a restore, and tells the central server when each was last seen.
import { randomBytes } from 'node:crypto';
import type { Terminal } from '../../../comun/tipos/terminal.ts';
import type { Base } from '../../db/sqlite.ts';
import { isoDeUtc } from '../../utils/fechas.ts';
import type { ServidorIo } from '../../utils/io.ts';
import { type FilaTerminal, revocar } from '../equipos/terminalesService.ts';

type Canal = ServidorIo | null | undefined;

/** The event goes first: by it the terminal tells a revocation from a lost principal. */
export function desconectarSockets(io: Canal, terminales: readonly Pick<Terminal, 'id'>[]): void {
  if (!io || !terminales.length) return;
  const ids = new Set<unknown>(terminales.map(({ id }) => id));
  for (const socket of [...io.sockets.sockets.values()]) {
    if (!ids.has((socket.data as { terminalId?: number }).terminalId)) continue;
    socket.emit('terminal:revocado', { motivo: 'El master ha revocado este terminal.' });
    socket.disconnect(true);
  }
}

export function alTerminalesRevocados(db: Base, io: Canal, masterIds: string[]): Terminal[] {
  const revocados = revocar(db, { masterIds });
  desconectarSockets(io, revocados);
  return revocados;
}

/** That terminal is the principal now: its row keeps only the name of its till, and its old token is unknown. */
export function retirarPorRelevo(db: Base, masterId: unknown): number {
  const azar = randomBytes(8).toString('hex').toUpperCase();
  return db.sql
    .run`UPDATE terminales SET estado = 'revocado', master_id = NULL, equipo = NULL, alta_hash = NULL,
      secreto = NULL, revocado_at = coalesce(revocado_at, datetime('now')),
      eliminado_at = coalesce(eliminado_at, datetime('now')),
      token_hash = 'relevo-' || id || '-' || ${azar}
    WHERE master_id = ${String(masterId ?? '')}`.changes;
}

/**
 * What another base of this restaurant has revoked stays so here, unless the terminal has been paired since. A row
 * keeps its id for good, but the two bases may have gone different ways.
 */
export function conservarRevocaciones(db: Base, otra: Base): void {
  const revocados = otra.sql.all<FilaTerminal>`SELECT * FROM terminales
    WHERE estado = 'revocado' AND revocado_at IS NOT NULL`;
  for (const { id, master_id, token_hash, equipo, revocado_at, eliminado_at } of revocados) {
    db.sql
      .run`UPDATE terminales SET estado = 'revocado', revocado_at = ${revocado_at}, eliminado_at = ${eliminado_at}
      WHERE estado = 'activo' AND created_at <= ${revocado_at}
        AND (token_hash = ${token_hash} OR master_id = ${master_id}
          OR (id = ${id} AND coalesce(${equipo}, equipo, '') = coalesce(equipo, ${equipo}, '')))`;
  }
}

/** A terminal that keeps its secret never asks for another: one that it was given since the copy goes on. */
export function conservarSecretos(db: Base, otra: Base): void {
  const conSecreto = otra.sql.all<FilaTerminal>`SELECT * FROM terminales WHERE secreto IS NOT NULL`;
  for (const { token_hash, secreto, secreto_guardado } of conSecreto) {
    db.sql.run`UPDATE terminales SET secreto = ${secreto}, secreto_guardado = ${secreto_guardado}
      WHERE token_hash = ${token_hash}`;
  }
}

export interface UsoDeTerminal {
  /** The central server's id. */
  id: string;
  ultimo_uso: string;
}

/** What the central server already knows, until this process ends. */
const enviados = new WeakMap<Base, Map<string, string>>();

export const usoParaHeartbeat = (db: Base): UsoDeTerminal[] =>
  db.sql.all<{ id: string; visto: string }>`SELECT master_id AS id, ultimo_visto AS visto FROM terminales
    WHERE estado = 'activo' AND master_id IS NOT NULL AND ultimo_visto IS NOT NULL`
    .map(({ id, visto }) => ({ id, ultimo_uso: isoDeUtc(visto) }))
    .filter(({ id, ultimo_uso }) => enviados.get(db)?.get(id) !== ultimo_uso);

/** After an accepted heartbeat, with the entries that it carried. */
export function usoEnviadoOk(db: Base, usos: readonly UsoDeTerminal[]): void {
  const conocidos = enviados.getOrInsertComputed(db, () => new Map());
  for (const { id, ultimo_uso } of usos) conocidos.set(id, ultimo_uso);
}
