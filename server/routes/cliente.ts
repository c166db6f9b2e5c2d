/*
 * Looks up a customer by the telefono of the query, once retellAuth has let the request through.
 */
import { baseDe, crearRouter } from '../compartidos.ts';
import { retellAuth } from '../middleware/retellAuth.ts';
import { consultarCliente } from '../services/clientes/llamadaEntrante.ts';

export const clienteRouter = crearRouter();

clienteRouter.get('/', retellAuth, (req, res) => {
  res.json(consultarCliente(baseDe(req), req.query.telefono));
});
