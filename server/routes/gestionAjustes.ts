/*
 * Shows and changes the settings of the link with the management web, and creates or reveals its
 * key. The order of the routes decides who may use them: the state is answered above the guard,
 * and what is registered below it passes exigirDeLaCasa first.
 */
import type { ClaveDeGestion } from '../../comun/tipos/gestion.ts';
import { baseDe, crearRouter } from '../compartidos.ts';
import { transaccion } from '../db/sqlite.ts';
import { exigirDeLaCasa } from '../middleware/sesionUsuario.ts';
import { cambiarEnlace, generarClave, revelarClave } from '../services/gestion/enlace.ts';
import { estadoAjustes } from '../services/gestion/rastro.ts';

export const gestionAjustesRouter = crearRouter();

gestionAjustesRouter.get('/', (req, res) => {
  res.json(estadoAjustes(baseDe(req)));
});

/** The key opens the whole management web. */
gestionAjustesRouter.use((req, _res, next) => {
  exigirDeLaCasa(req);
  next();
});

gestionAjustesRouter.put('/', (req, res) => {
  const db = baseDe(req);
  res.json(
    transaccion(db, () => {
      // Change and reading share a transaction, so the answer shows the settings as this change
      // left them.
      cambiarEnlace(db, req.body ?? {});
      return estadoAjustes(db);
    }),
  );
});

gestionAjustesRouter.post('/generar', (req, res) => {
  const nueva: ClaveDeGestion = { clave: generarClave() };
  // Saved before it is sent, so the caller does not receive a key that failed to be stored.
  cambiarEnlace(baseDe(req), nueva);
  res.json(nueva);
});

gestionAjustesRouter.get('/clave', (req, res) => {
  res.set('Cache-Control', 'no-store').json({ clave: revelarClave(baseDe(req)) } satisfies ClaveDeGestion);
});
