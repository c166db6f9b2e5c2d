/*
 * Manages the kitchens, the families assigned to them and a test print. Saving a kitchen or a
 * family, or applying the pizzeria rules, also sends the kitchens to the open screens.
 */
import type { Request } from 'express';
import { baseDe, crearRouter, ioDe } from '../compartidos.ts';
import { getCocinas, guardarCocina } from '../services/cocinas/cocinasService.ts';
import { aplicarReglasPizzeria, guardarFamilia, listarFamilias } from '../services/cocinas/familiasCocina.ts';
import { probarCocina } from '../services/cocinas/impresionCocinas.ts';

export const cocinasRouter = crearRouter();

/**
 * Reads the kitchens again and sends the full set, so it must be called after the change is
 * stored, or screens would get the old state.
 */
const anunciarCocinas = (req: Request) => ioDe(req).emit('cocinas:actualizadas', getCocinas(baseDe(req)));

cocinasRouter.get('/', (req, res) => {
  res.json(getCocinas(baseDe(req)));
});

cocinasRouter.get('/familias', (req, res) => {
  res.json(listarFamilias(baseDe(req)));
});

cocinasRouter.post('/familias/reglas-pizzeria', (req, res) => {
  const reglas = aplicarReglasPizzeria(baseDe(req), req.body?.pizzas);
  anunciarCocinas(req);
  res.json(reglas);
});

cocinasRouter.put('/familias/:id', (req, res) => {
  const familia = guardarFamilia(baseDe(req), Number(req.params.id), req.body ?? {});
  anunciarCocinas(req);
  res.json(familia);
});

cocinasRouter.put('/:id', (req, res) => {
  const cocina = guardarCocina(baseDe(req), req.params.id, req.body ?? {});
  anunciarCocinas(req);
  res.json(cocina);
});

cocinasRouter.post('/:id/probar', async (req, res) => {
  // Awaited, so ok is sent only if the test does not throw. Nothing is saved here, hence no
  // announcement.
  await probarCocina(baseDe(req), ioDe(req), req.params.id);
  res.json({ ok: true });
});
