/*
 * Asks for the supervisor, lists the used series and prepares the factory reset once the place,
 * the typed word and the supervisor have been checked in that order.
 */
import { baseDe, crearRouter } from '../compartidos.ts';
import { seriesUsadas } from '../services/copias/seriesUsadas.ts';
import { esPeticionLocal } from '../services/equipos/origenPeticion.ts';
import { exigirEnPeticion } from '../services/personal/supervisorService.ts';
import { fallo } from '../utils/fallo.ts';
import { copiasDe } from './backup.ts';

export const resetFabricaRouter = crearRouter();

// A terminal asks before it resets itself.
resetFabricaRouter.post('/pin', async (req, res) => {
  await exigirEnPeticion(baseDe(req), req, 'supervisor');
  res.json({ ok: true });
});

resetFabricaRouter.get('/series', (req, res) => {
  res.json(seriesUsadas(baseDe(req)));
});

resetFabricaRouter.post('/preparar', async (req, res) => {
  // A request that carries a terminal is refused even if it counts as local.
  if (req.terminal || !esPeticionLocal(req))
    throw fallo('El reset del PC principal solo se hace desde su propia pantalla', 403);
  // The match is exact: 'borrar' gets a 400, before the supervisor is asked for.
  if (req.body?.confirmacion !== 'BORRAR') throw fallo('Escribe BORRAR para confirmar el reset', 400);
  await exigirEnPeticion(baseDe(req), req, 'supervisor');
  res.json(await copiasDe(req).prepararReset());
});
