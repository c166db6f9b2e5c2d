import { baseDe, crearRouter } from '../compartidos.ts';
import { retellAuth } from '../middleware/retellAuth.ts';
import { registrarPedidoDeRetell } from '../services/telefono/pedidoDeRetell.ts';
import { responderPedidoNuevo } from './pedidosComun.ts';

export const pedidosRetellRouter = crearRouter();

pedidosRetellRouter.post('/', retellAuth, (req, res) => {
  const { pedido, respuesta } = registrarPedidoDeRetell(baseDe(req), req.body ?? {});
  res.status(201);
  if (pedido) responderPedidoNuevo(req, res, pedido, respuesta);
  else res.json(respuesta);
});
