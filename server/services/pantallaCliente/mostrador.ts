// What one till is showing its customer: waiting, the sale, the payment or the thanks.
import { isDeepStrictEqual } from 'node:util';
import type { CobroPantalla, EstadoPantalla, VentaPantalla } from '../../../comun/tipos/pantallaCliente.ts';
import { METODOS, type PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import { numeroDe, sinValor } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';
import type { Registro } from '../../utils/json.ts';
import { qrDataUrl } from '../../utils/qr.ts';
import { crearAlarma, type Reloj } from '../../utils/reloj.ts';
import { enSegundoPlano } from '../../utils/segundoPlano.ts';
import { getPedidoCompleto } from '../pedidos/lectura/pedidoCompleto.ts';
import { type DependenciasDePago, urlDeFactura, urlDePago } from './qr.ts';
import { enteroEntre } from './valores.ts';
import { limpiarVenta, ventaDePedido } from './venta.ts';

/**
 * Holds one till's screen as a single state that moves between waiting, sale, payment and thanks.
 * Phase changes go through pasarA, which resets the timers and hands the state to mostrar; mostrar
 * replaces it, counts the change and notifies the caller. QR codes are produced in the background
 * and added through mostrar alone, after checking that the same payment or order is still on
 * screen. The other phases fall back to waiting by themselves when their time runs out.
 */
const GRACIAS_MS = 10_000;
const ABANDONO_MS = 15 * 60_000;
const BUSCAR_FACTURA_MS = 1000;

/**
 * Other states are spread from this one, so data of the previous phase cannot linger.
 */
export const EN_ESPERA: EstadoPantalla = { fase: 'espera', venta: null, cobro: null, gracias: null };

export interface DependenciasDeMostrador extends DependenciasDePago {
  reloj: Reloj;
}

export type Mostrador = ReturnType<typeof crearMostrador>;

/**
 * Values are unknown because they come straight from the till; calcularCobro checks them.
 */
type FormaDePago = Partial<Record<'metodo' | 'entregado', unknown>>;

export function crearMostrador(dependencias: DependenciasDeMostrador, alCambiar: () => void) {
  const { db, reloj } = dependencias;
  const fin = crearAlarma(reloj);
  const proximaBusqueda = crearAlarma(reloj);
  let estado = EN_ESPERA;
  let cambios = 0;
  /** It outlives a cancelled payment: the till does not send it again before the next one. */
  let ultimaVenta: VentaPantalla | null = null;

  function venta(datos: unknown): EstadoPantalla {
    const nueva = limpiarVenta(datos);
    if (nueva.lineas.length) {
      ultimaVenta = nueva;
      return pasarA({ ...EN_ESPERA, fase: 'venta', venta: nueva });
    }
    // An empty sale during a payment leaves both the screen and the remembered sale alone. During
    // the thanks it only forgets the sale, and the thanks run their time.
    if (estado.fase !== 'cobro') ultimaVenta = null;
    return estado.fase === 'venta' ? pasarA(EN_ESPERA) : estado;
  }

  function cobro({ pedido_id, total, ...forma }: Registro): EstadoPantalla {
    if (!sinValor(pedido_id)) return cobrarPedido(leerPedido(pedido_id), forma);
    const importe = enteroEntre(total, 0);
    // Compared with null because a total of 0 is valid.
    if (importe === null) throw fallo('falta pedido_id o total', 400);
    return pasarA({
      ...EN_ESPERA,
      fase: 'cobro',
      venta: ultimaVenta,
      cobro: calcularCobro(null, importe, forma),
    });
  }

  function cobrarPedido(pedido: PedidoCompleto, forma: FormaDePago): EstadoPantalla {
    if (pedido.estado === 'cancelado') return pasarA(EN_ESPERA);
    if (pedido.estado_pago === 'pagado') return agradecer(pedido, null);
    // Charges what is still pending, not the order's full total, so a partial payment lowers the
    // amount shown.
    const nuevo = calcularCobro(pedido.id, pedido.pendiente, forma);
    // Same order, amount and method: the QR already shown is kept, which avoids asking for another
    // link.
    if (aLaVista(nuevo)) nuevo.qr = estado.cobro?.qr ?? null;
    if (nuevo.metodo === 'tarjeta' && nuevo.total > 0 && !nuevo.qr) ponerQrDePago(pedido, nuevo);
    return pasarA({ ...EN_ESPERA, fase: 'cobro', venta: ventaDePedido(db, pedido), cobro: nuevo });
  }

  const aLaVista = ({ pedido_id, total, metodo }: CobroPantalla): boolean =>
    estado.cobro?.pedido_id === pedido_id && estado.cobro.total === total && estado.cobro.metodo === metodo;

  function ponerQrDePago(pedido: PedidoCompleto, pago: CobroPantalla): void {
    enSegundoPlano('pantalla', async () => {
      const url = aLaVista(pago) && (await urlDePago(dependencias, pedido));
      if (!url) return;
      const imagen = await qrDataUrl(url);
      // Checked again because the payment may have changed while the link and image were made. It
      // spreads the current state, not the one from the start, so a newer `entregado` is not
      // undone.
      if (estado.cobro && aLaVista(pago))
        mostrar({ ...estado, cobro: { ...estado.cobro, qr: { url, imagen } } });
    });
  }

  function agradecer(pedido: PedidoCompleto, dado: number | null): EstadoPantalla {
    // Read before pasarA, which clears the payment that the change is taken from.
    const { cobro: pago, gracias } = estado;
    const repetidas = gracias?.pedido_id === pedido.id ? gracias : null;
    // A sale at the counter gets its order only as it is paid: its payment names none.
    const suPago =
      (pago?.pedido_id ?? pedido.id) === pedido.id && pedido.metodo_pago === 'efectivo' ? pago : null;
    // The change given by the caller wins, then that of thanks already shown for this order, then
    // that of the cash payment on screen. A given 0 counts, since ?? skips only null and
    // undefined.
    const cambio = dado ?? repetidas?.cambio ?? suPago?.cambio ?? null;
    ultimaVenta = null;
    pasarA({
      ...EN_ESPERA,
      fase: 'gracias',
      gracias: { pedido_id: pedido.id, cambio, qr: repetidas?.qr ?? null },
    });
    // Must follow pasarA, which cancels the pending search and would stop this one.
    ponerQrDeFactura(pedido.id);
    return estado;
  }

  /** The invoice is issued after the payment, and nothing announces it. */
  function ponerQrDeFactura(pedidoId: number): void {
    // Sets the next look a second ahead before doing this one, so looking goes on until pasarA
    // removes the alarm on leaving or repeating the thanks.
    proximaBusqueda.poner(BUSCAR_FACTURA_MS, () => ponerQrDeFactura(pedidoId));
    enSegundoPlano('pantalla', async () => {
      const url = estado.gracias?.pedido_id === pedidoId && urlDeFactura(db, pedidoId);
      // An unchanged link is not drawn again, while a newer invoice record with another link
      // replaces it.
      if (!url || url === estado.gracias?.qr?.url) return;
      const imagen = await qrDataUrl(url);
      if (estado.gracias?.pedido_id === pedidoId)
        mostrar({ ...estado, gracias: { ...estado.gracias, qr: { url, imagen } } });
    });
  }

  // The timeout is set even when the state is identical, so a till that repeats its sale keeps the
  // screen from being abandoned. Adding a QR skips this function and therefore does not prolong
  // the ten seconds of thanks.
  function pasarA(nuevo: EstadoPantalla): EstadoPantalla {
    proximaBusqueda.quitar();
    if (nuevo.fase === 'espera') fin.quitar();
    else fin.poner(nuevo.fase === 'gracias' ? GRACIAS_MS : ABANDONO_MS, () => pasarA(EN_ESPERA));
    mostrar(nuevo);
    return estado;
  }

  function mostrar(nuevo: EstadoPantalla): void {
    // An equal state neither raises the counter nor wakes the waiting displays.
    if (isDeepStrictEqual(nuevo, estado)) return;
    estado = nuevo;
    cambios++;
    // Called last, because whoever is woken reads the state and counter at once.
    alCambiar();
  }

  function leerPedido(id: unknown): PedidoCompleto {
    const pedido = getPedidoCompleto(db, numeroDe(id) || 0);
    if (!pedido) throw fallo('pedido no encontrado', 404);
    return pedido;
  }

  return {
    venta,
    cobro,
    gracias: ({ pedido_id, cambio }: Registro) => agradecer(leerPedido(pedido_id), enteroEntre(cambio, 0)),
    cancelar: () => (estado.fase === 'cobro' ? pasarA(EN_ESPERA) : estado),
    /** The order is read again, whatever was said of it: a confirmed payment may be only a part. */
    alCambiarPedido(pedidoId: number): void {
      // Each till is told of each order, so those not charging this one ignore it.
      if (estado.cobro?.pedido_id !== pedidoId) return;
      const pedido = getPedidoCompleto(db, pedidoId);
      // Passing the current payment as the form keeps its method and cash handed over. With 5000
      // handed over, a pending amount that drops from 3000 to 2000 raises the change from 2000 to
      // 3000.
      if (pedido) cobrarPedido(pedido, estado.cobro);
      else pasarA(EN_ESPERA);
    },
    leer: () => ({ estado, cambios }),
    // Going to waiting also removes both alarms.
    detener: () => void pasarA(EN_ESPERA),
  };
}

/**
 * Cash handed over counts only for 'efectivo'. For a total of 1750, 2000 gives a change of 250 and
 * 1500 leaves 250 missing; the exact amount gives a change of 0 and nothing missing.
 */
function calcularCobro(pedidoId: number | null, total: number, forma: FormaDePago): CobroPantalla {
  const metodo = METODOS.find((uno) => uno === forma.metodo) ?? null;
  const entregado = metodo === 'efectivo' ? enteroEntre(forma.entregado, 0) : null;
  return {
    pedido_id: pedidoId,
    total,
    metodo,
    entregado,
    cambio: entregado !== null && entregado >= total ? entregado - total : null,
    falta: entregado !== null && entregado < total ? total - entregado : null,
    qr: null,
  };
}
