// What the routers under /api/pedidos share.
import type { Request, Response } from 'express';
import type { PedidoCompleto, TipoInvitacion } from '../../comun/tipos/pedido.ts';
import type { TipoPin } from '../../comun/tipos/supervisores.ts';
import { baseDe, ioDe, puertoDe } from '../compartidos.ts';
import { facturasDePedido } from '../services/facturacion/facturacionService.ts';
import { imprimirAlEntrar } from '../services/impresion/momentosImpresion.ts';
import { getPedidoCompleto } from '../services/pedidos/lectura/pedidoCompleto.ts';
import { emitirCambios } from '../services/reparto/emitirReparto.ts';
import { fallo } from '../utils/fallo.ts';
import { porTurnos } from '../utils/porTurnos.ts';
import { enSegundoPlano } from '../utils/segundoPlano.ts';
import { idDe } from './parametros.ts';

export const PIN_DE_INVITACION: Readonly<Record<TipoInvitacion, TipoPin>> = {
  invitacion: 'invitaciones',
  consumo_personal: 'supervisor',
};

export function pedidoDe(req: Request): PedidoCompleto {
  const pedido = getPedidoCompleto(baseDe(req), idDe(req));
  if (!pedido) throw fallo('no encontrado', 404);
  return pedido;
}

/** With the order changes what its driver carries, and maybe whether he is out. */
export function anunciarPedido(req: Request, pedido: PedidoCompleto): void {
  ioDe(req).emit('pedido:actualizado', pedido);
  emitirCambios(ioDe(req), baseDe(req), { repartidoresIds: [pedido.repartidor_id] });
}

/** For a change of many, told once the answer has gone. */
export function anunciarVarios(req: Request, ids: readonly number[]): void {
  enSegundoPlano('pedidos', async () => {
    for await (const id of porTurnos(ids)) {
      const pedido = baseDe(req).isOpen && getPedidoCompleto(baseDe(req), id);
      if (pedido) anunciarPedido(req, pedido);
    }
  });
}

/** Every screen gets the very object that the answer carries. */
export function responderPedido(req: Request, res: Response, pedido: PedidoCompleto): void {
  anunciarPedido(req, pedido);
  res.json(pedido);
}

/** For a change of the order that its invoices went along with. */
export function anunciarFacturas(req: Request, pedidoId: number): void {
  for (const { id } of facturasDePedido(baseDe(req), pedidoId)) {
    ioDe(req).emit('factura:cambiada', { factura_id: id, pedido_id: pedidoId });
  }
}

/** The screens hear of a new order before its answer goes, and nobody waits for its printing. */
export function responderPedidoNuevo(
  req: Request,
  res: Response,
  pedido: PedidoCompleto,
  respuesta: object,
): void {
  ioDe(req).emit('pedido:nuevo', pedido);
  res.json(respuesta);
  if (pedido.cocina_retenida) return;
  enSegundoPlano('impresion', () => imprimirAlEntrar(baseDe(req), ioDe(req), pedido.id, puertoDe(req)));
}
