// What a card tells at a glance: its edge and its badges.
import {
  Banknote,
  Bike,
  Cake,
  Check,
  Coins,
  CreditCard,
  Globe,
  Hourglass,
  type LucideIcon,
  Phone,
  ReceiptText,
  Smartphone,
  Store,
  TabletSmartphone,
} from 'lucide-react';
import type { ComponentProps } from 'react';
import { formatoEuros } from '../../../../comun/dinero.ts';
import { conPuntos } from '../../../../comun/textos.ts';
import type { OrigenPedido, PedidoListado } from '../../../../comun/tipos/pedido.ts';
import type { Insignia } from '../../../components/Insignia.tsx';
import { minutosDesde } from '../../../utils/fechas.ts';
import { quedaSinCobrar } from '../../../utils/pedido/mesas.ts';
import { FACTURA_RECHAZADA, textoAvisoMenu } from '../textosPedido.ts';

/**
 * Minutes without a change of state; exactly 35 is already late.
 */
const MINUTOS_URGENTE = 35;
const METODOS_COBRO = { efectivo: 'Efectivo', tarjeta: 'Tarjeta' };

/**
 * The `Record` type makes the compiler demand an icon for each origin added to `OrigenPedido`.
 */
export const ICONOS_ORIGEN: Record<OrigenPedido, LucideIcon> = {
  tpv: Store,
  retell: Phone,
  web: Globe,
  kiosko: TabletSmartphone,
  camarero: Smartphone,
};

/** Late counts from the last change of state, not from the order's start. */
export function marcaDe(pedido: PedidoListado, ahora = Date.now()): 'urgente' | 'cerrado' | 'nuevo' | '' {
  const { estado } = pedido;
  // The clock does not run for an order held back from the kitchen, an open event account or a
  // delivered order: these cannot become "urgente", however old they are.
  const corre = !pedido.cocina_retenida && !pedido.evento && estado !== 'entregado';
  // An order whose state has no time of change counts from its creation.
  const parado = minutosDesde(pedido.estado_actualizado_en || pedido.created_at, ahora);
  // This check must stay before the paid one. A paid order at 35 minutes is still "urgente"; at 34
  // it is "cerrado".
  if (corre && parado >= MINUTOS_URGENTE) return 'urgente';
  if (estado === 'entregado' || pedido.estado_pago === 'pagado') return 'cerrado';
  // States further on, such as "listo", get no mark while they are unpaid and in time.
  return estado === 'pendiente' || estado === 'aceptado' ? 'nuevo' : '';
}

interface Sena extends Pick<ComponentProps<typeof Insignia>, 'tono' | 'icono' | 'title'> {
  /** Empty for an icon alone, which its title names. */
  texto: string;
  /**
   * The card puts the text in an element with `role="alert"`, so that screen readers announce it.
   */
  alerta?: boolean;
}

/**
 * The card uses `texto` as the React key, so two badges of one order must not share a text. Only
 * the phone badge leaves it empty.
 */
