// The two tables that sort: the products and the days.
import { useState } from 'react';
import { formatoEuros } from '../../../comun/dinero.ts';
import type { Analitica, FiltrosAnalitica, ProductoVendido } from '../../../comun/tipos/analitica.ts';
import { BotonExportar } from '../../components/BotonExportar.tsx';
import { Grupo } from '../../components/Grupo.tsx';
import { Insignia } from '../../components/Insignia.tsx';
import { type Columna, Tabla } from '../../components/Tabla.tsx';
import { recordarEstado } from '../../utils/memoria.ts';
import type { ClaveDeOrden, Orden } from '../../utils/ordenarFilas.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { formatoNumero, formatoPorcentaje } from './formatos.ts';
import { deCifras, deTexto, Panel } from './Panel.tsx';

/**
 * Each value is also the id of a column in `COLUMNAS_PRODUCTOS`, because choosing a tab sorts by
 * the column of that name. Renaming one means renaming the other.
 */
const PESTANAS_PRODUCTOS = [
  { value: 'unidades', label: 'Más vendidos' },
  { value: 'ventas', label: 'Mayor facturación' },
  { value: 'margen', label: 'Mayor margen' },
];

/** Each sorts by the field that it is named after, largest first. */
const ordenables = <F extends object>(columnas: Columna<F>[]): Columna<F>[] =>
  columnas.map((columna) => ({
    ...columna,
    primero: 'desc',
    // The order is taken from the raw field and not from the text of the cell, so 1000 ranks above
    // 900 however they are written. The column id must therefore be the name of a field of the
    // row; the cast keeps the compiler from checking it here.
    clave: (fila): ClaveDeOrden => Reflect.get(fila, columna.id) as ClaveDeOrden,
  }));

/**
 * Built once for the module, as nothing in it depends on the props.
 */
const COLUMNAS_PRODUCTOS = ordenables<ProductoVendido>([
  deTexto('nombre', 'Producto'),
  deTexto('categoria', 'Categoría'),
  deCifras('unidades', 'Unidades', formatoNumero),
  deCifras('ventas', 'Ventas €'),
  deCifras('pctVentas', '% ventas', formatoPorcentaje),
  {
    ...deCifras('margen', 'Margen €'),
    // Replaces only the cell: the id is still 'margen', so the column sorts by the number and
    // ignores the badges. An estimated cost shows "est.", a real one from `costeGestion` shows
    // "Gestión", and any other real cost shows no badge.
    celda: ({ margen, costeReal, costeGestion }) => (
      <>
        {formatoEuros(margen)} {!costeReal && <Insignia>est.</Insignia>}
        {costeReal && costeGestion && <Insignia title="Coste de Gestión">Gestión</Insignia>}
      </>
    ),
  },
]);

/**
 * The ids are fields of the day's row, and 'fecha' is also the one that `TablaDiaria` starts
 * sorted by.
 */
const COLUMNAS_DETALLE_DIA = ordenables<Analitica['tablaDetallada'][number]>([
  deTexto('fecha', 'Fecha'),
  deCifras('pedidos', 'Pedidos', formatoNumero),
  deCifras('ventas', 'Ventas'),
  deCifras('ticketMedio', 'Ticket medio'),
  deCifras('coste', 'Coste producto'),
  deCifras('margen', 'Margen'),
  deCifras('foodCostPct', 'Food Cost %', formatoPorcentaje),
]);

/**
 * Keeps two states: the tab, which is remembered, and the order of the table, which starts from
 * that tab. Sorting by a heading changes only the order and leaves the tab as it was.
 */
export function TablaProductosAnalitica({ productos }: Pick<Analitica, 'productos'>) {
  const [pestana, ponerPestana] = recordarEstado('analitica_productos', 'unidades');
  const [orden, ordenar] = useState<Orden>({ columna: pestana, sentido: 'desc' });
  function elegir(columna: string) {
    // Both have to be set: the order reads the tab only on the first render, so changing the tab
    // alone would light it without sorting the table.
    ponerPestana(columna);
    ordenar({ columna, sentido: 'desc' });
  }
  return (
    <Panel
      titulo="Productos"
      mandos={
        <Grupo etiqueta="Qué productos" opciones={PESTANAS_PRODUCTOS} value={pestana} onChange={elegir} />
      }
      vacio={!productos.length && 'No se han vendido productos en este periodo.'}
    >
      <Tabla
        etiqueta="Productos"
        columnas={COLUMNAS_PRODUCTOS}
        filas={productos}
        primeras={10}
        claveDeFila={({ id }) => id}
        orden={orden}
        alOrdenar={ordenar}
      />
    </Panel>
  );
}

interface PropsDeDiaria {
  dias: Analitica['tablaDetallada'];
  filtros: FiltrosAnalitica;
  /**
   * Gets the text when the export fails; this block does not show it itself.
   */
  ponerError(texto: string): void;
}

/**
 * The CSV is asked of the server with the same filters, not built from the rows on screen, so the
 * order chosen in the table is not sent with it. The date is the key of each row, which needs one
 * row per day.
 */
export function TablaDiaria({ dias, filtros, ponerError }: PropsDeDiaria) {
  const [orden, ordenar] = useState<Orden>({ columna: 'fecha', sentido: 'desc' });
  return (
    <Panel
      titulo="Detalle por día"
      mandos={
        <BotonExportar pedir={() => clienteApi.getCsvAnalitica(filtros)} ponerError={ponerError}>
          Exportar CSV
        </BotonExportar>
      }
      vacio={!dias.length && 'No hay datos en este periodo.'}
    >
      <Tabla
        etiqueta="Detalle por día"
        columnas={COLUMNAS_DETALLE_DIA}
        filas={dias}
        claveDeFila={({ fecha }) => fecha}
        orden={orden}
        alOrdenar={ordenar}
      />
    </Panel>
  );
}
