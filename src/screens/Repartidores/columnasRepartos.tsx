/*
 * Defines the columns of the deliveries table, each pairing a sort key with the cell to draw. Keys
 * keep the raw value while cells format it or fill a gap, so sorting does not depend on how a
 * value is printed. Status, driver, payment and time out come from the helpers in resumenRepartos.
 */
import { MapPin } from 'lucide-react';
import { formatoEuros } from '../../../comun/dinero.ts';
import { numeroDePedido } from '../../../comun/numeroDePedido.ts';
import { conPuntos } from '../../../comun/textos.ts';
import type { FilaDeReparto } from '../../../comun/tipos/pedido.ts';
import { Insignia } from '../../components/Insignia.tsx';
import type { Columna } from '../../components/Tabla.tsx';
import { diaYMes, fechaServidor, horaDeServidor } from '../../utils/fechas.ts';
import { Falta } from './PanelReparto.tsx';
import estilos from './Repartos.module.css';
import {
  duracion,
  estadoReparto,
  minutosFuera,
  repartidorDe,
  textoEstadoReparto,
  textoFormaCobro,
} from './resumenRepartos.ts';

/**
 * Keyed by what estadoReparto returns, not by the order's own estado. An undefined tone leaves the
 * badge without one.
 */
const TONOS_DE_ESTADO = {
  entregado: 'bien',
  en_reparto: 'enReparto',
  en_cocina: undefined,
  cancelado: 'mal',
} as const;
/**
 * Keyed by forma_cobro; both card forms share a tone.
 */
const TONOS_DE_PAGO = {
  efectivo: 'pagado',
  datafono: 'acento',
  tarjeta: 'acento',
  pendiente: undefined,
} as const;

/**
 * Serves as sort key and as cell, so customers are sorted by name and then by phone.
 */
const clienteDe = ({ cliente }: FilaDeReparto): string => conPuntos(cliente?.nombre, cliente?.telefono);

/**
 * Only zero becomes a dash. The summary by driver uses it too.
 */
export const eurosSiHay = (centimos: number): string => (centimos ? formatoEuros(centimos) : '—');

/**
 * Spread into the figure columns. The const assertion keeps 'desc' as a literal type, which a
 * plain string would lose.
 */
const CIFRA = { cifra: true, primero: 'desc' } as const;

/**
 * The ids matter outside this list: RepartosTab finds the sort key by id and starts on "fecha", so
 * renaming that one would leave its initial order without a key.
 */
export const COLUMNAS_REPARTOS: readonly Columna<FilaDeReparto>[] = [
  {
    id: 'numero',
    titulo: 'Nº',
    clave: numeroDePedido,
    // Its click is the row's: it is there for whoever has no finger to tap the row with.
    celda: (reparto) => (
      <button
        type="button"
        className={estilos.numero}
        aria-label={`Abrir el pedido ${numeroDePedido(reparto)}`}
      >
        {numeroDePedido(reparto)}
      </button>
    ),
  },
  {
    id: 'fecha',
    titulo: 'Fecha y hora',
    primero: 'desc',
    // A number of milliseconds, so rows sort by the moment itself and not by the text of the cell.
    clave: ({ created_at }) => fechaServidor(created_at).getTime(),
    celda: ({ created_at }) => `${diaYMes(fechaServidor(created_at))} ${horaDeServidor(created_at)}`,
  },
  {
    id: 'estado',
    titulo: 'Estado',
    clave: textoEstadoReparto,
    celda: (reparto) => (
      <Insignia tono={TONOS_DE_ESTADO[estadoReparto(reparto)]}>{textoEstadoReparto(reparto)}</Insignia>
    ),
  },
  {
    id: 'repartidor',
    titulo: 'Repartidor',
    clave: repartidorDe,
    // The key stays an empty text for orders without a driver; only the cell replaces it with
    // words. The driver filter relies on that same empty name.
    celda: (reparto) => repartidorDe(reparto) || <Falta>Sin asignar</Falta>,
  },
  { id: 'cliente', titulo: 'Cliente', clave: clienteDe, celda: (reparto) => clienteDe(reparto) || '—' },
  {
    id: 'direccion',
    titulo: 'Dirección',
    clave: ({ direccion }) => direccion,
    celda: ({ direccion }) =>
      direccion ? (
        <span className={estilos.direccion}>
          <MapPin aria-hidden />
          {direccion}
        </span>
      ) : (
        '—'
      ),
  },
  {
    id: 'total',
    titulo: 'Total',
    ...CIFRA,
    // Sorted as cents: 900 comes before 1000, whereas as text "10" would come before "9".
    clave: ({ total }) => total,
    celda: ({ total }) => formatoEuros(total),
  },
  {
    id: 'propina',
    titulo: 'Propina',
    ...CIFRA,
    clave: ({ propina }) => propina,
    // A zero tip shows a dash but still sorts as 0.
    celda: ({ propina }) => eurosSiHay(propina),
  },
  {
    id: 'pago',
    titulo: 'Pago',
    clave: textoFormaCobro,
    // The tone follows forma_cobro itself, while the text comes from textoFormaCobro, which is
    // also the sort key.
    celda: (reparto) => (
      <Insignia tono={TONOS_DE_PAGO[reparto.forma_cobro]}>{textoFormaCobro(reparto)}</Insignia>
    ),
  },
  {
    id: 'fuera',
    titulo: 'Fuera',
    ...CIFRA,
    clave: minutosFuera,
    // Formats the same minutes that the column sorts by, so the order holds even where two
    // durations read alike.
    celda: (reparto) => duracion(minutosFuera(reparto)),
  },
];
