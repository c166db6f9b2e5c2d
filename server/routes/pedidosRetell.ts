/*
 * Registers an order that arrives under the Retell check and answers 201, through the shared
 * new-order reply if an order came back and with the bare answer otherwise.
 */
import { baseDe, crearRouter } from '../compartidos.ts';
import { retellAuth } from '../middleware/retellAuth.ts';
import { registrarPedidoDeRetell } from '../services/telefono/pedidoDeRetell.ts';
import { responderPedidoNuevo } from './pedidosComun.ts';

export const pedidosRetellRouter = crearRouter();

pedidosRetellRouter.post('/', retellAuth, (req, res) => {
  res.status(201);
  const { pedido, respuesta } = registrarPedidoDeRetell(baseDe(req), req.body ?? {});
  if (pedido) responderPedidoNuevo(req, res, pedido, respuesta);
  else res.json(respuesta);
});
