// A terminal and its principal share a secret that travelled once. With it a principal answers a terminal's fresh
// challenge: whoever copies what a principal tells anybody cannot.
import { createHmac, randomBytes } from 'node:crypto';
import type { CredencialesDeActualizacion } from '../../../comun/tipos/actualizaciones.ts';
import type { DireccionEnRed } from '../../../comun/tipos/puente.ts';
import type { Base } from '../../db/sqlite.ts';
import { textoDe } from '../../utils/json.ts';
import { ipsPropias } from '../../utils/network.ts';
import { type FilaTerminal, generarSecreto, leerTerminal } from '../equipos/terminalesService.ts';
import { postJson, urlDeTerminal } from './peticiones.ts';

const TOPE_MS = 2000;
const MAX_RETO = 100;

export const nuevoReto = (): string => randomBytes(24).toString('base64url');

const sellar = (secreto: string, ...dicho: unknown[]): string =>
  createHmac('sha256', secreto).update(JSON.stringify(dicho)).digest('base64url');

/** What a terminal is told about updates counts only with this beside it. */
export const sellarActualizacion = (
  secreto: string,
  reto: string,
  { url, token }: CredencialesDeActualizacion,
): string => sellar(secreto, 'actualizacion', reto, url, token);

const sellarDireccion = (secreto: string, reto: string, ip: string): string =>
  sellar(secreto, 'principal', reto, ip);

// ---- The terminal's side

/** It sends nothing that would serve a stranger. */
export async function esSuPrincipal(
  fetchFn: typeof fetch,
  donde: DireccionEnRed,
  secreto: string,
): Promise<boolean> {
  const reto = nuevoReto();
  const pregunta = { reto, ip: donde.ip };
  const { json } = await postJson(fetchFn, urlDeTerminal(donde, 'prueba'), pregunta, { timeoutMs: TOPE_MS });
  return Array.isArray(json?.pruebas) && json.pruebas.includes(sellarDireccion(secreto, reto, donde.ip));
}

// ---- The principal's side

/**
 * One proof for each terminal, which knows its own. Nothing is proved for an address that is not this PC's: a
 * stranger there could be passing on what he was asked.
 */
export function probarDireccion(db: Base, pregunta: { reto?: unknown; ip?: unknown }): string[] {
  const [reto, ip] = [pregunta.reto, pregunta.ip].map(textoDe);
  if (!reto || reto.length > MAX_RETO || !ip || !(ip.startsWith('127.') || ipsPropias().includes(ip)))
    return [];
  return db.sql.all<FilaTerminal>`SELECT * FROM terminales`.flatMap((fila) =>
    secretosDe(fila).map((secreto) => sellarDireccion(secreto, reto, ip)),
  );
}

/** A terminal that has no secret yet goes by the fingerprint of its token, which never travels either. */
const secretosDe = ({ secreto, secreto_guardado, token_hash }: FilaTerminal): string[] => [
  ...(secreto ? [secreto] : []),
  ...(secreto_guardado ? [] : [token_hash]),
];

export function probarActualizacion(
  db: Base,
  id: number,
  reto: unknown,
  credenciales: CredencialesDeActualizacion,
): string | undefined {
  const secreto = leerTerminal(db, id)?.secreto;
  return secreto && textoDe(reto) ? sellarActualizacion(secreto, textoDe(reto), credenciales) : undefined;
}

/**
 * What a greeting says of the secret. One that lacks it gets it, until it has said that it keeps it: an answer may
 * be lost, and an older terminal drops what it does not know.
 */
export function secretoParaElSaludo(db: Base, id: number, dice: unknown): string | undefined {
  const { secreto, secreto_guardado } = leerTerminal(db, id) ?? {};
  if (secreto_guardado) return undefined;
  if (dice === 'guardado' && secreto) db.sql.run`UPDATE terminales SET secreto_guardado = 1 WHERE id = ${id}`;
  if (dice !== 'falta') return undefined;
  const suyo = secreto ?? generarSecreto();
  if (!secreto) db.sql.run`UPDATE terminales SET secreto = ${suyo} WHERE id = ${id}`;
  return suyo;
}
