/*
 * Lets a client follow the start-up connection and act on it, answering with the state as it
 * stands after the action. An action that is turned down gives 409 instead of 200, and the whole
 * router gives 503 while the app has no arranque part.
 */
import type { Request, Response } from 'express';
import { crearRouter } from '../compartidos.ts';
import { parteDe } from '../partes.ts';
import type { ArranqueMaster } from '../services/tunel/arranque/arranqueMaster.ts';
import { fallo } from '../utils/fallo.ts';

export const arranqueRouter = crearRouter();

arranqueRouter.use((_req, res, next) => {
  res.set('Cache-Control', 'no-store');
  next();
});

arranqueRouter.get('/master', (req, res) => {
  res.json(arranqueDe(req).estado());
});

arranqueRouter.post('/master/reintentar', async (req, res) => {
  await arranqueDe(req).reintentar();
  res.json(arranqueDe(req).estado());
});

arranqueRouter.post('/master/abrir-sin-conexion', (req, res) => {
  // abrirSinConexion() runs while the arguments are evaluated, so responder reads the state that
  // it left behind.
  responder(req, res, arranqueDe(req).abrirSinConexion(), {
    error: 'Solo se puede abrir sin conexión cuando ha fallado la conexión con el servidor.',
    codigo: 'NO_PERMITIDO',
  });
});

arranqueRouter.post('/master/listo', (req, res) => {
  responder(req, res, arranqueDe(req).activadoAhora(), {
    error: 'Este equipo todavía no está activado.',
    codigo: 'NO_ACTIVADO',
  });
});

/** A refusal carries the state too. */
function responder(req: Request, res: Response, aceptado: boolean, negativa: object): void {
  // A refusal sends error and codigo followed by the state, and the state would win if it had
  // fields of the same name.
  res.status(aceptado ? 200 : 409).json({ ...(aceptado ? {} : negativa), ...arranqueDe(req).estado() });
}

function arranqueDe(req: Request): ArranqueMaster {
  const arranque = parteDe(req.app, 'arranque');
  if (!arranque) throw fallo('El arranque no está iniciado en este equipo.', 503);
  return arranque;
}
