// A save that is sent again with its request key gets the first answer: it is neither lost nor made twice.
import type { Request, RequestHandler, Response } from 'express';
import { baseDe } from '../compartidos.ts';
import { type ClaveEnCurso, claveEnCurso } from '../db/claveDePeticion.ts';
import type { Base } from '../db/sqlite.ts';
import { fallo } from '../utils/fallo.ts';
import { huellaDeJson } from '../utils/huella.ts';

export const VIGENCIA_MS = 24 * 60 * 60 * 1000;
const PLAZO_EN_CURSO_MS = 10 * 60 * 1000;
const LARGO_MAXIMO = 120;
/** Of a row that a former version committed without its status. */
const SIN_ESTADO = 0;
const GUARDAN = new Set(['POST', 'PUT', 'PATCH', 'DELETE']);

/** Their answers carry a token or a key, which is never stored. */
const CON_SECRETO = new Set([
  '/api/usuarios/login',
  '/api/usuarios/primer-dueno',
  '/api/red/token',
  '/api/gestion-ajustes/generar',
  '/api/terminal/alta',
  '/api/terminal/contacto',
  '/api/pantalla-cliente/codigo',
  '/api/pantalla-cliente/publico/emparejar',
]);

/** What the callers of public routes prove themselves with, to the route itself: this step comes before it. */
const CREDENCIALES = ['authorization', 'x-api-key', 'x-voz-token', 'x-retell-signature'];

interface FilaGuardada {
  estado: number;
  cuerpo: string;
}

export function crearIdempotencia(): RequestHandler {
  const enCurso = new Map<string, NodeJS.Timeout>();

  return function idempotencia(req, res, next) {
    const clave = req.get('Idempotency-Key');
    if (!clave || !GUARDAN.has(req.method) || !req.path.startsWith('/api/') || CON_SECRETO.has(req.path)) {
      return next();
    }
    if (clave.length > LARGO_MAXIMO) throw fallo('Idempotency-Key demasiado larga', 400, 'CLAVE_INVALIDA');
    const db = baseDe(req);
    const ruta = (req.method === 'POST' ? req.path : `${req.method} ${req.path}`) + marcaDeQuien(req, clave);
    const guardada = db.sql.get<FilaGuardada>`SELECT estado, cuerpo FROM idempotencia
      WHERE clave = ${clave} AND ruta = ${ruta}`;
    const id = `${ruta}|${clave}`;
    if (enCurso.has(id)) throw fallo('Esa operación ya se está procesando.', 409, 'EN_CURSO');
    if (guardada) return repetir(res, guardada);

    const reloj = setTimeout(() => enCurso.delete(id), PLAZO_EN_CURSO_MS);
    reloj.unref();
    enCurso.set(id, reloj);
    const peticion: ClaveEnCurso = { clave, ruta, estado: () => res.statusCode, terminada: false };
    vigilarRespuesta(res, (cuerpo) => {
      if (peticion.terminada) return;
      peticion.terminada = true;
      guardarRespuesta(db, peticion, res.statusCode, cuerpo);
      clearTimeout(reloj);
      enCurso.delete(id);
    });
    claveEnCurso.run(peticion, next);
  };
}

/** An answer is repeated only to who sends the credentials of the first time. */
function marcaDeQuien(req: Request, clave: string): string {
  const credenciales = CREDENCIALES.map((cabecera) => req.get(cabecera) ?? '');
  return req.pide === 'nada' ? ` ${huellaDeJson([clave, ...credenciales])}` : '';
}

function repetir(res: Response, { estado, cuerpo }: FilaGuardada): void {
  res.set('Idempotent-Replay', 'true').status(estado === SIN_ESTADO ? 200 : estado);
  if (cuerpo === '') res.end();
  else res.type('application/json').send(cuerpo);
}

/** Calls `alResponder` once the answer is known and before it leaves; null for one that is not JSON. */
function vigilarRespuesta(res: Response, alResponder: (cuerpo: string | null) => void): void {
  const json = res.json.bind(res);
  const end = res.end.bind(res) as (...args: unknown[]) => Response;
  res.json = (cuerpo) => {
    alResponder(JSON.stringify(cuerpo ?? null));
    return json(cuerpo);
  };
  res.end = ((...args: unknown[]) => {
    alResponder(res.statusCode === 204 ? '' : null);
    return end(...args);
  }) as typeof res.end;
}

function guardarRespuesta(
  db: Base,
  { clave, ruta }: ClaveEnCurso,
  estado: number,
  cuerpo: string | null,
): void {
  try {
    if (cuerpo !== null && estado >= 200 && estado < 300) {
      // Nothing is written, nor flushed to the disk, where the commit has stored this very answer.
      db.sql.run`INSERT INTO idempotencia (clave, ruta, estado, cuerpo, created_at)
        VALUES (${clave}, ${ruta}, ${estado}, ${cuerpo}, ${Date.now()})
        ON CONFLICT (clave, ruta) DO UPDATE SET estado = excluded.estado, cuerpo = excluded.cuerpo
        WHERE estado <> excluded.estado OR cuerpo <> excluded.cuerpo`;
    } else if (estado < 500) {
      // After a failure of our own the row stays, if there is one: its work is committed.
      db.sql.run`DELETE FROM idempotencia WHERE clave = ${clave} AND ruta = ${ruta}`;
    }
  } catch (error) {
    console.error('[idempotencia] no se pudo guardar la respuesta:', (error as Error).message);
  }
}

export function limpiarIdempotencia(db: Base, ahora: number = Date.now()): number {
  return db.sql.run`DELETE FROM idempotencia WHERE created_at < ${ahora - VIGENCIA_MS}`.changes;
}
