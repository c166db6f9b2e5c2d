/*
 * Draws the cost block of the analytics from figures that arrive already worked out; here they are
 * only formatted and arranged. `estadoDatos` decides the badge: with real costs it names their
 * origin, otherwise it says how far they are estimated. The five summary figures are drawn in
 * every case, while the notice on unknown costs, the chart and the table by category appear only
 * when they have something to tell. `granularidad` does not change the figures, only how each
 * period is written and how many labels the chart is asked for.
 */
import { formatoEuros } from '../../../comun/dinero.ts';
import type { Analitica, CategoriaVendida } from '../../../comun/tipos/analitica.ts';
import { Banda } from '../../components/Banda.tsx';
import { Columnas } from '../../components/Graficos.tsx';
import { Insignia } from '../../components/Insignia.tsx';
import { Tabla } from '../../components/Tabla.tsx';
import estilos from './Analitica.module.css';
import { etiquetaPeriodoGrafico, formatoPorcentaje } from './formatos.ts';
import { Cifras, deCifras, deTexto, Panel } from './Panel.tsx';

/**
 * Read only when `estadoDatos` is not 'real', so that state has no entry here; a new state of the
 * data needs its text.
 */
const CALIDAD_COSTES = {
  parcial: 'Costes parcialmente estimados',
  estimado: 'Costes estimados (30% del precio)',
  sin_datos: 'Sin datos',
};

/**
 * Read only when the costs are real; with estimated costs the origin is not shown.
 */
const ORIGENES_COSTE = {
  manual: 'Costes reales',
  gestion: 'Coste de Gestión',
  mixto: 'Coste de Gestión + coste del producto',
};

/** It always says how much of the cost is an estimate. */
export function PanelCostes({ costes, granularidad }: Pick<Analitica, 'costes' | 'granularidad'>) {
  // `sinCoste` is looked at apart from `estadoDatos`: the notice depends only on its count of
  // lines being above zero.
  const { estadoDatos, sinCoste, evolucion, porCategoria } = costes;
  return (
    <Panel
      titulo="Costes"
      mandos={
        estadoDatos === 'real' ? (
          <Insignia tono="bien">{ORIGENES_COSTE[costes.origen]}</Insignia>
        ) : (
          <Insignia tono="ojo">{CALIDAD_COSTES[estadoDatos]}</Insignia>
        )
      }
    >
      <Cifras
        cifras={[
          ['Coste de producto', formatoEuros(costes.total)],
          ['Food Cost %', formatoPorcentaje(costes.foodCostPct)],
          [
            'Food Cost % s/ IVA',
            formatoPorcentaje(costes.foodCostSinIvaPct),
            'Coste (sin IVA) entre las ventas de las líneas sin IVA',
          ],
          ['Margen', formatoEuros(costes.margen)],
          ['Margen %', formatoPorcentaje(costes.margenPct)],
        ]}
      />
      {sinCoste.lineas > 0 && (
        <Banda tipo="ojo">
          {formatoPorcentaje(sinCoste.pctVentas)} de las ventas sin coste conocido ({sinCoste.lineas} de{' '}
          {sinCoste.lineasTotal} líneas): se estiman al 30% del precio.
        </Banda>
      )}
      {evolucion.length > 0 && (
        <>
          <Columnas
            etiqueta="Ventas y coste"
            rotulos={granularidad === 'semana' ? 8 : 16}
            columnas={evolucion.map(({ clave, ventas, coste }) => {
              // One label serves both the column and its hint, so the two cannot name a period
              // differently.
              const rotulo = etiquetaPeriodoGrafico(clave, granularidad);
              const pista = `${rotulo}: Ventas ${formatoEuros(ventas)} · Coste ${formatoEuros(coste)}`;
              // `valor` carries the sales and `parte` the cost, the same pair that the legend
              // below explains.
              return { valor: ventas, parte: coste, rotulo, pista };
            })}
          />
          <p className={estilos.leyenda}>
            <i className={estilos.deVentas} /> Ventas <i className={estilos.deCoste} /> Coste
          </p>
        </>
      )}
      {porCategoria.length > 0 && (
        <>
          <h3>Coste por categoría</h3>
          <Tabla<CategoriaVendida>
            etiqueta="Coste por categoría"
            columnas={[
              deTexto('nombre', 'Categoría'),
              deCifras('ventas', 'Ventas €'),
              deCifras('coste', 'Coste €'),
              deCifras('margen', 'Margen €'),
            ]}
            filas={porCategoria}
            claveDeFila={({ nombre }) => nombre}
          />
        </>
      )}
    </Panel>
  );
}
