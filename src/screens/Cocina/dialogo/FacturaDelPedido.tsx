import { useState } from 'react';
import type { PedidoListado } from '../../../../comun/tipos/pedido.ts';
import { ModalFactura } from '../../../components/facturas/ModalFactura.tsx';
import { ModalFacturaCompleta } from '../../../components/facturas/ModalFacturaCompleta.tsx';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import type { Medios } from '../accionesDePedido.ts';

interface PropsDeFactura extends Pick<Medios, 'onCambiado'> {
  pedido: PedidoListado;
  /** Asks for the customer's tax data, in place of showing the invoice that there is. */
  conDatos: boolean;
  onClose(): void;
}

export function FacturaDelPedido({ pedido, conDatos, onCambiado, onClose }: PropsDeFactura) {
  // A cancelled invoice is no longer the order's, but stays on show.
  const [facturaId] = useState(pedido.factura?.id ?? 0);
  // The invoice is saved whatever becomes of this read; the board's next one brings the order.
  const releer = () => void clienteApi.getPedido(pedido.id).then(onCambiado, () => {});
  return conDatos ? (
    <ModalFacturaCompleta pedido={pedido} alEmitir={releer} alCerrar={onClose} />
  ) : (
    <ModalFactura facturaId={facturaId} alCambiar={releer} alCerrar={onClose} />
  );
}
