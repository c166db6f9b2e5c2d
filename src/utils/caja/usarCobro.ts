import { useEffect, useRef, useState } from 'react';
import { formatoEuros } from '../../../comun/dinero.ts';
import type { MetodoPago, PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import { clienteApiDeFondo } from '../servidor/clienteApi.ts';
import { usarEvento } from '../servidor/usarEvento.ts';
import { usarAccion } from '../usarAccion.ts';
import { usarUltima } from '../usarUltima.ts';
import { cobrarLoPendiente } from './cobrarLoPendiente.ts';
import type { CobroPendiente } from './cobroPendiente.ts';
import { cancelarPantalla, enviarCobroPantalla, enviarGraciasPantalla } from './pantallaCliente.ts';

/** What the customer pays with. `entregado`: cents of the cash handed over, null while nothing valid is typed. */
interface Entrega {
  metodo: MetodoPago | null;
  entregado: number | null;
}

export interface Pago {
  /** What to give back; null unless it was paid in cash. */
  cambio: number | null;
  /** The order turned out to be paid already, and not the way it was being charged. */
  yaCobradoCon?: MetodoPago;
}

interface Cobro {
  /** Exists from the first attempt to charge it. */
  pedido: PedidoCompleto | null;
  /** Cents still due. */
  importe: number;
  pago: Pago | null;
  ocupado: boolean;
  error: string;
  cobrar(): Promise<void>;
}

/**
 * Charges a sale: its order is created at the first attempt and stays the same in those that follow, whatever
 * became of the answers in between.
 */
export function usarCobro({ total, crear, alPagar }: CobroPendiente, { metodo, entregado }: Entrega): Cobro {
  const { ocupado, error, ejecutar } = usarAccion();
  const [pedido, ponerPedido] = useState<PedidoCompleto | null>(null);
  const [pago, ponerPago] = useState<Pago | null>(null);
  const importe = pedido?.pendiente ?? total;
  const pagada = usarUltima(alPagar);
  const hayPago = pago !== null;
  useEffect(() => {
    if (hayPago) pagada.current();
  }, [hayPago, pagada]);
  usarPantallaDelCliente({ pedidoId: pedido?.id, importe, metodo, entregado, pago });

  // The customer display may show a link to pay by card.
  usarEvento('pago:confirmado', ({ pedido_id }) => {
    if (metodo === 'tarjeta' && pedido_id === pedido?.id) ponerPago({ cambio: null });
  });

  async function cobrar(): Promise<void> {
    if (!metodo) return;
    await ejecutar(async () => {
      // Asked for each time: another screen may have charged it, or taken it away.
      const actual = await crear();
      ponerPedido(actual);
      if (actual.estado_pago === 'pagado') {
        ponerPago(pagoAnterior(actual, { metodo, entregado }));
        return;
      }
      const debido = actual.pendiente;
      // The cashier has taken what the screen showed: another amount needs another look.
      if (metodo === 'efectivo' ? (entregado ?? 0) < debido : debido !== importe) {
        throw new Error(`El pedido suma ${formatoEuros(debido)}. Revisa el cobro y vuelve a pulsar.`);
      }
      ponerPago(await cargar(actual, metodo));
    });
  }

  async function cargar({ id, pendiente }: PedidoCompleto, metodo: MetodoPago): Promise<Pago> {
    try {
      await cobrarLoPendiente(id, pendiente, metodo);
      return { cambio: metodo === 'efectivo' ? (entregado ?? 0) - pendiente : null };
    } catch (fallo) {
      // The charge may have got through and only its answer been lost.
      const ahora = await clienteApiDeFondo.getPedido(id).catch(() => null);
      if (ahora) ponerPedido(ahora);
      if (ahora?.estado_pago !== 'pagado') throw fallo;
      return pagoAnterior(ahora, { metodo, entregado });
    }
  }

  return { pedido, importe, pago, ocupado, error, cobrar };
}

function pagoAnterior({ total, metodo_pago }: PedidoCompleto, { metodo, entregado }: Entrega): Pago {
  if (metodo_pago && metodo_pago !== metodo) return { cambio: null, yaCobradoCon: metodo_pago };
  return { cambio: metodo === 'efectivo' ? Math.max(0, (entregado ?? 0) - total) : null };
}

const PAUSA_AL_TECLEAR_MS = 150;

interface LoQueSeEnsena extends Entrega {
  pedidoId: number | undefined;
  importe: number;
  pago: Pago | null;
}

/** Keeps the customer display in step with the payment. */
function usarPantallaDelCliente({ pedidoId, importe, metodo, entregado, pago }: LoQueSeEnsena): void {
  const graciasMostradas = useRef(false);
  useEffect(() => {
    if (pago) {
      graciasMostradas.current = true;
      enviarGraciasPantalla(pedidoId, pago.cambio ?? undefined);
      return;
    }
    const enviar = () =>
      enviarCobroPantalla({ pedidoId, total: importe, metodo, ...(metodo === 'efectivo' && { entregado }) });
    if (metodo !== 'efectivo') {
      enviar();
      return;
    }
    const reloj = setTimeout(enviar, PAUSA_AL_TECLEAR_MS);
    return () => clearTimeout(reloj);
  }, [pedidoId, importe, metodo, entregado, pago]);
  useEffect(
    () => () => {
      if (!graciasMostradas.current) cancelarPantalla();
    },
    [],
  );
}

/** This device's till was closed since the caller was shown. */
export function usarCajaCerrada(): boolean {
  const [miCaja, ponerMiCaja] = useState<string>();
  const [cerrada, ponerCerrada] = useState(false);
  useEffect(() => {
    clienteApiDeFondo.getCajas().then(
      (cajas) => ponerMiCaja(cajas.miCaja),
      () => {},
    );
  }, []);
  usarEvento('caja:cerrada', ({ caja }) => {
    if (caja === miCaja) ponerCerrada(true);
  });
  return cerrada;
}
