// What the real-time news of the restaurant says to whoever stands before a screen.
import { formatoEuros } from '../../../comun/dinero.ts';
import type { Eventos, NombreDeEvento } from '../../../comun/eventos.ts';
import { SIN_IMPRESORA_DE_CAJON } from '../../../comun/tipos/caja.ts';
import { type AnadidoNoImpreso, BARRA } from '../../../comun/tipos/cocina.ts';
import type { AvisoDePedido, CobroDeRepartidor, FalloDeCobro } from '../../../comun/tipos/pago.ts';
import type { TipoAviso } from '../../utils/avisos.ts';

/**
 * One notice, ready to show; the event's data is already turned into text here, so whoever shows
 * it needs nothing else from the event.
 */
interface AvisoDeEvento {
  tipo: TipoAviso;
  texto: string;
  /** 0: until it is closed. */
  ms: number;
  /** The only device that it concerns; without one, all of them. */
  equipo?: string | null;
}

/**
 * The number of the day is preferred; only null or undefined falls back to the id. So 12 with id
 * 90 gives 12, and id 90 alone gives 90.
 */
const numero = ({ numero_dia, pedido_id }: AvisoDePedido | FalloDeCobro) => numero_dia ?? pedido_id;

const bien = (texto: string, ms: number): AvisoDeEvento => ({ tipo: 'ok', texto, ms });
/**
 * Errors stay until they are closed unless the caller gives a time, as the sold-out, kitchen and
 * drawer notices do.
 */
const mal = (texto: string, ms = 0): AvisoDeEvento => ({ tipo: 'error', texto, ms });

/**
 * An empty name falls back to the general word too, not just a missing courier.
 */
const quien = ({ repartidor }: CobroDeRepartidor): string => repartidor?.nombre || 'El repartidor';

/**
 * The result starts with a space, or is empty, so it can be glued straight onto the sentence. With
 * recibido 2000 and cambio 750 it gives " (dio 20,00 €, devuelto 7,50 €)"; a change of 0 or none
 * leaves out the second half.
 */
function vueltas({ recibido, cambio }: CobroDeRepartidor): string {
  if (!recibido) return '';
  return ` (dio ${formatoEuros(recibido)}${cambio ? `, devuelto ${formatoEuros(cambio)}` : ''})`;
}

/**
 * The means of payment is fixed when the table below is built; the function returned then writes
 * the notice for each failure.
 */
const falloDeCobro =
  (medio: string) =>
  (d: FalloDeCobro): AvisoDeEvento[] => {
    // Here the courier comes as plain text, not as an object with a name as in a successful
    // payment. Courier and amount are each left out when absent.
    const repartidor = d.repartidor ? ` (${d.repartidor})` : '';
    const importe = d.importe ? `, ${formatoEuros(d.importe)}` : '';
    return [mal(`Cobro ${medio} del pedido #${numero(d)}${repartidor}${importe}: ${d.motivo}`)];
  };

function agotados({ nuevos, quitados }: Eventos['gestion:agotados']) {
  const nombres = (lista: typeof nuevos) => lista.map((articulo) => articulo.nombre).join(', ');
  // An empty list joins to an empty string, which is falsy, so that half gives no notice; if both
  // lists are empty the result is an empty array.
  const [fuera, dentro] = [nombres(nuevos), nombres(quitados)];
  return [
    ...(fuera ? [mal(`Agotado desde Gestión: ${fuera}`, 25_000)] : []),
    ...(dentro ? [bien(`Disponible de nuevo: ${dentro}`, 25_000)] : []),
  ];
}

/**
 * The device is taken apart from the order's numbers and goes onto the notice, so that only the
 * place that made the change is told.
 */
