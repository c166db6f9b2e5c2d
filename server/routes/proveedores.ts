/*
 * Serves the supplier register by passing the path id or the body to the stock service and
 * returning its result as JSON.
 */
import { baseDe, crearRouter } from '../compartidos.ts';
import { limitesDeDias } from '../services/config/jornadaService.ts';
import { actualizar, crear, darDeBaja, listar, obtener } from '../services/stock/proveedoresService.ts';

export const proveedoresRouter = crearRouter();

proveedoresRouter.get('/', (req, res) => {
  const { todos, desde, hasta } = req.query;
  const rango = desde || hasta ? limitesDeDias(desde, hasta) : undefined;
  res.json({ proveedores: listar(baseDe(req), { incluirBajas: todos === '1', rango }) });
});

proveedoresRouter.get('/:id', (req, res) => {
  res.json(obtener(baseDe(req), req.params.id));
});

proveedoresRouter.post('/', (req, res) => {
  res.status(201).json(crear(baseDe(req), req.body ?? {}));
});

proveedoresRouter.put('/:id', (req, res) => {
  res.json(actualizar(baseDe(req), req.params.id, req.body ?? {}));
});

proveedoresRouter.delete('/:id', (req, res) => {
  res.json(darDeBaja(baseDe(req), req.params.id));
});
