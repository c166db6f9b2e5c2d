// The small blocks of the analytics: categories, channels, tables, customers and conclusions.
import { Lightbulb } from 'lucide-react';
import { formatoEuros } from '../../../comun/dinero.ts';
import { formatearValor } from '../../../comun/formatoInformes.ts';
import type { Analitica, CanalDeVenta } from '../../../comun/tipos/analitica.ts';
import { Barra } from '../../components/Graficos.tsx';
import { Insignia } from '../../components/Insignia.tsx';
import piezas from '../../estilos/piezas.module.css';
import estilos from './Analitica.module.css';
import { formatoNumero, formatoPorcentaje } from './formatos.ts';
import { Cifras, Panel } from './Panel.tsx';

/**
 * Given out by position and started again when they run out: with eight colours, the ninth
 * category (n = 8) gets 8 % 8 = 0, the first one.
 */
const COLORES_SERIE = [
  '#2f6fed',
  '#1a9c5b',
  '#e0393e',
  '#b4650a',
  '#7c3aed',
  '#0891b2',
  '#db2777',
  '#65a30d',
];

/** In percent: the smallest share still shows. */
const BARRA_MINIMA = 2;

/**
 * Only the bar is raised to the minimum, while the text keeps the true share: 0.4 draws a bar of 2
 * and reads "0,4%". The colour follows the place in the list, so a category can change colour when
 * the order does. `vacio` is false as soon as there is one category, and then the panel draws the
 * list. The name is the key of each row, so it must not repeat.
 */
export function PanelCategoriasAnalitica({ categorias }: Pick<Analitica, 'categorias'>) {
  return (
    <Panel titulo="Ventas por categoría" vacio={!categorias.length && 'No hay ventas en este periodo.'}>
      <ul className={estilos.categorias}>
        {categorias.map(({ nombre, ventas, pct }, n) => (
          <li key={nombre}>
            <span>{nombre}</span>
            <Barra pct={Math.max(pct, BARRA_MINIMA)} color={COLORES_SERIE[n % COLORES_SERIE.length]} />
            <b>{formatoEuros(ventas)}</b>
            <small className={piezas.nota}>{formatoPorcentaje(pct)}</small>
          </li>
        ))}
      </ul>
    </Panel>
  );
}

/**
 * Whether the block is empty is judged by the channels alone: without them the text takes the
 * place of the whole content, the list of origins included. Both lists have the same shape and
 * share `Canales`; only the first one asks for bars.
 */
export function PanelCanales({ canales, origenes }: Pick<Analitica, 'canales' | 'origenes'>) {
  return (
    <Panel titulo="Ventas por canal" vacio={!canales.length && 'No hay pedidos en este periodo.'}>
      <Canales canales={canales} conBarra />
      <h3>Ventas por origen</h3>
      <Canales canales={origenes} />
    </Panel>
  );
}

/**
 * Without `conBarra` the share is still written, just not drawn. The bar has the same minimum as
 * the categories: a channel with 0.5 % of the sales gets a bar of 2 and the text "0,5%". Names are
 * the keys, so they must be unique within one list.
 */
function Canales({ canales, conBarra }: { canales: CanalDeVenta[]; conBarra?: boolean }) {
  return (
    <ul className={estilos.canales}>
      {canales.map(({ nombre, ventas, pedidos, ticketMedio, pct }) => (
        <li key={nombre}>
          <span>{nombre}</span>
          <b>{formatoEuros(ventas)}</b>
          <small className={piezas.nota}>{formatoNumero(pedidos)} pedidos</small>
          <small className={piezas.nota}>{formatoEuros(ticketMedio)} ticket medio</small>
          {conBarra && <Barra pct={Math.max(pct, BARRA_MINIMA)} />}
          <small className={piezas.nota}>{formatoPorcentaje(pct)} de las ventas</small>
        </li>
      ))}
    </ul>
  );
}

/**
 * Mixes two kinds of figures: the occupation is that of this moment, while time and rotation are
 * approximations from how long the orders last. The badge and its hint are what tells the reader
 * so; keep them in step with the figures.
 */
export function PanelMesas({ mesas }: Pick<Analitica, 'mesas'>) {
  return (
    <Panel
      titulo="Mesas / Sala"
      mandos={
        <Insignia
          tono="acento"
          title="Ocupación en tiempo real; tiempo/rotación son aproximaciones a partir de la duración de los pedidos"
        >
          ocupación en vivo
        </Insignia>
      }
    >
      <Cifras
        cifras={[
          ['Ocupadas ahora', `${mesas.ocupadasAhora} / ${mesas.mesasTotales}`],
          ['Disponibles', mesas.disponiblesAhora],
          ['% ocupación', formatoPorcentaje(mesas.pctOcupacionAhora)],
          ['Ticket medio / mesa', formatoEuros(mesas.ticketMedioMesa)],
          ['Tiempo medio ocupación', formatearValor(mesas.tiempoMedioMin, 'min')],
          ['Rotación (pedidos/mesa)', mesas.rotacion.toFixed(1)],
        ]}
      />
    </Panel>
  );
}

/**
 * The counts go through as they come and the average is cut to one decimal, so 2.345 orders per
 * customer reads 2.3. There is no empty text: without customers the figures are drawn all the
 * same.
 */
export function PanelClientes({ clientes }: Pick<Analitica, 'clientes'>) {
  return (
    <Panel titulo="Clientes">
      <Cifras
        cifras={[
          ['Clientes nuevos', clientes.nuevos],
          ['Recurrentes', clientes.recurrentes],
          ['% recurrentes', formatoPorcentaje(clientes.pctRecurrentes)],
          ['Pedidos por cliente', clientes.pedidosPorCliente.toFixed(1)],
          ['Ticket medio', formatoEuros(clientes.ticketMedio)],
        ]}
      />
    </Panel>
  );
}

/**
 * The sentences come ready to be shown and each one is its own key, so two equal ones would clash.
 * The bulb is decoration and is hidden from screen readers.
 */
export function PanelInsights({ insights }: Pick<Analitica, 'insights'>) {
  return (
    <Panel
      titulo="Resumen del negocio"
      vacio={
        !insights.length && 'Todavía no hay suficientes datos en este periodo para generar conclusiones.'
      }
    >
      <ul className={estilos.frases}>
        {insights.map((frase) => (
          <li key={frase} className={piezas.fila}>
            <Lightbulb aria-hidden />
            {frase}
          </li>
        ))}
      </ul>
    </Panel>
  );
}
