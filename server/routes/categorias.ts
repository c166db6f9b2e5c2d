/*
 * Manages the product families: listing them by channel, creating, editing, reordering and
 * deleting. Deleting has two forms, chosen by the query, with different answers.
 */
import { baseDe, crearRouter } from '../compartidos.ts';
import { eliminarFamiliaConProductos } from '../services/cartas/eliminarFamilia.ts';
import {
  actualizarFamilia,
  crearFamilia,
  eliminarFamiliaVacia,
  listarFamilias,
  reordenarFamilias,
} from '../services/catalogo/familiasService.ts';
import { canalDePeticion } from './parametros.ts';

export const categoriasRouter = crearRouter();

categoriasRouter.get('/', (req, res) => {
  res.json(listarFamilias(baseDe(req), canalDePeticion(req)));
});

categoriasRouter.post('/', (req, res) => {
  res.status(201).json(crearFamilia(baseDe(req), req.body ?? {}));
});

categoriasRouter.patch('/reorder', (req, res) => {
  res.json(reordenarFamilias(baseDe(req), req.body?.orden));
});

categoriasRouter.put('/:id', (req, res) => {
  res.json(actualizarFamilia(baseDe(req), Number(req.params.id), req.body ?? {}));
});

categoriasRouter.delete('/:id', async (req, res) => {
  const id = Number(req.params.id);
  if (req.query.con_productos === '1') {
    // Only con_productos=1 takes the products along, and it answers with a result. Without it the
    // request goes to eliminarFamiliaVacia and gets an empty 204.
    res.json(await eliminarFamiliaConProductos(baseDe(req), id, { canal: req.query.carta }));
    return;
  }
  res.status(204);
  eliminarFamiliaVacia(baseDe(req), id);
  // Not reached if the delete throws, so the empty answer is sent only after success.
  res.end();
});
