/*
 * Shows and changes how other devices reach this PC: its addresses, the firewall rule and the
 * device token. A guard ahead of the routes answers 403 to requests that are not local. Both token
 * writes change the stored token first and then close the sockets that it no longer admits.
 */
import type { EstadoDeRed } from '../../comun/tipos/red.ts';
import { baseDe, crearRouter, ioDe, puertoDe } from '../compartidos.ts';
import { cerrarSocketsSinPermiso } from '../middleware/dispositivoToken.ts';
import { parteDe } from '../partes.ts';
import {
  esPeticionLocal,
  generarTokenDispositivos,
  quitarTokenDispositivos,
  tokenDispositivos,
  tokenIlegible,
} from '../services/equipos/origenPeticion.ts';
import { hayTerminales } from '../services/equipos/terminalesService.ts';
import {
  abrirFirewall,
  direccionesLocales,
  estadoFirewall,
  NOMBRE_REGLA,
} from '../services/red/cortafuegos.ts';
import { fallo } from '../utils/fallo.ts';

export const redRouter = crearRouter();

// Has to stay above the routes: Express runs handlers in the order of registration, so a route
// placed earlier would skip this check.
redRouter.use((req, _res, next) => {
  if (!esPeticionLocal(req)) throw fallo('Esto solo se puede hacer desde el propio equipo de Tavol.', 403);
  next();
});

redRouter.get('/', async (req, res) => {
  res.json({
    puerto: puertoDe(req),
    direcciones: direccionesLocales(puertoDe(req)),
    firewall: { ...(await estadoFirewall()), regla: NOMBRE_REGLA },
    token_activo: tokenDispositivos(baseDe(req)) !== null,
    token_ilegible: tokenIlegible(baseDe(req)),
    hay_terminales: hayTerminales(baseDe(req)),
  } satisfies EstadoDeRed);
});

redRouter.post('/firewall', async (req, res) => {
  // Runs before the wait for the firewall, and does nothing when the app has no such part.
  parteDe(req.app, 'cederPrimerPlano')?.();
  const resultado = await abrirFirewall();
  // Screens read the reason of any refusal from `error`.
  res.status(resultado.ok ? 200 : 409).json({ ...resultado, error: resultado.motivo });
});

redRouter.get('/token', (req, res) => {
  res.json({ token: tokenDispositivos(baseDe(req)) });
});

redRouter.post('/token', (req, res) => {
  const token = generarTokenDispositivos(baseDe(req));
  cerrarSocketsSinPermiso(baseDe(req), ioDe(req));
  res.status(201).json({ token });
});

redRouter.delete('/token', (req, res) => {
  quitarTokenDispositivos(baseDe(req));
  cerrarSocketsSinPermiso(baseDe(req), ioDe(req));
  res.json({ token: null });
});
