// The board's tabs and columns: which orders each one holds.
import type { Cocina } from '../../../../comun/tipos/cocina.ts';
import type { EstadoPedido, PedidoListado } from '../../../../comun/tipos/pedido.ts';
import { ESTADOS_PRE_SALIDA } from '../../../../comun/tipos/reparto.ts';
import { fechaIso, fechaServidor } from '../../../utils/fechas.ts';

export interface Columna {
  /** The state that it shows, and the one that a card dropped on it is given. */
  estado: 'pendiente' | 'listo' | 'en_reparto' | 'entregado';
  titulo: string;
  /** Its share of the width. */
  peso: number;
}

export interface Pestana {
  id: string;
  titulo: string;
  coincide(pedido: PedidoListado): boolean;
  columnas: readonly Columna[];
  /** Set on the tab of a kitchen. */
  cocina?: number;
  /** Its cook works from the screen alone. */
  sinImpresora?: boolean;
}

type CocinaDeTablero = Pick<Cocina, 'id' | 'nombre' | 'impresora'>;

export const COCINAS_POR_DEFECTO: readonly CocinaDeTablero[] = [
  { id: 1, nombre: 'Cocina 1', impresora: '' },
  { id: 2, nombre: 'Cocina 2', impresora: '' },
];

const columna = (estado: Columna['estado'], titulo: string, peso: number): Columna => ({
  estado,
  titulo,
  peso,
});
const pendiente = (peso: number) => columna('pendiente', 'Pendiente', peso);
const enReparto = (peso: number) => columna('en_reparto', 'En reparto', peso);
const FINALIZADO = columna('entregado', 'Finalizado', 1);

export const PESTANA_LOCAL: Pestana = {
  id: 'mesas',
  titulo: 'Local',
  coincide: ({ tipo }) => tipo === 'mesa',
  columnas: [pendiente(2), FINALIZADO],
};

const PESTANAS_FIJAS: readonly Pestana[] = [
  PESTANA_LOCAL,
  {
    id: 'domicilio',
    titulo: 'Domicilio',
    coincide: ({ tipo }) => tipo === 'delivery',
    columnas: [pendiente(2), enReparto(1.3), FINALIZADO],
  },
  {
    id: 'recogida',
    titulo: 'Recogida',
    coincide: ({ tipo }) => tipo === 'recogida',
    columnas: [pendiente(1.5), columna('listo', 'Preparado', 1.5), FINALIZADO],
  },
  {
    id: 'repartidores',
    titulo: 'Repartidores',
    coincide: ({ tipo, estado }) => tipo === 'delivery' && estado === 'en_reparto',
    columnas: [enReparto(1)],
  },
  {
    id: 'repartos',
    titulo: 'Repartos',
    coincide: ({ tipo, estado, estado_pago }) =>
      tipo === 'delivery' && estado === 'entregado' && estado_pago !== 'pagado',
    columnas: [FINALIZADO],
  },
  {
    id: 'web',
    titulo: 'Web',
    coincide: ({ origen }) => origen === 'web',
    columnas: [pendiente(1.5), enReparto(1.5), FINALIZADO],
  },
  {
    id: 'kiosko',
    titulo: 'Kiosko',
    coincide: ({ origen }) => origen === 'kiosko',
    columnas: [
      columna('pendiente', 'Pendiente de pago en efectivo', 1.5),
      columna('en_reparto', 'Pendiente', 1.5),
      FINALIZADO,
    ],
  },
];

/** Every tab there can be, in the default order. */
export const pestanasDe = (cocinas: readonly CocinaDeTablero[]): Pestana[] => [
  ...PESTANAS_FIJAS,
  ...cocinas.map(
    ({ id, nombre, impresora }): Pestana => ({
      id: `cocina${id}`,
      titulo: nombre,
      cocina: id,
      // Until they are read, nobody knows which ones print.
      sinImpresora: !impresora && cocinas !== COCINAS_POR_DEFECTO,
      coincide: (pedido) => !pedido.cocina_retenida && pedido.cocinas.includes(id),
      columnas: [pendiente(2), columna('listo', 'Listo', 1.3), FINALIZADO],
    }),
  ),
];

/** The two tabs of the drivers show neither the board's sums nor its choice of view. */
export const esDeReparto = ({ id }: Pestana): boolean => id === 'repartidores' || id === 'repartos';

export function columnaDeEstado(estado: EstadoPedido, { id, cocina }: Pestana): Columna['estado'] {
  if (estado === 'entregado') return estado;
  if (estado === 'en_reparto') return cocina ? 'listo' : estado;
  return estado === 'listo' && (cocina || id === 'recogida') ? estado : 'pendiente';
}

/** An order on the street is its driver's: no kitchen ends it. */
export const puedePasar = (
  { tipo, estado }: Pick<PedidoListado, 'tipo' | 'estado'>,
  destino: Columna['estado'],
  { cocina }: Pestana,
): boolean => {
  if (destino === 'en_reparto') return tipo === 'delivery' && ESTADOS_PRE_SALIDA.includes(estado);
  return estado !== 'cancelado' && !(cocina && estado === 'en_reparto' && destino === 'entregado');
};

/** `hoy` is the local day, "YYYY-MM-DD". */
export const esDeHoy = ({ created_at }: PedidoListado, hoy: string): boolean =>
  fechaIso(fechaServidor(created_at)) === hoy;

/** What was finished and paid on earlier days is on the board, but nobody counts it. */
export const cuentaEnPestana = (pedido: PedidoListado, hoy: string): boolean =>
  pedido.estado !== 'entregado' || pedido.estado_pago !== 'pagado' || esDeHoy(pedido, hoy);

/** Those that `orden` names come first; the others follow as they were. */
export function ordenarPestanas(pestanas: readonly Pestana[], orden: readonly string[]): Pestana[] {
  const sitio = ({ id }: Pestana) => (orden.includes(id) ? orden.indexOf(id) : orden.length);
  return pestanas.toSorted((a, b) => sitio(a) - sitio(b));
}
