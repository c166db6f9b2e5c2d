// A terminal and its principal share a secret that travelled once. With it a principal answers a terminal's fresh
// challenge: whoever copies what a principal tells anybody cannot.
import { createHmac, randomBytes } from 'node:crypto';
import type { CredencialesDeActualizacion } from '../../../comun/tipos/actualizaciones.ts';
import type { DireccionEnRed } from '../../../comun/tipos/puente.ts';
import type { Base } from '../../db/sqlite.ts';
import { type Registro, textoDe } from '../../utils/json.ts';
import { esDireccionPropia } from '../../utils/network.ts';
import { type FilaTerminal, generarSecreto, leerTerminal } from '../equipos/terminalesService.ts';
import { direccionesDe, postJson, urlDeTerminal } from './peticiones.ts';

/** A principal under load is as slow to prove itself as to answer a greeting. */
export const TOPE_DEL_SALUDO_MS = 5000;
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

/** The same for what a greeting's answer says of the premises and of the handover. */
export const sellarSaludo = (secreto: string, reto: string, { slave_id, relevo }: Registro): string =>
  sellar(secreto, 'saludo', reto, { slave_id, relevo });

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
  const url = urlDeTerminal(donde, 'prueba');
  const { json } = await postJson(fetchFn, url, pregunta, { timeoutMs: TOPE_DEL_SALUDO_MS });
  return Array.isArray(json?.pruebas) && json.pruebas.includes(sellarDireccion(secreto, reto, donde.ip));
}

/**
 * Where the principal of the saved address proves itself. What follows goes to that number: a name may lead
 * elsewhere at the next request. Of several numbers, one that leads nowhere holds up nobody.
 */
export async function probarPrincipal(
  fetchFn: typeof fetch,
  guardada: DireccionEnRed,
  secreto: string,
): Promise<DireccionEnRed | undefined> {
  const pruebas = (await direccionesDe(guardada)).map(async (donde) =>
    (await esSuPrincipal(fetchFn, donde, secreto)) ? donde : Promise.reject(),
  );
  return Promise.any(pruebas).catch(() => undefined);
}

// ---- The principal's side

/**
 * One proof for each terminal, which knows its own. Nothing is proved for an address that is not this PC's: a
 * stranger there could be passing on what he was asked.
 */
export function probarDireccion(db: Base, pregunta: { reto?: unknown; ip?: unknown }): string[] {
  const [reto, ip] = [pregunta.reto, pregunta.ip].map(textoDe);
  if (!reto || reto.length > MAX_RETO || !ip || !esDireccionPropia(ip)) return [];
  return db.sql.all<FilaTerminal>`SELECT * FROM terminales`.flatMap((fila) =>
    secretosDe(fila).map((secreto) => sellarDireccion(secreto, reto, ip)),
  );
}

/** A terminal that has no secret yet goes by the fingerprint of its token, which never travels either. */
const secretosDe = ({ secreto, secreto_guardado, token_hash }: FilaTerminal): string[] => [
  ...(secreto ? [secreto] : []),
  ...(secreto_guardado ? [] : [token_hash]),
];

/** The seal that a terminal expects beside what it is told; none for one that has no secret, or asks for none. */
export function sellarPara<T>(
  { db, id, reto }: { db: Base; id: number; reto: unknown },
  sello: (secreto: string, reto: string, dicho: T) => string,
  dicho: T,
): string | undefined {
  const secreto = leerTerminal(db, id)?.secreto;
  return secreto && textoDe(reto) ? sello(secreto, textoDe(reto), dicho) : undefined;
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
