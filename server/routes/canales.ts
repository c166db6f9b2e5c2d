/*
 * Reads and saves the matrix of channels, shows the menu of one channel and creates the birthday
 * category.
 */
import { baseDe, crearRouter } from '../compartidos.ts';
import {
  cartaDelCanal,
  crearCategoriaCumpleanos,
  guardarCanales,
  matrizCanales,
} from '../services/catalogo/canalesService.ts';

export const canalesRouter = crearRouter();

canalesRouter.get('/', (req, res) => {
  res.json(matrizCanales(baseDe(req)));
});

canalesRouter.put('/', (req, res) => {
  res.json(guardarCanales(baseDe(req), req.body ?? {}));
});

canalesRouter.post('/cumpleanos', (req, res) => {
  const resultado = crearCategoriaCumpleanos(baseDe(req));
  // Asking again is not an error: 201 means it was created now, 200 that it was not.
  res.status(resultado.creada ? 201 : 200).json(resultado);
});

canalesRouter.get('/:canal/carta', (req, res) => {
  res.json(cartaDelCanal(baseDe(req), req.params.canal));
});
