/*
 * Lets the screens follow, start and set up the copy in the cloud, and restore from it, by passing
 * each request to the service kept as a part of the app. The service is looked up on every
 * request, so a call that comes before it exists gets a 503 and can simply be repeated.
 */
import type { Request } from 'express';
import { crearRouter } from '../compartidos.ts';
import { parteDe } from '../partes.ts';
import type { CopiaNube } from '../services/copiaNube/copiaNube.ts';
import { fallo } from '../utils/fallo.ts';
import { soloDesdeEsteEquipo } from './backup.ts';

export const copiaNubeRouter = crearRouter();

const NO_SE_SUBE: Readonly<Record<string, string>> = {
  sin_master: 'Este equipo no está conectado al master: no hay dónde subir la copia.',
  relevo_en_curso: 'Este equipo todavía está recuperando los datos del local: espera a que termine.',
};

function servicioDe(req: Request): CopiaNube {
  const servicio = parteDe(req.app, 'copiaNube');
  if (!servicio) throw fallo('La copia en la nube no está disponible todavía: espera unos segundos.', 503);
  return servicio;
}

copiaNubeRouter.get('/estado', async (req, res) => {
  // Awaited, so that the state read below is the one left by the refresh.
  if (req.query.refrescar === '1') await servicioDe(req).refrescarNube();
  res.json(servicioDe(req).estado());
});

copiaNubeRouter.post('/subir', (req, res) => {
  const { iniciada, motivo } = servicioDe(req).subir('manual', { forzada: true });
  const estado = servicioDe(req).estado();
  // Two reasons have a text and answer 409; another reason, or none, answers 202 with `iniciada`
  // as the service gave it.
  const error = motivo && NO_SE_SUBE[motivo];
  if (error) res.status(409).json({ ...estado, error });
  else res.status(202).json({ iniciada, ...estado });
});

copiaNubeRouter.put('/ajustes', (req, res) => {
  servicioDe(req).configurarTrasCierre(Boolean(req.body?.tras_cierre));
  res.json(servicioDe(req).estado());
});

copiaNubeRouter.post('/restaurar', soloDesdeEsteEquipo, async (req, res) => {
  // Any value but 'previous', or no body at all, restores the latest copy.
  res.json(
    await servicioDe(req).restaurarDesdeNube({ cual: req.body?.cual === 'previous' ? 'previous' : 'latest' }),
  );
});
