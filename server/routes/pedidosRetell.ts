import type { PedidoCompleto } from '../../comun/tipos/pedido.ts';
import { baseDe, crearRouter } from '../compartidos.ts';
import { transaccion } from '../db/sqlite.ts';
import { retellAuth } from '../middleware/retellAuth.ts';
import { crearPedidoDeAgente } from '../services/telefono/pedidoDeVoz.ts';
import { responderPedidoNuevo } from './pedidosComun.ts';

export const pedidosRetellRouter = crearRouter();

pedidosRetellRouter.post('/', retellAuth, (req, res) => {
  const db = baseDe(req);
  let pedido!: PedidoCompleto;
  const respuesta = transaccion(db, () => {
    pedido = crearPedidoDeAgente(db, req.body ?? {});
    return { ok: true, pedido_id: pedido.id };
  });
  responderPedidoNuevo(req, res.status(201), pedido, respuesta);
});
