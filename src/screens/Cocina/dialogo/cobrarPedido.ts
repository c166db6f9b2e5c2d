import type { MetodoPago, PedidoListado } from '../../../../comun/tipos/pedido.ts';
import { ErrorApi } from '../../../utils/errores.ts';
import { clienteApi, clienteApiDeFondo } from '../../../utils/servidor/clienteApi.ts';

/** Takes what is due in one go. `pendiente` is what the cashier saw; the order as it is then goes to `onCambiado`. */
export async function cobrarPedido(
  id: number,
  pendiente: number,
  metodo: MetodoPago,
  onCambiado: (pedido: PedidoListado) => void,
): Promise<void> {
  try {
    if (metodo === 'tarjeta') {
      onCambiado((await clienteApi.cobrarParteCuenta(id, { importe: pendiente, metodo })).pedido);
      return;
    }
    const pagado = await clienteApi.marcarPagadoEfectivo(id, pendiente);
    onCambiado(pagado);
    // Another screen was first, and this cash is in no till.
    if ((pagado.cobros.at(-1)?.metodo ?? pagado.metodo_pago) === 'tarjeta')
      throw new Error('Ya estaba cobrado con tarjeta: no lo cobres otra vez.');
  } catch (fallo) {
    // The bill is not what this screen shows.
    if (fallo instanceof ErrorApi && fallo.status === 409)
      await clienteApiDeFondo.getPedido(id).then(onCambiado, () => {});
    throw fallo;
  }
}
