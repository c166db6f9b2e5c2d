// What the customer display of this till is told. Nothing here ever fails: a sale does not wait for a display.
import { PORCENTAJE_CONSUMO } from '../../../comun/consumoPersonal.ts';
import { partesDeNota } from '../../../comun/notas.ts';
import type { VentaPantalla } from '../../../comun/tipos/pantallaCliente.ts';
import type { MetodoPago } from '../../../comun/tipos/pedido.ts';
import type { LineaEnCurso, PedidoEnCurso } from '../pedido/pedidoEnCurso.ts';
import { precioLinea, type Totales } from '../pedido/totalesPedido.ts';
import { canalActual } from '../servidor/baseApi.ts';
import { clienteApiDeFondo } from '../servidor/clienteApi.ts';

/**
 * Milliseconds of quiet before a sale is sent, so a burst of touches reaches the display as one
 * message.
 */
const PLIEGUE_MS = 120;

/**
 * The amount follows from unit price and quantity, as in 350 × 3 = 1050. Details are left out
 * altogether when none are passed.
 */
const linea = (nombre: string, cantidad: number, precio: number, detalles?: string[]) => ({
  nombre,
  cantidad,
  precio,
  importe: precio * cantidad,
  ...(detalles && { detalles }),
});

/**
 * The set keeps a text that stands both in the menu choices and in the note from showing twice.
 */
const lineaDePedido = (item: LineaEnCurso) =>
  linea(item.producto.nombre, item.cantidad, precioLinea(item), [
    ...new Set([...(item.menu?.textos ?? []), ...partesDeNota(item.nota)]),
  ]);

/**
 * Extras and charges become lines of one unit after the products. A sale to take away has no
 * table, even if one is still written on the order; a blank table also becomes null.
 */
export function ventaParaPantalla(
  pedido: PedidoEnCurso,
  totales: Totales,
  cargos: readonly { concepto: string; importe: number }[] = [],
  paraRecoger = false,
): VentaPantalla {
  return {
    tipo: paraRecoger ? 'llevar' : 'local',
    mesa: (!paraRecoger && pedido.mesaNumero.trim()) || null,
    lineas: [
      ...pedido.items.map(lineaDePedido),
      ...[...pedido.extras, ...cargos].map(({ concepto, importe }) => linea(concepto, 1, importe)),
    ],
    ...(totales.descuento > 0 && {
      descuentos: [{ concepto: `Consumo personal -${PORCENTAJE_CONSUMO} %`, importe: totales.descuento }],
    }),
    subtotal: Math.round(totales.base),
    iva: Math.round(totales.iva),
    total: Math.round(totales.total),
  };
}

export const VENTA_VACIA: VentaPantalla = {
  tipo: 'local',
  mesa: null,
  lineas: [],
  subtotal: 0,
  iva: 0,
  total: 0,
};

/**
 * Timer of the sale waiting to be sent; a newer sale replaces it.
 */
let pendiente: ReturnType<typeof setTimeout> | undefined;
/**
 * The last sale sent, as JSON. Undefined lets the next one through even if nothing in it changed.
 */
let ultima: string | undefined;

const fueraDeKiosco = (): boolean => canalActual() !== 'kiosco';

export function enviarVentaPantalla(venta: VentaPantalla): void {
  if (!fueraDeKiosco()) return;
  const texto = JSON.stringify(venta);
  clearTimeout(pendiente);
  pendiente = setTimeout(() => {
    // Compared when the timer fires and not when it is set, so a product added and removed within
    // the pause sends nothing.
    if (texto === ultima) return;
    ultima = texto;
    clienteApiDeFondo.pantallaClienteVenta(venta).catch(() => {});
  }, PLIEGUE_MS);
}

/** After a payment the same sale is news again. */
function llamar(llamada: Promise<unknown>): void {
  ultima = undefined;
  llamada.catch(() => {});
}

interface CobroEnPantalla {
  pedidoId?: number | null;
  /** Cents; counts while there is no order yet. */
  total?: number | null;
  metodo?: MetodoPago | null;
  entregado?: number | null;
}

export function enviarCobroPantalla({ pedidoId, total, metodo, entregado }: CobroEnPantalla): void {
  // Without an order the total must be a number; testing its type and not its truth lets a total
  // of 0 through.
  if (!fueraDeKiosco() || (!pedidoId && typeof total !== 'number')) return;
  const venta = pedidoId ? { pedido_id: pedidoId } : { total };
  llamar(clienteApiDeFondo.pantallaClienteCobro({ ...venta, metodo, entregado }));
}

/**
 * Thanks refer to an order, so without an id nothing is sent.
 */
export function enviarGraciasPantalla(pedidoId: number | null | undefined, cambio?: number | null): void {
  if (fueraDeKiosco() && pedidoId)
    llamar(clienteApiDeFondo.pantallaClienteGracias({ pedido_id: pedidoId, cambio }));
}

export function cancelarPantalla(): void {
  if (fueraDeKiosco()) llamar(clienteApiDeFondo.pantallaClienteCancelar());
}
