// The words and sums of the deliveries list.
import { textoCsv } from '../../../comun/csv.ts';
import { eurosSinSimbolo } from '../../../comun/dinero.ts';
import { numeroDePedido } from '../../../comun/numeroDePedido.ts';
import { ETIQUETAS_ORIGEN, type FilaDeReparto as Reparto } from '../../../comun/tipos/pedido.ts';
import { fechaServidor, horaDeServidor } from '../../utils/fechas.ts';

/**
 * The keys are the states estadoReparto can return. The note in brackets belongs to the full
 * label, and textoEstadoReparto cuts it off.
 */
export const ESTADOS_REPARTO = {
  entregado: 'Entregado',
  en_reparto: 'En la calle',
  en_cocina: 'Sin salir (pendiente o en cocina)',
  cancelado: 'Cancelado',
};

/**
 * The order of the keys is also the order of FORMAS.
 */
export const FORMAS_COBRO_REPARTO = {
  efectivo: 'Efectivo',
  datafono: 'Datáfono',
  tarjeta: 'Tarjeta/QR',
  pendiente: 'Sin cobrar',
};

/**
 * The spread goes first so that 'Local' wins over a shared label for tpv.
 */
export const ORIGENES_PEDIDO = { ...ETIQUETAS_ORIGEN, tpv: 'Local' };

export const FORMAS = Object.keys(FORMAS_COBRO_REPARTO) as Reparto['forma_cobro'][];

/**
 * Whatever is not delivered, cancelled or on the street falls under en_cocina: 'listo' does, and
 * so would a state added later.
 */
export const estadoReparto = ({ estado }: Reparto): keyof typeof ESTADOS_REPARTO =>
  estado === 'entregado' || estado === 'cancelado' || estado === 'en_reparto' ? estado : 'en_cocina';

/**
 * Cuts from the space before the bracket to the end: 'Sin salir (pendiente o en cocina)' becomes
 * 'Sin salir', and labels without a bracket stay whole.
 */
export const textoEstadoReparto = (reparto: Reparto): string =>
  ESTADOS_REPARTO[estadoReparto(reparto)].replace(/ \(.*/, '');

export const textoFormaCobro = ({ forma_cobro }: Reparto): string => FORMAS_COBRO_REPARTO[forma_cobro];

/** Empty for an order without a driver. */
export const repartidorDe = ({ repartidor_nombre }: Reparto): string => repartidor_nombre ?? '';

/**
 * Each name once, in Spanish order. Orders without a driver add one empty name, which sorts first.
 */
export const nombresRepartidores = (repartos: readonly Reparto[]): string[] =>
  [...new Set(repartos.map(repartidorDe))].sort((a, b) => a.localeCompare(b, 'es'));

/** Null until it has both left and been delivered on the street. */
export const minutosFuera = ({ hora_salida, hora_vuelta }: Reparto): number | null =>
  hora_salida && hora_vuelta
    ? Math.max(
        0,
        Math.round((fechaServidor(hora_vuelta).getTime() - fechaServidor(hora_salida).getTime()) / 60_000),
      )
    : null;

/** «40 min», «2 h 00 min», or a dash for none. */
export function duracion(minutos: number | null): string {
  if (minutos === null) return '—';
  // Rounded before the hours are split off: 59.6 gives 60 and so «1 h 00 min», where rounding
  // later would write «60 min».
  const enteros = Math.round(minutos);
  return enteros < 60
    ? `${enteros} min`
    : `${Math.floor(enteros / 60)} h ${String(enteros % 60).padStart(2, '0')} min`;
}

/** A cancelled order is only counted as such. A tip that was not paid in cash counts as a card's. */
export function totalesRepartos(repartos: readonly Reparto[]) {
  const validos = repartos.filter(({ estado }) => estado !== 'cancelado');
  // Adds one amount, in cents, over the orders that were not cancelled; without forma it takes all
  // the ways of paying. An empty list gives 0.
  const sumar = (campo: 'total' | 'propina', forma?: Reparto['forma_cobro']) =>
    validos.reduce((suma, uno) => suma + (!forma || uno.forma_cobro === forma ? uno[campo] : 0), 0);
  const pagado = (forma: Reparto['forma_cobro']) => ({
    importe: sumar('total', forma),
    cuenta: validos.filter(({ forma_cobro }) => forma_cobro === forma).length,
  });
  // The card's share is what is left after the cash, so tips of unpaid orders are in it too: of
  // 350 in all with 50 in cash, 300 go to the card.
  const [propinas, enEfectivo] = [sumar('propina'), sumar('propina', 'efectivo')];
  // The empty array makes flatMap drop an order with no time, while a time of 0 stays in. tiempos
  // can then be empty, so the mean and the maximum test its length first: reduce without a start
  // value throws on an empty array.
  const tiempos = validos.flatMap((uno) => minutosFuera(uno) ?? []);
  return {
    pedidos: validos.length,
    cancelados: repartos.length - validos.length,
    total: sumar('total'),
    porPago: {
      efectivo: pagado('efectivo'),
      datafono: pagado('datafono'),
      tarjeta: pagado('tarjeta'),
      pendiente: pagado('pendiente'),
    },
    propinas: { efectivo: enEfectivo, tarjeta: propinas - enEfectivo, total: propinas },
    medio: tiempos.length ? tiempos.reduce((suma, minutos) => suma + minutos) / tiempos.length : null,
    maximo: tiempos.length ? tiempos.reduce((mayor, minutos) => Math.max(mayor, minutos)) : null,
  };
}

export type FilaDeResumen = ReturnType<typeof totalesRepartos> & { nombre: string };

/** Whoever delivered for more money comes first. */
export const resumenPorRepartidor = (repartos: readonly Reparto[]): FilaDeResumen[] =>
  nombresRepartidores(repartos)
    .map((nombre) => ({ nombre, ...totalesRepartos(repartos.filter((uno) => repartidorDe(uno) === nombre)) }))
    .filter(({ pedidos }) => pedidos > 0)
    .sort((a, b) => b.total - a.total);

/**
 * Sixteen headings in the order of the cells in repartosACsv: a column added or moved here must be
 * moved there too.
 */
const CABECERAS = [
  ...['Pedido', 'Fecha', 'Hora', 'Estado', 'Origen', 'Repartidor', 'Cliente', 'Teléfono', 'Dirección'],
  ...['Total (€)', 'Propina (€)', 'Forma de pago', 'Pagado a las', 'Salida', 'Vuelta', 'Minutos fuera'],
];

const FECHA = new Intl.DateTimeFormat('es-ES');

/**
 * Amounts go without the euro sign, since the headings carry it. The test on hora keeps
 * horaDeServidor from being called without a time, as for an order not yet paid.
 */
export const repartosACsv = (repartos: readonly Reparto[]): string =>
  textoCsv([
    CABECERAS,
    ...repartos.map((reparto) => [
      numeroDePedido(reparto),
      FECHA.format(fechaServidor(reparto.created_at)),
      horaDeServidor(reparto.created_at),
      textoEstadoReparto(reparto),
      ORIGENES_PEDIDO[reparto.origen],
      reparto.repartidor_nombre,
      reparto.cliente?.nombre,
      reparto.cliente?.telefono,
      reparto.direccion,
      eurosSinSimbolo(reparto.total),
      eurosSinSimbolo(reparto.propina),
      textoFormaCobro(reparto),
      ...[reparto.pagado_at, reparto.hora_salida, reparto.hora_vuelta].map(
        (hora) => hora && horaDeServidor(hora),
      ),
      minutosFuera(reparto),
    ]),
  ]);
