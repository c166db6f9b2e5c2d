/*
 * Opens, closes and elevates sessions, and creates, edits and deactivates users. After a user is
 * written, the change is also queued for the central server if this app has that link: PINs go
 * through a hook handed to the user service, the rest through avisarAlEspejo. While there are no
 * users yet, the first owner and other writes to the user list are accepted only from the
 * principal device itself.
 */
import type { Request } from 'express';
import { PANTALLAS_POR_ROL } from '../../comun/permisos.ts';
import { baseDe, crearRouter } from '../compartidos.ts';
import { parteDe } from '../partes.ts';
import { esPeticionLocal } from '../services/equipos/origenPeticion.ts';
import { cerrarSesion, elevar, iniciarSesion } from '../services/personal/sesionesService.ts';
import {
  type AlCambiarPin,
  actualizarUsuario,
  crearPrimerDueno,
  crearUsuario,
  hayUsuarios,
  listaPublica,
  listarAdmin,
  publico,
} from '../services/personal/usuariosService.ts';
import { fallo } from '../utils/fallo.ts';

/** The users that the central server knows; a server without that link has none. */
const espejoDe = (req: Request) => parteDe(req.app, 'usuariosSync');

/**
 * Without the link the hook object is empty, so the user service gets no onPin to call.
 */
function ganchoDePin(req: Request): AlCambiarPin {
  const espejo = espejoDe(req);
  return espejo ? { onPin: (usuario, pin) => espejo.encolarPin(usuario, pin) } : {};
}

/**
 * Runs after the user has been written. An error here is logged and swallowed, because failing the
 * request would report as lost a change that was made.
 */
function avisarAlEspejo(req: Request): void {
  try {
    espejoDe(req)?.encolarUsuario();
  } catch (error) {
    console.error('[usuarios] no se pudo encolar el usuario para el master:', (error as Error).message);
  }
}

const tokenDe = (req: Request) => req.get('X-Usuario-Token');

export const usuariosRouter = crearRouter();

usuariosRouter.get('/lista', (req, res) => {
  res.json(listaPublica(baseDe(req)));
});

/** No other device may switch the users on and make itself the owner. */
function exigirQueSeActivenAqui(req: Request): void {
  if (!esPeticionLocal(req))
    throw fallo('Los usuarios se activan desde el propio equipo principal.', 403, 'SOLO_EN_ESTE_EQUIPO');
}

usuariosRouter.post('/primer-dueno', async (req, res) => {
  exigirQueSeActivenAqui(req);
  const db = baseDe(req);
  const datos = req.body ?? {};
  const dueno = crearPrimerDueno(db, datos, ganchoDePin(req));
  avisarAlEspejo(req);
  const dispositivo = req.get('X-Terminal-Id') || 'principal';
  // The PIN that came with the new owner opens the first session at once, so the screen needs no
  // separate login. The owner has to exist before this call, which uses its id.
  const { token } = await iniciarSesion(db, { usuarioId: dueno.id, pin: datos.pin, dispositivo });
  res.status(201).json({ usuario: publico(dueno), token });
});

usuariosRouter.post('/login', async (req, res) => {
  const { usuario_id, pin } = req.body ?? {};
  const dispositivo = req.get('X-Terminal-Id');
  const { token, usuario } = await iniciarSesion(baseDe(req), {
    usuarioId: Number(usuario_id),
    pin,
    dispositivo,
  });
  res.json({ token, usuario, pantallas: PANTALLAS_POR_ROL[usuario.rol] });
});

usuariosRouter.post('/logout', (req, res) => {
  cerrarSesion(baseDe(req), tokenDe(req));
  res.json({ ok: true });
});

usuariosRouter.get('/yo', (req, res) => {
  if (!req.sesion) throw fallo('Sin sesión', 401, 'SESION_REQUERIDA');
  const { usuario, elevada_hasta } = req.sesion;
  // An elevation whose time has passed is told as null, so the screen need not compare clocks.
  res.json({
    usuario,
    elevada_hasta: elevada_hasta > Date.now() ? elevada_hasta : null,
    pantallas: PANTALLAS_POR_ROL[usuario.rol],
  });
});

usuariosRouter.post('/elevar', async (req, res) => {
  res.json(await elevar(baseDe(req), tokenDe(req), req.body?.password));
});

usuariosRouter.get('/', (req, res) => {
  res.json(listarAdmin(baseDe(req)));
});

// Express runs handlers in the order they are registered, so this guard covers the create, edit
// and delete routes below but not login, logout or elevation above. Once a user exists it lets
// everything through.
usuariosRouter.use((req, _res, next) => {
  if (req.method !== 'GET' && !hayUsuarios(baseDe(req))) exigirQueSeActivenAqui(req);
  next();
});

usuariosRouter.post('/', (req, res) => {
  res.status(201);
  const usuario = crearUsuario(baseDe(req), req.body ?? {}, ganchoDePin(req));
  avisarAlEspejo(req);
  res.json(usuario);
});

usuariosRouter.put('/:id', (req, res) => {
  const usuario = actualizarUsuario(baseDe(req), Number(req.params.id), req.body ?? {}, ganchoDePin(req));
  avisarAlEspejo(req);
  res.json(usuario);
});

// Deleting keeps the user and only sets activo to false, then returns the user like an edit does.
// No PIN changes, so no hook is passed.
usuariosRouter.delete('/:id', (req, res) => {
  const usuario = actualizarUsuario(baseDe(req), Number(req.params.id), { activo: false });
  avisarAlEspejo(req);
  res.json(usuario);
});
