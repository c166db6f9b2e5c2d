/*
 * Shows the sales analysis for a chosen period and comparison. The four choices are remembered
 * under their own keys and combined into filtros, which drives the query; its single answer is
 * then spread over the metrics, charts, tables and panels. The daily table also receives the
 * filters, and it reports its errors to the same banner as the query.
 */
import type { Analitica, FiltrosAnalitica } from '../../../comun/tipos/analitica.ts';
import { BandaDeError } from '../../components/BandaDeError.tsx';
import { BotonRefrescar } from '../../components/BotonRefrescar.tsx';
import { CamposDeDias } from '../../components/CamposDeDias.tsx';
import { SelectorTactil } from '../../components/SelectorTactil.tsx';
import { Vacio } from '../../components/Vacio.tsx';
import piezas from '../../estilos/piezas.module.css';
import { fechaHoy } from '../../utils/fechas.ts';
import { recordarEstado } from '../../utils/memoria.ts';
import { usarConsulta } from '../../utils/servidor/usarConsulta.ts';
import estilos from './Analitica.module.css';
import { GraficoDiasSemana, GraficoHoras, GraficoVentas } from './GraficosDeVentas.tsx';
import { Metricas } from './Metricas.tsx';
import { PanelCostes } from './PanelCostes.tsx';
import {
  PanelCanales,
  PanelCategoriasAnalitica,
  PanelClientes,
  PanelInsights,
  PanelMesas,
} from './Paneles.tsx';
import { TablaDiaria, TablaProductosAnalitica } from './Tablas.tsx';

/**
 * The values go into the request as they are and are also what is remembered. 'personalizado' has
 * a second role: it is compared below to decide whether the dates count, so renaming it here alone
 * would hide the date fields.
 */
const PERIODOS_ANALITICA = [
  { value: 'hoy', label: 'Hoy' },
  { value: 'ayer', label: 'Ayer' },
  { value: 'semana', label: 'Esta semana' },
  { value: 'semana_anterior', label: 'Semana anterior' },
  { value: 'mes', label: 'Este mes' },
  { value: 'mes_anterior', label: 'Mes anterior' },
  { value: 'ano', label: 'Este año' },
  { value: 'personalizado', label: 'Personalizado' },
];

const COMPARACIONES_ANALITICA = [
  { value: 'sin_comparacion', label: 'Sin comparación' },
  { value: 'anterior', label: 'Periodo anterior' },
  { value: 'ano_anterior', label: 'Mismo periodo año anterior' },
];

/** One answer brings all that it shows, and it is asked for only by a touch: the figures stay put while read. */
export function AnaliticaScreen() {
  // These keys identify the remembered choices. Changing one makes the screen start again from the
  // default given beside it.
  const [periodo, ponerPeriodo] = recordarEstado('analitica_periodo', 'semana');
  // fechaHoy is passed as a function, not called here, so the day is not worked out on every
  // render by this line.
  const [desde, ponerDesde] = recordarEstado('analitica_desde', fechaHoy);
  const [hasta, ponerHasta] = recordarEstado('analitica_hasta', fechaHoy);
  const [comparar, ponerComparar] = recordarEstado('analitica_comparar', 'anterior');
  const aMedida = periodo === 'personalizado';
  // Dates enter the filters only for a custom period, because spreading false adds nothing. With
  // periodo 'mes' and comparar 'anterior' the result is just those two fields, even though desde
  // and hasta still hold remembered days. Without this, old dates would travel with a period that
  // does not use them.
  const filtros = { periodo, ...(aMedida && { desde, hasta }), comparar };
  const { datos, cargando, error, cargar, ponerError } = usarConsulta(
    (api) => api.getAnalitica(filtros),
    filtros,
  );
  // The loading notice needs both a running query and no data. While a later query runs, any
  // figures still held in datos stay on the page instead of giving way to the notice, and only the
  // refresh button is disabled.
  return (
    <section className={piezas.columnaPantalla}>
      <header className={estilos.cabeza}>
        <h1>Analítica</h1>
        <SelectorTactil
          ariaLabel="Periodo"
          className={estilos.periodo}
          value={periodo}
          onChange={ponerPeriodo}
          opciones={PERIODOS_ANALITICA}
        />
        {aMedida && (
          <CamposDeDias
            valor={{ desde, hasta }}
            onChange={(dias) => {
              // The field hands over both ends of the range at once, but they are remembered under
              // separate keys, so each has to be stored.
              ponerDesde(dias.desde);
              ponerHasta(dias.hasta);
            }}
          />
        )}
        <SelectorTactil
          ariaLabel="Comparación"
          className={estilos.comparacion}
          value={comparar}
          onChange={ponerComparar}
          opciones={COMPARACIONES_ANALITICA}
        />
        <BotonRefrescar disabled={cargando} onClick={() => cargar('pedida')} />
      </header>
      <BandaDeError error={error} ponerError={ponerError} />
      {cargando && !datos && <Vacio cargando>Cargando analítica…</Vacio>}
      {datos && <Bloques analitica={datos} filtros={filtros} ponerError={ponerError} />}
    </section>
  );
}

/**
 * filtros goes with the answer because the daily table needs to know which selection its rows
 * belong to.
 */
interface PropsDeBloques {
  analitica: Analitica;
  filtros: FiltrosAnalitica;
  ponerError(texto: string): void;
}

/**
 * Mounted only once there is an answer, so the blocks inside need not deal with missing data. Most
 * take the whole answer by spread and pick their own fields; the daily table gets its rows by
 * name.
 */
function Bloques({ analitica, filtros, ponerError }: PropsDeBloques) {
  return (
    <div className={estilos.bloques}>
      <Metricas {...analitica} />
      <GraficoVentas {...analitica} />
      <div className={estilos.horasYDias}>
        <GraficoHoras {...analitica} />
        <GraficoDiasSemana {...analitica} />
      </div>
      <TablaProductosAnalitica {...analitica} />
      <div className={piezas.dos}>
        <PanelCategoriasAnalitica {...analitica} />
        <PanelCanales {...analitica} />
        <PanelMesas {...analitica} />
        <PanelClientes {...analitica} />
      </div>
      <PanelCostes {...analitica} />
      <PanelInsights {...analitica} />
      <TablaDiaria dias={analitica.tablaDetallada} filtros={filtros} ponerError={ponerError} />
    </div>
  );
}
