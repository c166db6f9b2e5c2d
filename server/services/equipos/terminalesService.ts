// The principal's register of paired terminals. Rows are never deleted: a till is keyed on `t<id>` for ever.
import { randomBytes } from 'node:crypto';
import type { Terminal } from '../../../comun/tipos/terminal.ts';
import { type Base, lista, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { fechaDeUtc, nowUtc } from '../../utils/fechas.ts';
import { sha256De } from '../../utils/huella.ts';
import { anotarSiCabe } from '../../utils/segundoPlano.ts';

/**
 * A whole row of `terminales`, hashes and secret included. It is for use inside the server;
 * `detallar` turns it into what callers may pass on.
 */
export interface FilaTerminal extends Terminal {
  token_hash: string;
  revocado_at: string | null;
  alta_hash: string | null;
  equipo: string | null;
  eliminado_at: string | null;
  secreto: string | null;
  secreto_guardado: number;
}

export type Conectado = (id: number) => boolean;

/**
 * `revocado` appears only when the token matched a row that is no longer active. An unknown or
 * missing token gives a bare `ok: false`, so a caller can tell the two apart.
 */
type Autenticacion = { ok: true; terminal: Terminal } | { ok: false; revocado?: true; terminal?: Terminal };

const UN_MINUTO_MS = 60_000;

/**
 * 32 random bytes make 43 base64url characters, 47 with the prefix.
 */
export const generarToken = (): string => `trm_${randomBytes(32).toString('base64url')}`;

export const generarSecreto = (): string => randomBytes(32).toString('base64url');

/**
 * Lookups compare this hash with `token_hash`, so another algorithm would leave the tokens already
 * handed out matching no row.
 */
export const hashToken = (token: string): string => sha256De(token);

/**
 * Copies field by field on purpose: a spread of the row would carry `token_hash`, `alta_hash` and
 * `secreto` along with it.
 */
export const detallar = (fila: FilaTerminal): Terminal => ({
  id: fila.id,
  master_id: fila.master_id,
  nombre: fila.nombre,
  estado: fila.estado,
  ultimo_visto: fila.ultimo_visto,
  ultima_ip: fila.ultima_ip,
  created_at: fila.created_at,
});

/**
 * Finds revoked and removed rows too, so whoever needs a live terminal has to look at `estado` and
 * `eliminado_at`.
 */
export const leerTerminal = (db: Base, id: number): FilaTerminal | undefined =>
  db.sql.get<FilaTerminal>`SELECT * FROM terminales WHERE id = ${id}`;

/**
 * Revoked and removed rows count as well; for the ones in use there is `activos`.
 */
export const hayTerminales = (db: Base): boolean =>
  db.sql.get`SELECT 1 FROM terminales LIMIT 1` !== undefined;

export function autenticar(
  db: Base,
  token: unknown,
  { ip, contacto = false }: { ip?: string | null; contacto?: boolean } = {},
): Autenticacion {
  if (typeof token !== 'string' || !token) return { ok: false };
  const fila = db.sql.get<FilaTerminal>`SELECT * FROM terminales WHERE token_hash = ${hashToken(token)}`;
  if (!fila) return { ok: false };
  if (fila.estado !== 'activo') return { ok: false, revocado: true, terminal: detallar(fila) };
  // A terminal never seen counts from 0, so its first request gets past the minute below.
  const visto = fila.ultimo_visto ? fechaDeUtc(fila.ultimo_visto).getTime() : 0;
  // Spares a write for each request: seen 40 seconds ago, nothing is noted; 61 seconds ago, it is.
  // `contacto` notes it whatever the time.
  if (contacto || Date.now() - visto > UN_MINUTO_MS) {
    // The row in memory changes first, so the terminal returned below already has the new time and
    // address without another read.
    fila.ultimo_visto = nowUtc();
    fila.ultima_ip = ip || fila.ultima_ip;
    anotarSiCabe(
      () => db.sql
        .run`UPDATE terminales SET ultimo_visto = ${fila.ultimo_visto}, ultima_ip = ${fila.ultima_ip}
        WHERE id = ${fila.id}`,
    );
  }
  return { ok: true, terminal: detallar(fila) };
}

/**
 * 'activo' sorts before 'revocado', so the terminals in use come first.
 */
export const listar = (db: Base): Terminal[] =>
  db.sql.all<FilaTerminal>`SELECT * FROM terminales WHERE eliminado_at IS NULL ORDER BY estado, nombre`.map(
    detallar,
  );

/**
 * Needs no look at `eliminado_at`: both ways of removing a row here leave it as 'revocado'.
 */
export const activos = (db: Base): number =>
  db.sql.get<{ n: number }>`SELECT count(*) AS n FROM terminales WHERE estado = 'activo'`?.n ?? 0;

/** Revokes by local id, by the central server's ids, or both; returns those that this call revoked. */
export function revocar(db: Base, { id, masterIds = [] }: { id?: number; masterIds?: string[] }): Terminal[] {
  return transaccion(db, () => {
    if (id !== undefined && !leerTerminal(db, id)) throw fallo('Terminal no encontrado', 404);
    // Without an id the comparison is with NULL, which matches nothing, and only `masterIds`
    // count. Rows already revoked are passed over, which keeps their first `revocado_at` and
    // leaves them out of the result.
    return db.sql.all<FilaTerminal>`UPDATE terminales SET estado = 'revocado', revocado_at = datetime('now')
      WHERE estado = 'activo'
        AND (id = ${id ?? null} OR master_id IN (SELECT value FROM json_each(${lista(masterIds)})))
      RETURNING *`.map(detallar);
  });
}

/**
 * Only hides the row from `listar`. An active terminal must go through `revocar` first, and a
 * second removal answers 404 as if it did not exist.
 */
export function eliminar(db: Base, id: number): Terminal {
  const fila = leerTerminal(db, id);
  if (!fila || fila.eliminado_at) throw fallo('Terminal no encontrado', 404);
  if (fila.estado !== 'revocado') {
    throw fallo('Solo se puede eliminar un terminal revocado: revócalo antes.', 409);
  }
  db.sql.run`UPDATE terminales SET eliminado_at = datetime('now') WHERE id = ${id}`;
  return detallar(fila);
}

export const mismoNombre = (a: string | null, b: string | null): boolean =>
  (a ?? '').trim().toLowerCase() === (b ?? '').trim().toLowerCase();

/** Takes the leftover rows of earlier pairings of the same PC off the list. */
export function retirarDuplicados(db: Base, id: number, conectado: Conectado): Terminal[] {
  const actual = leerTerminal(db, id);
  if (actual?.estado !== 'activo') return [];
  // Revoked rows that are still listed are candidates too, not just active ones.
  const otras = db.sql.all<FilaTerminal>`SELECT * FROM terminales WHERE id <> ${id} AND eliminado_at IS NULL`;
  // A terminal connected right now is in use, so it stays even if it looks like the same PC.
  const duplicadas = otras.filter((otra) => !conectado(otra.id) && esElMismoPc(actual, otra));
  for (const { id: duplicada } of duplicadas) {
    // `coalesce` keeps the date of an earlier revocation.
    db.sql
      .run`UPDATE terminales SET estado = 'revocado', revocado_at = coalesce(revocado_at, datetime('now')),
      eliminado_at = datetime('now') WHERE id = ${duplicada}`;
  }
  return duplicadas.map(detallar);
}

/**
 * Where both rows have `equipo`, it decides alone, even if names and addresses agree. Otherwise
 * both the name and the last address must match, and an unknown address matches nothing.
 */
function esElMismoPc(actual: FilaTerminal, otra: FilaTerminal): boolean {
  if (actual.equipo && otra.equipo) return actual.equipo === otra.equipo;
  return mismoNombre(actual.nombre, otra.nombre) && !!actual.ultima_ip && actual.ultima_ip === otra.ultima_ip;
}
