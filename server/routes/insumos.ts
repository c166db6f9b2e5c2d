/*
 * Passes the listing, creation, edition, ordering and deletion of supplies to their service and
 * sends back what it returns. Stock has a route of its own, apart from the general edition.
 */
import { baseDe, crearRouter } from '../compartidos.ts';
import {
  actualizarInsumo,
  cambiarStockDeInsumo,
  crearInsumo,
  eliminarInsumo,
  listarInsumos,
  reordenarInsumos,
} from '../services/stock/insumosService.ts';

export const insumosRouter = crearRouter();

insumosRouter.get('/', (req, res) => {
  res.json(listarInsumos(baseDe(req)));
});

insumosRouter.post('/', (req, res) => {
  res.status(201).json(crearInsumo(baseDe(req), req.body ?? {}));
});

insumosRouter.patch('/reorder', (req, res) => {
  res.json(reordenarInsumos(baseDe(req), req.body?.orden));
});

insumosRouter.put('/:id', (req, res) => {
  res.json(actualizarInsumo(baseDe(req), Number(req.params.id), req.body ?? {}));
});

insumosRouter.patch('/:id/stock', (req, res) => {
  res.json(cambiarStockDeInsumo(baseDe(req), Number(req.params.id), req.body ?? {}));
});

insumosRouter.delete('/:id', (req, res) => {
  // A 204 has no body, hence the bare `end`, which is reached only if the deletion does not throw.
  res.status(204);
  eliminarInsumo(baseDe(req), Number(req.params.id));
  res.end();
});
