import type { MetodoPago, PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import { clienteApi } from '../servidor/clienteApi.ts';

/** All that is due of an order. `pendiente` is what the cashier saw: the principal charges no other amount. */
export const cobrarLoPendiente = async (
  id: number,
  pendiente: number,
  metodo: MetodoPago,
): Promise<PedidoCompleto> =>
  metodo === 'efectivo'
    ? clienteApi.marcarPagadoEfectivo(id, pendiente)
    : (await clienteApi.cobrarParteCuenta(id, { importe: pendiente, metodo })).pedido;
