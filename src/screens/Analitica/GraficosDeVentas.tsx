// The sales over time: along the period, by hour and by weekday.
import { useState } from 'react';
import { horaEnPunto } from '../../../comun/dias.ts';
import { formatoEuros } from '../../../comun/dinero.ts';
import type { Analitica, VentasYPedidos } from '../../../comun/tipos/analitica.ts';
import { Columnas, Eje, usarMarca } from '../../components/Graficos.tsx';
import { Grupo } from '../../components/Grupo.tsx';
import { Plegable } from '../../components/Plegable.tsx';
import { Tabla } from '../../components/Tabla.tsx';
import estilos from './Analitica.module.css';
import { etiquetaPeriodoGrafico, formatoNumero, formatoSerie, type Serie } from './formatos.ts';
import {
  ALTO_GRAFICO,
  ANCHO_GRAFICO,
  MARGEN,
  puntoMasCercano,
  puntosGrafico,
  SUELO,
  trazoArea,
  trazoLinea,
} from './geometria.ts';
import { deCifras, deTexto, Panel } from './Panel.tsx';

/**
 * Each value is also the name of a field in the data, so tramo[serie] reads the chosen figure
 * directly. Only the label for orders varies between charts.
 */
const series = (pedidos: string): { value: Serie; label: string }[] => [
  { value: 'ventas', label: 'Ventas €' },
  { value: 'pedidos', label: pedidos },
  { value: 'ticketMedio', label: 'Ticket medio' },
];

const SERIES_EVOLUCION = series('Nº pedidos');
const SERIES_HORAS = series('Pedidos');

const SIN_PEDIDOS = 'No hay pedidos en este periodo.';

/**
 * Turns each stretch into a value of the chosen series, then into a point of the drawing, and
 * keeps one point marked. valores, puntos and tramos share the same index, so a marked position
 * gives both the coordinates and the figures; filtering one alone would break that match.
 */
export function GraficoVentas({ evolucion, granularidad }: Pick<Analitica, 'evolucion' | 'granularidad'>) {
  const [serie, ponerSerie] = useState<Serie>('ventas');
  const tramos = evolucion.map((tramo) => ({
    ...tramo,
    rotulo: etiquetaPeriodoGrafico(tramo.clave, granularidad),
  }));
  const valores = tramos.map((tramo) => tramo[serie]);
  const puntos = puntosGrafico(valores);
  // The pointer position comes as a fraction of the width and is scaled to drawing units: 0.5
  // becomes half of ANCHO_GRAFICO. The mark can outlive the data it was made on: with 20 marked
  // and only 7 points left, the check below drops it and the highest point is used.
  const { marca, punteros } = usarMarca((parte) => puntoMasCercano(puntos, parte * ANCHO_GRAFICO));
  // Until one is pointed at, the highest point gives the chart its scale.
  const marcada = marca !== null && marca < puntos.length ? marca : valores.indexOf(Math.max(...valores));
  // With values 40, 90, 90 the default is index 1, the first of the highest. With no stretches,
  // Math.max gives -Infinity and indexOf gives -1, so both are undefined; the chart is then
  // skipped and the panel gets its empty text.
  const [punto, tramo] = [puntos[marcada], tramos[marcada]];
  // The SVG is stretched to its box without keeping proportions, which would deform any text
  // inside it. The figure is therefore an HTML label laid over it, placed by turning the point's
  // coordinates into percentages of the drawing's width and height.
  return (
    <Panel
      titulo="Evolución de ventas"
      mandos={
        tramo && (
          <Grupo<Serie> etiqueta="Serie" opciones={SERIES_EVOLUCION} value={serie} onChange={ponerSerie} />
        )
      }
      vacio={!tramo && 'No hay datos en este periodo.'}
    >
      {punto && tramo && (
        <div className={estilos.linea}>
          <div {...punteros}>
            <svg
              viewBox={`0 0 ${ANCHO_GRAFICO} ${ALTO_GRAFICO}`}
              preserveAspectRatio="none"
              role="img"
              aria-label="Evolución de ventas"
            >
              <path className={estilos.area} d={trazoArea(puntos)} />
              <path className={estilos.suelo} d={`M ${MARGEN} ${SUELO} H ${ANCHO_GRAFICO - MARGEN}`} />
              <path className={estilos.trazo} d={trazoLinea(puntos)} />
              <path className={estilos.guia} d={`M ${punto.x} ${MARGEN} V ${SUELO}`} />
              <path className={estilos.punto} d={`M ${punto.x} ${punto.y} h 0.01`} />
            </svg>
            <span
              className={estilos.dato}
              style={{
                left: `${(punto.x / ANCHO_GRAFICO) * 100}%`,
                top: `${(punto.y / ALTO_GRAFICO) * 100}%`,
              }}
            >
              <b>{formatoSerie(tramo[serie], serie)}</b>
              {tramo.rotulo}
            </span>
          </div>
          <Eje
            marcas={puntos.map(({ x }, n) => ({ x: x / ANCHO_GRAFICO, rotulo: tramos[n]?.rotulo }))}
            caben={granularidad === 'semana' ? 8 : 16}
            marcada={marcada}
          />
        </div>
      )}
      <p className={estilos.leyenda}>
        <i /> {SERIES_EVOLUCION.find(({ value }) => value === serie)?.label}
      </p>
      <CifrasDeGrafico primera="Periodo" filas={tramos} />
    </Panel>
  );
}

