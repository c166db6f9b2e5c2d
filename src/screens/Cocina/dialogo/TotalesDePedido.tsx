/*
 * Shows the money of an order in the dialog: subtotal and staff discount when there is one, the
 * total, what is still owed after a part payment, the payment state and the invoice badge.
 * Everything is worked out from the order on each render, with no state held here. Removing the
 * discount goes through `cambios.cambiar`, which queues the call and hands the answered order to
 * the opener.
 */
import { ReceiptText, X } from 'lucide-react';
import { formatoEuros } from '../../../../comun/dinero.ts';
import type { PedidoListado } from '../../../../comun/tipos/pedido.ts';
import { Boton } from '../../../components/Boton.tsx';
import { Cifra } from '../../../components/Cifra.tsx';
import { Insignia } from '../../../components/Insignia.tsx';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarImpedimento } from '../../../utils/sesion/usarImpedimento.ts';
import { FACTURA_RECHAZADA } from '../textosPedido.ts';
import estilos from './TotalesDePedido.module.css';
import type { PropsDeBloque } from './usarCambios.ts';

/** What the order comes to, and how it stands with payment. */
export function TotalesDePedido({ pedido, cambios }: PropsDeBloque) {
  // Amounts are in cents, while `descuento_personal` is a percentage.
  const { total, cobrado, descuento_personal, factura } = pedido;
  const pagado = pedido.estado_pago === 'pagado';
  const impedido = usarImpedimento('POST', `/api/pedidos/${pedido.id}/consumo-personal`);
  // Adds up the lines at their price before discount, falling back to the unit price where a line
  // has none. Two units at 500 before discount and 400 after, with a total of 800, give a subtotal
  // of 1000 and a discount of 200.
  const subtotal = pedido.items.reduce(
    (suma, linea) => suma + (linea.precio_sin_dto ?? linea.precio_unitario) * linea.cantidad,
    0,
  );
  // `Boolean` matters for a discount of 0: React would otherwise print the bare 0.
  return (
    <div className={estilos.totales}>
      {Boolean(descuento_personal) && (
        <>
          <p>
            Subtotal <b>{formatoEuros(subtotal)}</b>
          </p>
          <p>
            Consumo personal −{descuento_personal}&nbsp;%
            {!pagado && (
              <Boton
                icono={X}
                title="Quitar: el pedido vuelve a su precio"
                aria-label="Quitar el descuento de personal"
                disabled={cambios.ocupado || Boolean(impedido)}
                onClick={() => cambios.cambiar(() => clienteApi.ponerConsumoPersonal(pedido.id, false))}
              />
            )}
            <b>−{formatoEuros(subtotal - total)}</b>
          </p>
        </>
      )}
      <p>
        Total <Cifra centimos={total} />
      </p>
      {!pagado && cobrado > 0 && (
        <>
          <p>
            Ya cobrado <b>{formatoEuros(cobrado)}</b>
          </p>
          <p className={estilos.falta}>
            Pendiente <b>{formatoEuros(pedido.pendiente)}</b>
          </p>
        </>
      )}
      <EstadoDePago {...pedido} />
      {factura?.estado === 'enviado' && (
        <Insignia tono={factura.rechazada ? 'mal' : 'bien'} icono={ReceiptText}>
          {factura.rechazada ? FACTURA_RECHAZADA : 'Facturado'}
          {factura.referencia_externa && ` (${factura.referencia_externa})`}
        </Insignia>
      )}
    </div>
  );
}

/**
 * The order of the checks counts: a paid order also has money collected, so testing `cobrado`
 * first could label it as part paid.
 */
function EstadoDePago({ estado_pago, cobrado, pago_previsto }: PedidoListado) {
  if (estado_pago === 'pagado') return <Insignia tono="pagado">Pagado</Insignia>;
  if (cobrado > 0) return <Insignia tono="parcial">Cobro parcial</Insignia>;
  // With no planned method this still says card, but the text is then not used and the badge reads
  // «Pago pendiente».
  const como = pago_previsto === 'efectivo' ? 'en efectivo' : 'con tarjeta';
  return (
    <Insignia tono="previsto">
      {pago_previsto ? `Pago ${como} (pendiente de cobrar)` : 'Pago pendiente'}
    </Insignia>
  );
}
