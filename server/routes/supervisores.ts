/*
 * Shows the state of the supervisor PINs and sets or removes them, passing the PIN from the header
 * apart from the new one in the body.
 */
import type { Request } from 'express';
import { baseDe, crearRouter } from '../compartidos.ts';
import { exigirDeLaCasa } from '../middleware/sesionUsuario.ts';
import {
  estado,
  ponerPin,
  ponerSupervisor,
  quitarPin,
  tienePin,
} from '../services/personal/supervisorService.ts';

/**
 * Gives undefined when the header is missing.
 */
const pinDe = (req: Request) => req.get('X-Pin-Supervisor');

export const supervisoresRouter = crearRouter();

supervisoresRouter.get('/', (req, res) => {
  res.json(estado(baseDe(req)));
});

supervisoresRouter.post('/supervisor', async (req, res) => {
  // Whoever sets the first one decides who may change it, and nothing here takes it away.
  if (!tienePin(baseDe(req), 'supervisor')) exigirDeLaCasa(req);
  // Once a PIN exists the check above is skipped, and the service gets the header along with the
  // new PIN.
  res.json(await ponerSupervisor(baseDe(req), req.body?.pin, pinDe(req)));
});

supervisoresRouter.put('/pin/:tipo', async (req, res) => {
  res.json(await ponerPin(baseDe(req), req.params.tipo, req.body?.pin, pinDe(req)));
});

supervisoresRouter.delete('/pin/:tipo', async (req, res) => {
  res.json(await quitarPin(baseDe(req), req.params.tipo, pinDe(req)));
});
