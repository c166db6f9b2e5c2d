/*
 * Adds up a list of deliveries in two ways: a row of boxes for the whole list and a folding table
 * with a row per driver. Both take the rows they are given and leave the sums to resumenRepartos,
 * so they always describe the same list when handed the same rows. The payment forms come from
 * FORMAS, which gives boxes and columns the same order and titles.
 */
import { formatoEuros } from '../../../comun/dinero.ts';
import { pluralizar } from '../../../comun/textos.ts';
import type { FilaDeReparto } from '../../../comun/tipos/pedido.ts';
import { type Columna, Tabla } from '../../components/Tabla.tsx';
import { eurosSiHay } from './columnasRepartos.tsx';
import estilos from './Repartos.module.css';
import {
  duracion,
  type FilaDeResumen,
  FORMAS,
  FORMAS_COBRO_REPARTO,
  resumenPorRepartidor,
  totalesRepartos,
} from './resumenRepartos.ts';

interface PropsDeTotales {
  /**
   * Already filtered by the caller; nothing is filtered again here.
   */
  repartos: readonly FilaDeReparto[];
}

/**
 * The flag filtrados changes no figure. It only picks the note under the order count, and only
 * when no order was cancelled: with 2 cancelled the note is "+ 2 cancelados", filtered or not.
 */
export function TotalesDeRepartos({ repartos, filtrados }: PropsDeTotales & { filtrados: boolean }) {
  const { pedidos, cancelados, total, porPago, propinas } = totalesRepartos(repartos);
  // Each box is a title, a figure and a note. The title is also the React key, so no two boxes may
  // share one.
  const cajas = [
    [
      'Pedidos',
      pedidos,
      cancelados
        ? `+ ${pluralizar(cancelados, 'cancelado', 'cancelados')}`
        : filtrados
          ? 'filtrados'
          : 'todos',
    ],
    ['Importe', formatoEuros(total), 'sin propinas'],
    ...FORMAS.map((forma) => [
      FORMAS_COBRO_REPARTO[forma],
      formatoEuros(porPago[forma].importe),
      pluralizar(porPago[forma].cuenta, 'pedido', 'pedidos'),
    ]),
    [
      'Propinas',
      formatoEuros(propinas.total),
      `efectivo ${formatoEuros(propinas.efectivo)} · tarjeta ${formatoEuros(propinas.tarjeta)}`,
    ],
  ];
  return (
    <section className={estilos.totales} aria-label="Totales de lo que se ve">
      {cajas.map(([titulo, cifra, nota]) => (
        <p key={titulo}>
          <span>{titulo}</span> <b>{cifra}</b> <span className={estilos.nota}>{nota}</span>
        </p>
      ))}
    </section>
  );
}

/**
 * Builds a figure column whose title doubles as its id, so titles must differ within the table.
 */
const cifra = (titulo: string, celda: (fila: FilaDeResumen) => string | number): Columna<FilaDeResumen> => ({
  id: titulo,
  titulo,
  celda,
  cifra: true,
});

/**
 * The pending column prints a dash for zero, so that the amounts still owed stand out, whereas the
 * other payment forms print a zero amount. An empty name is the row of orders without a driver.
 */
const COLUMNAS: readonly Columna<FilaDeResumen>[] = [
  { id: 'nombre', titulo: 'Repartidor', celda: ({ nombre }) => nombre || 'Sin repartidor' },
  cifra('Repartos', ({ pedidos }) => pedidos),
  cifra('Importe', ({ total }) => formatoEuros(total)),
  ...FORMAS.map((forma) =>
    cifra(FORMAS_COBRO_REPARTO[forma], ({ porPago }) =>
      (forma === 'pendiente' ? eurosSiHay : formatoEuros)(porPago[forma].importe),
    ),
  ),
  cifra('Propinas', ({ propinas }) => eurosSiHay(propinas.total)),
  cifra('Tiempo medio fuera', ({ medio }) => duracion(medio)),
  cifra('El más lento', ({ maximo }) => duracion(maximo)),
];

/**
 * Renders nothing for an empty list instead of an empty fold. The count in the heading is of rows,
 * so the one without a driver is included. Rows are keyed by name, which therefore has to be
 * unique in the summary.
 */
export function PorRepartidor({ repartos }: PropsDeTotales) {
  const filas = resumenPorRepartidor(repartos);
  if (filas.length === 0) return null;
  return (
    <details className={estilos.resumen}>
      <summary>Por repartidor ({filas.length})</summary>
      <Tabla
        etiqueta="Por repartidor"
        className={estilos.lista}
        columnas={COLUMNAS}
        filas={filas}
        claveDeFila={({ nombre }) => nombre}
      />
    </details>
  );
}