function cambiosSinImprimir({ errores, equipo, ...pedido }: AnadidoNoImpreso): AvisoDeEvento[] {
  // The final full stop of each error goes, since it ends up inside brackets: "Está apagada." for
  // Plancha reads "Plancha (Está apagada)".
  const sitios = errores.map(({ destino, error }) => `${destino} (${error.replace(/\.$/, '')})`).join(', ');
  const texto = `Pedido ${numero(pedido)}: falta por imprimir en ${sitios}.`;
  // The bar's copy is only for its information: nobody prints it later.
  const saldra = errores.some(({ destino }) => destino !== BARRA);
  // One destination other than the bar is enough to promise a later print, even if the bar failed
  // as well.
  return [{ ...mal(saldra ? `${texto} Saldrá solo cuando la impresora funcione.` : texto, 30_000), equipo }];
}

/** The customer waits for his change before a drawer that stays shut. */
function cajonCerrado(movimiento: Eventos['caja:movimiento']): AvisoDeEvento[] {
  // This check comes first because only a movement with the action "cajon" is known to carry an
  // apertura.
  if (movimiento.accion !== 'cajon') return [];
  const { abierto, origen, error, equipo } = movimiento.apertura;
  // Silent when the drawer did open, when it was not opened for a payment, or when there is no
  // printer that could open it; in that last case a shut drawer is no news.
  if (abierto || origen !== 'cobro' || error === SIN_IMPRESORA_DE_CAJON) return [];
  const porque = error ?? 'La impresora no respondió';
  return [{ ...mal(`El cajón no se ha abierto: ábrelo con la llave. ${porque}`, 30_000), equipo }];
}

/**
 * An entry may leave out esTerminal when its notice is the same on every device.
 */
type Redaccion<D> = (datos: D, esTerminal: boolean) => AvisoDeEvento[];

/**
 * The mapped type ties each key to the data of its own event, so a wrong field fails to compile.
 * The entries are optional: an event without one gives no notice.
 */
const REDACCIONES: { [N in NombreDeEvento]?: Redaccion<Eventos[N]> } = {
  'pago:recibido': (d) => [bien(`Pedido ${numero(d)} pagado con QR · ${formatoEuros(d.importe)}`, 15_000)],
  'pago:discrepante': (d) => [mal(`Pago con QR del pedido ${numero(d)}: ${d.motivo}`)],
  'reparto:cobro_efectivo': (d) => [
    bien(`${quien(d)} ha cobrado ${formatoEuros(d.importe)} del pedido #${numero(d)}${vueltas(d)}`, 30_000),
  ],
  'reparto:cobro_efectivo_error': falloDeCobro('en efectivo'),
  'reparto:cobro_datafono': (d) => [
    bien(`${quien(d)} ha cobrado ${formatoEuros(d.importe)} con datáfono del pedido #${numero(d)}`, 30_000),
  ],
  'reparto:cobro_datafono_error': falloDeCobro('con datáfono'),
  'reparto:ticket_error': (d, esTerminal) =>
    esTerminal ? [] : [mal(`No se pudo imprimir el ticket de reparto del pedido ${numero(d)}: ${d.error}`)],
  'factura:actualizada': (d) =>
    d.estado === 'error' && d.en_duda
      ? [mal(`Factura del pedido ${numero(d)} sin confirmar: comprueba si está en el proveedor`)]
      : [],
  'factura:oficina': (d) => [
    bien(
      `Factura emitida desde la oficina: ${d.numero}${d.numero_dia ? ` (pedido ${d.numero_dia})` : ''}`,
      20_000,
    ),
  ],
  'caja:movimiento': cajonCerrado,
  'gestion:agotados': agotados,
  'impresion:anadido_error': cambiosSinImprimir,
};

/** The notices that an event gives: none for most, one or two. */
export function avisosDeEvento(evento: string, datos: unknown, esTerminal = false): AvisoDeEvento[] {
  // The name arrives as plain text, so the link between event and data is lost here and nothing
  // checks it at run time: the caller must pass the data that belongs to the event.
  const redactar = REDACCIONES[evento as NombreDeEvento] as Redaccion<unknown> | undefined;
  return redactar?.(datos, esTerminal) ?? [];
}
