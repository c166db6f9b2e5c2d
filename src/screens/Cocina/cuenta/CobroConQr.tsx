/*
 * Shows a diner the QR for their part and waits until the payment is authorised. The news can come
 * by the server's event or by polling, and both call alPagar; the parent then answers through
 * qr.pagada, which swaps the code for the thank-you message. After a short pause alCobrar and
 * alSalir run, in that order. If it goes away unpaid, it cancels the charge.
 */
import { CircleCheck, LoaderCircle } from 'lucide-react';
import { useEffect } from 'react';
import { formatoEuros } from '../../../../comun/dinero.ts';
import type { CobroQr } from '../../../../comun/tipos/pedido.ts';
import { Boton } from '../../../components/Boton.tsx';
import type { ParteDeCuenta } from '../../../utils/api/pedidos.ts';
import { clienteApiDeFondo } from '../../../utils/servidor/clienteApi.ts';
import { usarEvento } from '../../../utils/servidor/usarEvento.ts';
import { usarUltima } from '../../../utils/usarUltima.ts';
import estilos from './CobroConQr.module.css';

/** A part that the diner pays with their own phone. */
export interface ParteConQr extends CobroQr {
  parte: ParteDeCuenta;
  alCobrar(): void;
  pagada: boolean;
}

interface PropsDeCobroConQr {
  pedidoId: number;
  qr: ParteConQr;
  ocupado: boolean;
  /** The gateway has authorised it. */
  alPagar(): Promise<unknown>;
  alCobrarEnDatafono(): Promise<unknown>;
  alSalir(): void;
}

/**
 * The first check comes four seconds after the code appears; polling covers an event that never
 * arrives.
 */
const INTERVALO_MS = 4_000;
const A_LA_VISTA_MS = 1_800;

export function CobroConQr(props: PropsDeCobroConQr) {
  const { pedidoId, qr, ocupado, alCobrarEnDatafono, alSalir } = props;
  const { pagoId, pagada, parte } = qr;
  const importe = formatoEuros(qr.importe);
  // Timers and cleanups read the props through this, so they see the latest ones without depending
  // on them. As dependencies, callbacks created anew on each render would restart the waits.
  const ultimas = usarUltima(props);

  // The event may be about another payment, so its id is compared first.
  usarEvento('pago:confirmado', ({ pago_id }) => {
    if (pago_id === pagoId && !pagada) void props.alPagar();
  });
  useEffect(() => {
    // Once paid, the effect runs again: its cleanup has stopped the polling, and only the closing
    // pause is left.
    if (pagada) {
      const reloj = setTimeout(() => {
        ultimas.current.qr.alCobrar();
        ultimas.current.alSalir();
      }, A_LA_VISTA_MS);
      return () => clearTimeout(reloj);
    }
    const reloj = setInterval(async () => {
      // A failed check counts as no news, and the next turn tries again.
      const cobro = await clienteApiDeFondo.estadoCobroQr(pedidoId, pagoId).catch(() => null);
      // Read after the wait, because the event may have marked the part as paid while the request
      // was on its way.
      if (cobro?.estado === 'autorizado' && !ultimas.current.qr.pagada) void ultimas.current.alPagar();
    }, INTERVALO_MS);
    return () => clearInterval(reloj);
  }, [pagada, pedidoId, pagoId, ultimas]);
  // Kept apart from the effect above because pagada must not be a dependency here: the cleanup is
  // for leaving, not for the change to paid. «Cancelar» only calls alSalir and relies on this to
  // cancel the link.
  useEffect(
    () => () => {
      // Left unpaid: the link must not pay any more.
      if (!ultimas.current.qr.pagada) clienteApiDeFondo.cancelarCobroQr(pedidoId, pagoId).catch(() => {});
    },
    [pedidoId, pagoId, ultimas],
  );

  if (pagada) {
    return (
      <p className={estilos.pagada} role="status">
        <CircleCheck aria-hidden />
        ¡Pago recibido!
      </p>
    );
  }
  return (
    <div className={estilos.qr}>
      <p>
        {parte.comensal ? `${parte.comensal}: escanea` : 'Escanea'} el QR para pagar <b>{importe}</b> con
        tarjeta
      </p>
      <img src={qr.qrDataUrl} width={240} height={240} alt={`QR para pagar ${importe}`} />
      <p className={estilos.espera}>
        <LoaderCircle className="gira" aria-hidden />
        Esperando el pago… se descontará solo de la cuenta
      </p>
      <div className={estilos.botones}>
        <Boton tecla disabled={ocupado} onClick={alSalir}>
          Cancelar
        </Boton>
        <Boton
          tecla
          disabled={ocupado}
          delicado
          title="Registra esta parte como cobrada con tarjeta sin usar el QR"
          onClick={alCobrarEnDatafono}
        >
          Ya pagó en el datáfono
        </Boton>
      </div>
    </div>
  );
}
