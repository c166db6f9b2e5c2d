// What the routers under /api/pedidos share.
import type { Request, Response } from 'express';
import type { PedidoCompleto, TipoInvitacion } from '../../comun/tipos/pedido.ts';
import type { TipoPin } from '../../comun/tipos/supervisores.ts';
import { baseDe, ioDe, puertoDe } from '../compartidos.ts';
import { limitesDia } from '../services/config/jornadaService.ts';
import { facturasDePedido } from '../services/facturacion/facturacionService.ts';
import { imprimirAlEntrar } from '../services/impresion/momentosImpresion.ts';
import { getPedidoCompleto } from '../services/pedidos/pedidoCompleto.ts';
import { fallo } from '../utils/fallo.ts';
import { enSegundoPlano } from '../utils/segundoPlano.ts';

export const PIN_DE_INVITACION: Readonly<Record<TipoInvitacion, TipoPin>> = {
  invitacion: 'invitaciones',
  consumo_personal: 'supervisor',
};

/** Digits only, as the permissions judged the path: "7.0" is no order, and must not pass for order 7. */
export function idDe(req: Request, parametro = 'id'): number {
  const texto = String(req.params[parametro]);
  return /^\d+$/.test(texto) ? Number(texto) : 0;
}

/** A local day of the query; what is no day is refused. */
export function diaDe(valor: unknown): string | undefined {
  if (!valor) return undefined;
  limitesDia(valor);
  return String(valor);
}

export function pedidoDe(req: Request): PedidoCompleto {
  const pedido = getPedidoCompleto(baseDe(req), idDe(req));
  if (!pedido) throw fallo('no encontrado', 404);
  return pedido;
}

/** Every screen gets the very object that the answer carries. */
export function responderPedido(req: Request, res: Response, pedido: PedidoCompleto, status = 200): void {
  ioDe(req).emit('pedido:actualizado', pedido);
  res.status(status).json(pedido);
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
