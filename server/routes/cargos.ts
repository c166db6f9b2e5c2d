/*
 * Reads and saves the order charges; a missing body is saved as an empty object, not undefined.
 */
import { baseDe, crearRouter } from '../compartidos.ts';
import { guardarCargos, listarCargos } from '../services/pedidos/precio/ajustesCargos.ts';

export const cargosRouter = crearRouter();

cargosRouter.get('/', (req, res) => {
  res.json(listarCargos(baseDe(req)));
});

cargosRouter.put('/', (req, res) => {
  res.json(guardarCargos(baseDe(req), req.body ?? {}));
});
