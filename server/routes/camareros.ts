/*
 * Lists, adds, renames and retires waiters. Each change is stored first and then announced under
 * one shared event, so a failed change announces nothing.
 */
import { baseDe, crearRouter, ioDe } from '../compartidos.ts';
import {
  actualizarCamarero,
  crearCamarero,
  darDeBaja,
  listarCamareros,
} from '../services/personal/camarerosService.ts';

export const camarerosRouter = crearRouter();

camarerosRouter.get('/', (req, res) => {
  // Retired waiters are included only for bajas=1; bajas=true leaves them out.
  res.json({ camareros: listarCamareros(baseDe(req), { incluirBajas: req.query.bajas === '1' }) });
});

camarerosRouter.post('/', (req, res) => {
  res.status(201);
  const camarero = crearCamarero(baseDe(req), req.body?.nombre);
  ioDe(req).emit('camarero:actualizado', camarero);
  res.json(camarero);
});

camarerosRouter.put('/:id', (req, res) => {
  const camarero = actualizarCamarero(baseDe(req), Number(req.params.id), req.body?.nombre);
  ioDe(req).emit('camarero:actualizado', camarero);
  res.json(camarero);
});

camarerosRouter.delete('/:id', (req, res) => {
  // The record is answered, not an empty 204, and screens get it through the same event as a
  // rename.
  const camarero = darDeBaja(baseDe(req), Number(req.params.id));
  ioDe(req).emit('camarero:actualizado', camarero);
  res.json(camarero);
});
