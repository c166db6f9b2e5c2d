/*
 * Serves update history, update checks and installs, the start gate and changes of version. The
 * history comes straight from the database, while the other handlers go through de(), which looks
 * up the app's updates part again on each call. If that part is absent they answer 503, yet the
 * history can still be read.
 */
import type { Request } from 'express';
import { baseDe, crearRouter } from '../compartidos.ts';
import { exigirDeLaCasa } from '../middleware/sesionUsuario.ts';
import { parteDe } from '../partes.ts';
import { type Actualizaciones, historialDeActualizaciones } from '../services/actualizaciones/principal.ts';
import { esPeticionLocal } from '../services/equipos/origenPeticion.ts';
import { fallo } from '../utils/fallo.ts';

export const actualizacionesRouter = crearRouter();

actualizacionesRouter.get('/', (req, res) => {
  res.json(historialDeActualizaciones(baseDe(req)));
});

actualizacionesRouter.get('/estado', (req, res) => {
  res.json(de(req).estado());
});

actualizacionesRouter.post('/comprobar', async (req, res) => {
  res.json(await de(req).comprobar());
});

actualizacionesRouter.post('/instalar', async (req, res) => {
  // Comes first so that a throw here ends the request before instalar() is called.
  exigirDeLaCasa(req);
  res.json({ ok: await de(req).instalar() });
});

// ---- The second step of the start

actualizacionesRouter.get('/arranque', (req, res) => {
  res.set('Cache-Control', 'no-store').json(de(req).puerta.estado());
});

/** No failure holds the gate, so there is nothing to try again. */
actualizacionesRouter.post('/arranque/reintentar', (req, res) => {
  res.json(de(req).puerta.estado());
});

actualizacionesRouter.post('/arranque/continuar', (req, res) => {
  // The state is read after continuing, so the client sees the result of its own request.
  de(req).puerta.continuar();
  res.json(de(req).puerta.estado());
});

// ---- Changes of version

actualizacionesRouter.use('/versiones', (req, _res, next) => {
  // Mounted with use(), this covers reads as well as changes below /versiones, but only for routes
  // registered after it. Keep it above them.
  if (!esPeticionLocal(req))
    throw fallo('Solo se puede cambiar de versión desde el propio equipo de Tavol.', 403);
  next();
});

actualizacionesRouter.get('/versiones', async (req, res) => {
  res.json(await de(req).versiones.listar());
});

actualizacionesRouter.get('/versiones/estado', (req, res) => {
  res.json(de(req).versiones.estado());
});

actualizacionesRouter.post('/versiones/instalar', async (req, res) => {
  // The result is spread after ok, so a field named ok in it would replace the true.
  res.json({ ok: true, ...(await de(req).versiones.instalar(req.body?.version)) });
});

actualizacionesRouter.post('/versiones/desfijar', (req, res) => {
  de(req).versiones.desfijar();
  res.json({ ok: true });
});

function de(req: Request): Actualizaciones {
  const actualizaciones = parteDe(req.app, 'actualizaciones');
  if (!actualizaciones) throw fallo('Las actualizaciones no están iniciadas en este equipo.', 503);
  return actualizaciones;
}
