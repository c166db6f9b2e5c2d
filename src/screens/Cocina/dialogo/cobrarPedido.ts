import type { MetodoPago, PedidoListado } from '../../../../comun/tipos/pedido.ts';
import { cobrarLoPendiente } from '../../../utils/caja/cobrarLoPendiente.ts';
import { ErrorApi } from '../../../utils/errores.ts';
import { clienteApiDeFondo } from '../../../utils/servidor/clienteApi.ts';

/** As `cobrarLoPendiente`; the order as it is then goes to `onCambiado`, also when it is not what was on show. */
export async function cobrarPedido(
  id: number,
  pendiente: number,
  metodo: MetodoPago,
  onCambiado: (pedido: PedidoListado) => void,
): Promise<void> {
  try {
    const pagado = await cobrarLoPendiente(id, pendiente, metodo);
    onCambiado(pagado);
    // Another screen was first, and this cash is in no till.
    if (metodo === 'efectivo' && (pagado.cobros.at(-1)?.metodo ?? pagado.metodo_pago) === 'tarjeta')
      throw new Error('Ya estaba cobrado con tarjeta: no lo cobres otra vez.');
  } catch (fallo) {
    // The bill is not what this screen shows.
    if (fallo instanceof ErrorApi && fallo.status === 409)
      await clienteApiDeFondo.getPedido(id).then(onCambiado, () => {});
    throw fallo;
  }
}