export function senasDe(pedido: PedidoListado): Sena[] {
  const { origen, tipo, aviso_menu, cobrado, pago_previsto, metodo_pago } = pedido;
  const pagado = pedido.estado_pago === 'pagado';
  // A delivery typed in at the till counts as a phone order. The phone badge then takes the place
  // of the origin badge, so an order has one or the other.
  const porTelefono = origen === 'retell' || (tipo === 'delivery' && origen === 'tpv');
  // What a driver delivers is charged with the rest of his run.
  const sinCobrar = tipo !== 'delivery' && quedaSinCobrar(pedido);
  const deCamarero = origen === 'camarero';
  // The order of this list is the order on the card; a condition that fails leaves a false or null
  // behind. The money badges depend on each other: with 1000 cents paid and 1500 pending, the
  // planned payment disappears because `cobrado` is above 0, and the split account reads "Cobrado
  // 10,00 € · Faltan 15,00 €". If the order counts as served and unpaid, "Sin cobrar" replaces
  // that split text.
  const senas: (Sena | false | null)[] = [
    tipo !== 'delivery' && { tono: 'lugar', texto: lugarDe(pedido) },
    porTelefono && { icono: Phone, title: 'Pedido por teléfono', texto: '' },
    aviso_menu && {
      tono: 'ojo',
      alerta: true,
      title: 'Abre el pedido para ver qué se cambió',
      texto: textoAvisoMenu(aviso_menu),
    },
    pedido.evento === 'cumpleanos' && {
      tono: 'acento',
      icono: Cake,
      title: 'Cuenta abierta: se van añadiendo productos y se cobra al final',
      texto: conPuntos('Cumpleaños', pedido.evento_nombre, !pagado && 'abierta'),
    },
    !porTelefono && { icono: ICONOS_ORIGEN[origen], ...origenDe(pedido) },
    pagado &&
      origen !== 'web' && {
        tono: 'pagado',
        icono: Check,
        texto: metodo_pago ? METODOS_COBRO[metodo_pago] : 'Pagado',
      },
    Boolean(pedido.factura?.rechazada) && { tono: 'mal', icono: ReceiptText, texto: FACTURA_RECHAZADA },
    Boolean(pedido.cocina_retenida) && {
      tono: 'retenido',
      icono: Hourglass,
      title: deCamarero
        ? 'La comanda sale cuando el camarero la cierre en la app'
        : 'La comanda de cocina sale cuando se cobre o elija pagar en efectivo',
      texto: deCamarero ? 'Comanda sin cerrar' : 'Esperando pago',
    },
    !pagado &&
      cobrado <= 0 &&
      pago_previsto && {
        tono: 'previsto',
        icono: pago_previsto === 'efectivo' ? Banknote : CreditCard,
        title: 'Todavía sin cobrar: cóbralo en caja',
        texto: pago_previsto === 'efectivo' ? 'Pago en efectivo' : 'Pago con tarjeta',
      },
    pedido.estado === 'en_reparto' && { tono: 'enReparto', icono: Bike, texto: 'En reparto' },
    sinCobrar && {
      tono: 'mal',
      icono: Coins,
      title: 'Se ha servido y falta cobrarlo',
      texto: `Sin cobrar ${formatoEuros(pedido.pendiente)}`,
    },
    !pagado &&
      !sinCobrar &&
      cobrado > 0 && {
        tono: 'parcial',
        icono: Coins,
        title: 'Cuenta dividida: lo que falta por cobrar',
        texto: `Cobrado ${formatoEuros(cobrado)} · Faltan ${formatoEuros(pedido.pendiente)}`,
      },
  ];
  // From these two comparisons TypeScript infers that only `Sena` is left, so the result needs no
  // cast.
  return senas.filter((sena) => sena !== false && sena !== null);
}

/**
 * A pickup ignores table and pager. Otherwise table "T3" with pager 5 gives "Mesa T3 · Avisador
 * 5", and with neither the text falls back to "En el local".
 */
function lugarDe({ tipo, mesa_numero, avisador }: PedidoListado): string {
  if (tipo === 'recogida') return 'Recogida';
  return (
    conPuntos(mesa_numero && `Mesa ${mesa_numero}`, avisador ? `Avisador ${avisador}` : '') || 'En el local'
  );
}

/**
 * Phone orders do not get this far, so the default serves what was typed in at the till and is not
 * a delivery. The icon is added by the caller.
 */
function origenDe({ origen, web }: PedidoListado): Sena {
  switch (origen) {
    case 'web':
      return { texto: 'Web', title: conPuntos('Pedido de la carta web', web?.codigo) };
    case 'kiosko':
      return { texto: 'Kiosko', title: 'Pedido hecho por el cliente en un kiosko de autoservicio' };
    case 'camarero':
      return { texto: 'Camarero', title: 'Pedido tomado por un camarero con la app móvil' };
    default:
      return { texto: 'Manual en el local' };
  }
}
