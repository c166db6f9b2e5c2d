/*
 * Exposes the live phone line, its pause, the refused calls and the delivery time.
 */
import type { Request } from 'express';
import { baseDe, crearRouter } from '../compartidos.ts';
import { exigirParte } from '../partes.ts';
import { listarRechazos } from '../services/telefono/llamadasRechazadas.ts';
import { setPausa } from '../services/telefono/telefonoService.ts';
import { calcularTiempo, guardarAjustes } from '../services/telefono/tiempoEntregaService.ts';

export const telefonoRouter = crearRouter();

/**
 * Looked up on each request, so the part may be registered after this router is built.
 */
const lineaDe = (req: Request) => exigirParte(req.app, 'telefono');

telefonoRouter.get('/estado', (req, res) => {
  res.json(lineaDe(req).estado());
});

telefonoRouter.put('/pausa', (req, res) => {
  // Only a literal true pauses; 'true', 1 or a missing body lifts the pause.
  setPausa(baseDe(req), req.body?.activa === true);
  // Comes after the save, so that the line compares its state with the new pause already stored.
  res.json(lineaDe(req).emitirSiCambia());
});

telefonoRouter.post('/reanudar', (req, res) => {
  res.json(lineaDe(req).reanudar());
});

telefonoRouter.get('/rechazos', (req, res) => {
  res.json(listarRechazos(baseDe(req), req.query.limite));
});

telefonoRouter.get('/tiempo-entrega', (req, res) => {
  res.json(calcularTiempo(baseDe(req)));
});

telefonoRouter.put('/tiempo-entrega', (req, res) => {
  res.json(guardarAjustes(baseDe(req), req.body ?? {}));
});
