// Finds out who asks, judges whether they may, and runs the rest of the request in their name.
import type { Request, RequestHandler, Response } from 'express';
import { evaluar } from '../../comun/permisos.ts';
import { baseDe } from '../compartidos.ts';
import type { Base } from '../db/sqlite.ts';
import { equipoDeReq } from '../services/equipos/equiposService.ts';
import { esDesdeUnPc } from '../services/equipos/origenPeticion.ts';
import { pasaComoMaquina } from '../services/personal/maquinas.ts';
import { anotarAccion } from '../services/personal/registroAcciones.ts';
import { resolverSesion, type Sesion } from '../services/personal/sesionesService.ts';
import { ejecutarCon } from '../services/personal/usuarioContexto.ts';
import { hayUsuarios } from '../services/personal/usuariosService.ts';
import { fallo } from '../utils/fallo.ts';
import { alResponder } from '../utils/respuestas.ts';
import { intentar } from '../utils/segundoPlano.ts';

const MAX_MOTIVO = 200;

declare global {
  namespace Express {
    interface Request {
      sesion?: Sesion | null;
    }
  }
}

/** Documents that the screens open as an address, which carries no headers. */
const DOCUMENTOS = [/\.csv$/, /^\/api\/facturas\/exportar$/, /^\/api\/facturas\/\d+\/pdf$/];

const sesionDe = (req: Request, ahora: number): Sesion | null =>
  (req.sesion ??= leerSesion(baseDe(req), tokenDe(req), ahora));

const esDelDueno = (req: Request): boolean => sesionDe(req, Date.now())?.usuario.rol === 'dueno';

/** This PC, a device with a token, or the owner. On an open network there are others, who may sell. */
export const esConocida = (req: Request): boolean => req.acreditada === true || esDelDueno(req);

/**
 * For secrets, and for what says where things lead: the owner, and while there are no users whoever is at a PC of
 * the restaurant. The device token is in every customer's hands at a kiosk.
 */
export function exigirDeLaCasa(req: Request): void {
  if (!(usuariosActivados(baseDe(req)) ? esDelDueno(req) : esDesdeUnPc(req)))
    throw fallo(
      'Este dispositivo no puede hacer esto: hazlo en el PC principal o en un terminal, o entra como dueño.',
      403,
      'SOLO_DE_LA_CASA',
    );
}

export const sesionUsuario: RequestHandler = (req, res, next) => {
  if (!req.path.startsWith('/api/')) return next();
  const ahora = Date.now();
  req.sesion = sesionDe(req, ahora);
  if (req.pide !== 'nada' && req.pide !== 'dispositivo')
    exigirPermisoDe(req, res, req.method, req.path, ahora);
  const usuario = req.sesion?.usuario ?? null;
  ejecutarCon({ usuario, motivo: leerMotivo(req), equipo: equipoDeReq(req) }, next);
};

/**
 * Also for a request that turns out to do what another route is judged for: it is allowed, refused and noted
 * down like that one.
 */
export function exigirPermisoDe(
  req: Request,
  res: Response,
  metodo: string,
  ruta: string,
  ahora = Date.now(),
): void {
  const db = baseDe(req);
  if (!usuariosActivados(db)) return;
  if (!req.sesion) {
    if (pasaComoMaquina(db, { headers: req.headers, method: metodo, path: ruta })) return;
    throw fallo('Identifícate con tu PIN para continuar.', 401, 'SESION_REQUERIDA');
  }
  const { usuario, elevada_hasta } = req.sesion;
  const motivo = leerMotivo(req);
  const juicio = evaluar({ rol: usuario.rol, metodo, ruta, elevada: elevada_hasta > ahora });
  if (juicio.veredicto === 'denegado')
    throw fallo('Tu usuario no tiene permiso para hacer esto.', 403, 'PERMISO_DENEGADO');
  if (juicio.veredicto === 'elevacion')
    throw fallo('Confirma tu contraseña de dueño para continuar.', 403, 'ELEVACION_REQUERIDA');
  if (juicio.motivo && !motivo) throw fallo('Indica el motivo.', 400, 'MOTIVO_REQUERIDO');
  if (!juicio.anota) return;
  alResponder(res, () => {
    if (res.statusCode >= 400 || res.hasHeader('Idempotent-Replay')) return;
    intentar('[usuarios] no se pudo anotar la acción:', () =>
      anotarAccion(db, { usuario, metodo, ruta, motivo }),
    );
  });
}

function tokenDe(req: Request): string | null {
  const cabecera = req.get('X-Usuario-Token');
  if (cabecera) return cabecera;
  const { ut } = req.query;
  const enDireccion = req.method === 'GET' && DOCUMENTOS.some((documento) => documento.test(req.path));
  return enDireccion && typeof ut === 'string' ? ut : null;
}

function leerMotivo(req: Request): string | null {
  const cabecera = req.get('X-Motivo');
  if (!cabecera) return null;
  let texto = cabecera;
  try {
    texto = decodeURIComponent(cabecera);
  } catch {
    // Taken as it came.
  }
  return texto.trim().slice(0, MAX_MOTIVO) || null;
}

const leerSesion = (db: Base, token: string | null, ahora: number): Sesion | null =>
  token
    ? (intentar('[usuarios] no se pudo leer la sesión:', () => resolverSesion(db, token, ahora)) ?? null)
    : null;

/** In doubt they are on, so that nobody gets in through a failure. */
const usuariosActivados = (db: Base): boolean =>
  intentar('[usuarios] no se pudo comprobar si hay usuarios:', () => hayUsuarios(db)) ?? true;
