import { baseDe, crearRouter } from '../compartidos.ts';
import {
  buscarClientesFiscal,
  corregirCliente,
  crearCliente,
  eliminarCliente,
  listarClientes,
} from '../services/clientes/clientesService.ts';
import { idDe } from './pedidosComun.ts';

export const clientesRouter = crearRouter();

clientesRouter.get('/', (req, res) => {
  res.json(listarClientes(baseDe(req)));
});

clientesRouter.get('/fiscal', (req, res) => {
  res.json(buscarClientesFiscal(baseDe(req), req.query.q));
});

clientesRouter.post('/', (req, res) => {
  res.status(201).json(crearCliente(baseDe(req), req.body ?? {}));
});

clientesRouter.put('/:id', (req, res) => {
  res.json(corregirCliente(baseDe(req), idDe(req), req.body ?? {}));
});

clientesRouter.delete('/:id', (req, res) => {
  eliminarCliente(baseDe(req), idDe(req));
  res.sendStatus(204);
});
