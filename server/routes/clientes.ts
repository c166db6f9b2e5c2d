/*
 * Lists, searches, creates, corrects and deletes customers, each in one call to the service.
 */
import { baseDe, crearRouter } from '../compartidos.ts';
import {
  buscarClientesFiscal,
  clientesEnJson,
  corregirCliente,
  crearCliente,
  eliminarCliente,
} from '../services/clientes/clientesService.ts';
import { enviarCuerpo } from '../utils/respuestas.ts';
import { idDe } from './parametros.ts';

export const clientesRouter = crearRouter();

clientesRouter.get('/', (req, res) => {
  // The list arrives as JSON already, so it is sent as it is; res.json would encode it a second
  // time.
  enviarCuerpo(res, clientesEnJson(baseDe(req)));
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
  res.status(204);
  // Runs before end(), so a throw leaves the 204 unsent.
  eliminarCliente(baseDe(req), idDe(req));
  res.end();
});