/**
 * The selector changes the height of the columns and their hints, but not the peak hour, which is
 * judged by sales whichever series is shown.
 */
export function GraficoHoras({ ventasPorHora }: Pick<Analitica, 'ventasPorHora'>) {
  const [serie, ponerSerie] = useState<Serie>('ventas');
  const maximo = Math.max(...ventasPorHora.map(({ ventas }) => ventas));
  // Requiring sales above zero avoids naming a peak when every hour is at 0. For 0, 120, 120 it
  // picks the second hour, the first to reach the maximum. find returns the very object from the
  // array, which is why the columns can compare it by identity.
  const punta = ventasPorHora.find(({ ventas }) => ventas > 0 && ventas === maximo);
  // Hours without orders are left out of the table of figures, while the chart keeps them so that
  // its time axis has no gaps. An empty result also marks the panel as empty.
  const conPedidos = ventasPorHora.filter(({ pedidos }) => pedidos);
  return (
    <Panel
      titulo="Ventas por hora"
      mandos={<Grupo<Serie> etiqueta="Serie" opciones={SERIES_HORAS} value={serie} onChange={ponerSerie} />}
      vacio={!conPedidos.length && SIN_PEDIDOS}
    >
      <Columnas
        etiqueta="Ventas por hora"
        rotulos={12}
        columnas={ventasPorHora.map((tramo) => ({
          valor: tramo[serie],
          rotulo: tramo.hora,
          pista: `${horaEnPunto(tramo.hora)} — ${formatoSerie(tramo[serie], serie)}`,
          destacada: tramo === punta,
        }))}
      />
      {punta && (
        <p>
          Hora punta: <b>{horaEnPunto(punta.hora)}</b>
        </p>
      )}
      <CifrasDeGrafico
        primera="Hora"
        filas={conPedidos.map((tramo) => ({ ...tramo, rotulo: horaEnPunto(tramo.hora) }))}
      />
    </Panel>
  );
}

/**
 * Has no series selector: the height is always sales, and orders appear only in the hint. The
 * panel counts as empty when no day has orders, which also holds for an empty list, since every is
 * true there. Names are cut to three letters under the columns, so "lunes" reads "lun".
 */
export function GraficoDiasSemana({ diaSemana }: Pick<Analitica, 'diaSemana'>) {
  return (
    <Panel
      titulo="Rendimiento por día de la semana"
      vacio={diaSemana.every(({ pedidos }) => !pedidos) && SIN_PEDIDOS}
    >
      <Columnas
        etiqueta="Rendimiento por día de la semana"
        rotulos={7}
        columnas={diaSemana.map(({ nombre, ventas, pedidos }) => ({
          valor: ventas,
          pista: `${nombre}: ${formatoEuros(ventas)} · ${formatoNumero(pedidos)} pedidos`,
          rotulo: (
            <>
              <b>{nombre.slice(0, 3)}</b>
              <span className={estilos.importe}>{formatoEuros(ventas)}</span>
            </>
          ),
        }))}
      />
    </Panel>
  );
}

/**
 * Gives the charts' figures as a table that can be unfolded, with all three series at once
 * whatever the chart is showing.
 */
function CifrasDeGrafico({
  primera,
  filas,
}: {
  primera: string;
  /**
   * rotulo is both the first column and the row key, so the labels within one table must be
   * distinct.
   */
  filas: (VentasYPedidos & { rotulo: string })[];
}) {
  return (
    <Plegable titulo="Ver las cifras">
      <Tabla<(typeof filas)[number]>
        etiqueta="Cifras del gráfico"
        columnas={[
          deTexto('rotulo', primera),
          deCifras('ventas', 'Ventas €'),
          deCifras('pedidos', 'Pedidos', formatoNumero),
          deCifras('ticketMedio', 'Ticket medio'),
        ]}
        filas={filas}
        claveDeFila={({ rotulo }) => rotulo}
      />
    </Plegable>
  );
}
