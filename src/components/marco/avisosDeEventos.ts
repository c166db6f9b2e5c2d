// What the real-time news of the restaurant says to whoever stands before a screen.
import { formatoEuros } from '../../../comun/dinero.ts';
import type { TipoAviso } from '../../utils/avisos.ts';

interface AvisoDeEvento {
  tipo: TipoAviso;
  texto: string;
  /** 0: until it is closed. */
  ms: number;
}

interface DelPedido {
  pedido_id: number;
  numero_dia?: number | null;
}

interface CobroDeRepartidor extends DelPedido {
  importe: number;
  recibido?: number | null;
  cambio?: number | null;
  repartidor?: { nombre?: string } | null;
}

interface FalloDeCobro extends DelPedido {
  importe?: number | null;
  repartidor?: string | null;
  motivo: string;
}

interface Articulo {
  nombre?: string;
}

const numero = ({ numero_dia, pedido_id }: DelPedido): number => numero_dia ?? pedido_id;

const bien = (texto: string, ms: number): AvisoDeEvento => ({ tipo: 'ok', texto, ms });
const mal = (texto: string, ms = 0): AvisoDeEvento => ({ tipo: 'error', texto, ms });

const quien = ({ repartidor }: CobroDeRepartidor): string => repartidor?.nombre || 'El repartidor';

function vueltas({ recibido, cambio }: CobroDeRepartidor): string {
  if (!recibido) return '';
  return ` (dio ${formatoEuros(recibido)}${cambio ? `, devuelto ${formatoEuros(cambio)}` : ''})`;
}

const falloDeCobro =
  (medio: string) =>
  (d: FalloDeCobro): AvisoDeEvento[] => {
    const repartidor = d.repartidor ? ` (${d.repartidor})` : '';
    const importe = d.importe ? `, ${formatoEuros(d.importe)}` : '';
    return [mal(`Cobro ${medio} del pedido #${numero(d)}${repartidor}${importe}: ${d.motivo}`)];
  };

function agotados({ nuevos = [], quitados = [] }: { nuevos?: Articulo[]; quitados?: Articulo[] }) {
  const nombres = (lista: Articulo[]) =>
    lista
      .map((articulo) => articulo.nombre)
      .filter(Boolean)
      .join(', ');
  const [fuera, dentro] = [nombres(nuevos), nombres(quitados)];
  return [
    ...(fuera ? [mal(`Agotado desde Gestión: ${fuera}`, 25_000)] : []),
    ...(dentro ? [bien(`Disponible de nuevo: ${dentro}`, 25_000)] : []),
  ];
}

type Redaccion<D> = (datos: D, esTerminal: boolean) => AvisoDeEvento[];

const REDACCIONES = {
  'pago:recibido': (d: DelPedido & { importe: number }) => [
    bien(`Pedido ${numero(d)} pagado con QR · ${formatoEuros(d.importe)}`, 15_000),
  ],
  'pago:discrepante': (d: DelPedido & { motivo: string }) => [
    mal(`Pago con QR del pedido ${numero(d)}: ${d.motivo}`),
  ],
  'reparto:cobro_efectivo': (d: CobroDeRepartidor) => [
    bien(`${quien(d)} ha cobrado ${formatoEuros(d.importe)} del pedido #${numero(d)}${vueltas(d)}`, 30_000),
  ],
  'reparto:cobro_efectivo_error': falloDeCobro('en efectivo'),
  'reparto:cobro_datafono': (d: CobroDeRepartidor) => [
    bien(`${quien(d)} ha cobrado ${formatoEuros(d.importe)} con datáfono del pedido #${numero(d)}`, 30_000),
  ],
  'reparto:cobro_datafono_error': falloDeCobro('con datáfono'),
  'reparto:ticket_error': (d: { pedido_id: number; error: string }, esTerminal: boolean) =>
    esTerminal ? [] : [mal(`No se pudo imprimir el ticket de reparto del pedido ${d.pedido_id}: ${d.error}`)],
  'factura:oficina': (d: { numero: string; numero_dia?: number | null }) => [
    bien(
      `Factura emitida desde la oficina: ${d.numero}${d.numero_dia ? ` (pedido ${d.numero_dia})` : ''}`,
      20_000,
    ),
  ],
  'gestion:agotados': agotados,
};

/** The notices that an event gives: none for most, one or two. */
export function avisosDeEvento(evento: string, datos: unknown, esTerminal = false): AvisoDeEvento[] {
  const redactar = REDACCIONES[evento as keyof typeof REDACCIONES] as Redaccion<unknown> | undefined;
  return redactar?.(datos, esTerminal) ?? [];
}
