/*
 * Draws a close-out report on the screen, one block per section in the order the report lists
 * them. cuerpoDe picks the data and columns of each section: the ones with amounts share
 * InformeVentasCierre, which handles tax and totals, while the cash check has its own table with
 * tills as columns. Nothing is fetched or kept here; the tax choice comes in beside the report, so
 * changing it only redraws.
 */
import { formatoEuros, formatoEurosConSigno } from '../../../../comun/dinero.ts';
import { conPuntos } from '../../../../comun/textos.ts';
import {
  type Anulada,
  type Arqueo,
  type InformeCierre as Informe,
  type IvaPorSeccion,
  type Seccion,
  TITULOS,
  type Valor,
} from '../../../../comun/tipos/informeCierre.ts';
import { Banda } from '../../../components/Banda.tsx';
import { type Columna, Tabla } from '../../../components/Tabla.tsx';
import piezas from '../../../estilos/piezas.module.css';
import { fechaHoraServidor, fechaLarga, horaDeServidor } from '../../../utils/fechas.ts';
import comunes from '../caja.module.css';
import { eurosONada, textoDiferencia } from '../textosCaja.ts';
import estilos from './informes.module.css';

const TIPOS_INFORME_CIERRE = {
  parcial: 'Informe parcial',
  global: 'Informe global',
  cierre: 'Cierre de caja',
};

/**
 * A section is shown with tax unless its entry in iva is exactly false, so a section without an
 * entry counts as included.
 */
export function InformeCierre({ informe, iva }: { informe: Informe; iva: IvaPorSeccion }) {
  const { modo, jornada, cajaNombre, cobrado, vendido, secciones } = informe;
  // The note on collected against sold amounts makes sense only beside sales, so a report with
  // just the cash check or the cancellations leaves it out.
  const conVentas = secciones.some((id) => id !== 'arqueo' && id !== 'anulaciones');
  return (
    <article className={estilos.informe}>
      <h2>
        {TIPOS_INFORME_CIERRE[modo]} · {fechaLarga(jornada)} <span className={piezas.nota}>{cajaNombre}</span>
      </h2>
      {conVentas && cobrado !== vendido && (
        <Banda tipo="nota">
          Cobrado {formatoEuros(cobrado)}; en cuentas cerradas {formatoEuros(vendido)}. La diferencia (
          {formatoEurosConSigno(cobrado - vendido)}) son cobros parciales de cuentas.
        </Banda>
      )}
      {secciones.map((id) => (
        <section key={id}>
          <h3>{TITULOS[id]}</h3>
          {cuerpoDe(id, informe, iva[id] !== false)}
        </section>
      ))}
    </article>
  );
}

/**
 * The id doubles as the name of the field to read, and the type makes sure that the row has a text
 * field so named.
 */
const texto = <C extends string>(id: C, titulo: string): Columna<Record<C, string>> => ({
  id,
  titulo,
  celda: (fila) => fila[id],
});

/**
 * The same id reads both the cell and the total in the foot, so the total must carry that field as
 * well as the rows.
 */
const cuenta = <C extends 'pedidos' | 'unidades'>(
  id: C,
  total: Record<C, number>,
): Columna<Record<C, number>> => ({
  id,
  titulo: id === 'pedidos' ? 'Pedidos' : 'Unidades',
  cifra: true,
  celda: (fila) => fila[id],
  pie: total[id],
});

/**
 * Each section's data may be absent; the && then yields nothing and only the heading above it
 * remains.
 */
function cuerpoDe(id: Seccion, informe: Informe, conIva: boolean) {
  const { arqueo, salones, tramos, articulos, familias, anulaciones } = informe;
  // NoInfer makes the row type come from datos alone, so columns that do not fit those rows are a
  // type error instead of widening the type.
  const ventas = <F extends Valor>(
    datos: Datos<F>,
    antes: Columna<NoInfer<F>>[],
    despues?: Columna<NoInfer<F>>[],
  ) => <InformeVentasCierre {...{ id, datos, conIva, antes, despues }} />;
  switch (id) {
    case 'arqueo':
      return arqueo && <InformeArqueo arqueo={arqueo} />;
    case 'salones':
      return salones && ventas(salones, [texto('zona', 'Zona'), cuenta('pedidos', salones.total)]);
    case 'tramos':
      return tramos && ventas(tramos, [texto('tramo', 'Tramo'), cuenta('pedidos', tramos.total)]);
    case 'articulos':
      return (
        articulos &&
        ventas(articulos, [
          texto('articulo', 'Artículo'),
          texto('familia', 'Familia'),
          cuenta('unidades', articulos.total),
        ])
      );
    case 'familias':
      return familias && ventas(familias, [texto('familia', 'Familia'), cuenta('unidades', familias.total)]);
    case 'anulaciones':
      return (
        anulaciones && ventas(anulaciones, [...DE_ANULADA, cuenta('unidades', anulaciones.total)], [QUIEN])
      );
  }
}

/**
 * Must stay below texto, a const that is called here while the module loads.
 */
const DE_ANULADA: Columna<Anulada>[] = [
  { id: 'hora', titulo: 'Hora', celda: ({ fecha }) => horaDeServidor(fecha) },
  { id: 'que', titulo: 'Qué', celda: ({ tipo, cobrado }) => (cobrado ? `${tipo} (ya cobrado)` : tipo) },
  { id: 'pedido', titulo: 'Pedido', cifra: true, celda: ({ pedido }) => pedido ?? '—' },
  texto('articulo', 'Artículo'),
];

/**
 * Apart from the others because it goes to the right of the amount.
 */
const QUIEN: Columna<Anulada> = {
  id: 'quien',
  titulo: 'Quién',
  // Uses || because joining two missing names may give an empty text, which ?? would let through.
  celda: ({ quien, equipo }) => conPuntos(quien, equipo) || '—',
};

/**
 * The total holds the same pair of amounts as a row, with and without tax, so both go through one
 * formatter.
 */
interface Datos<F> {
  filas: F[];
  total: Valor;
}

interface PropsDeVentas<F> {
  id: Seccion;
  datos: Datos<F>;
  conIva: boolean;
  /** The columns at each side of the amount. */
  antes: Columna<F>[];
  despues?: Columna<F>[];
}

/**
 * The amount column is built here and placed between antes and despues. The first column has its
 * foot replaced by "Total", so antes should begin with a text column, not with one that carries
 * its own sum.
 */
function InformeVentasCierre<F extends Valor>({ id, datos, conIva, antes, despues = [] }: PropsDeVentas<F>) {
  const { filas, total } = datos;
  if (!filas.length) return <p>{id === 'anulaciones' ? 'Sin anulaciones.' : 'Sin ventas.'}</p>;
  // One choice for cells and foot keeps them in the same terms. For importe 1100 and base 1000
  // without tax, the foot shows 10,00 € and the note below gives 1,00 € of tax and 11,00 € in all.
  const valor = ({ importe, base }: Valor) => formatoEuros(conIva ? importe : base);
  const importe = {
    id: 'importe',
    titulo: conIva ? 'Importe' : 'Sin IVA',
    cifra: true,
    celda: valor,
    pie: valor(total),
  };
  return (
    <>
      <Tabla<F>
        etiqueta={TITULOS[id]}
        className={comunes.tabla}
        columnas={[...antes, importe, ...despues].map((columna, n) =>
          n ? columna : { ...columna, pie: 'Total' },
        )}
        filas={filas}
        claveDeFila={(_, posicion) => posicion}
      />
      {!conIva && (
        <p className={piezas.nota}>
          IVA: {formatoEuros(total.importe - total.base)} · Total con IVA: {formatoEuros(total.importe)}
        </p>
      )}
    </>
  );
}

/**
 * A row of the cash check: its label and the function that reads its value from a till. The table
 * is turned on its side, with concepts down and tills across.
 */
type LineaDeArqueo = [titulo: string, de: (caja: Arqueo['cajas'][number]) => string | number];

/**
 * The labels are also the row keys, so no two may be equal. Figures that exist only after a count
 * show a dash while the till is not closed.
 */
const LINEAS_DE_ARQUEO: LineaDeArqueo[] = [
  [
    'Estado',
    (caja) => (caja.estado === 'cerrada' ? `Cerrada ${fechaHoraServidor(caja.hasta)}` : 'Sin cerrar'),
  ],
  ['Desde', (caja) => fechaHoraServidor(caja.desde)],
  ['Pedidos de día', (caja) => caja.pedidos_dia ?? '—'],
  ['Pedidos de noche', (caja) => caja.pedidos_noche ?? '—'],
  ['Ventas en efectivo', (caja) => formatoEuros(caja.efectivo)],
  ['Ventas con tarjeta', (caja) => formatoEuros(caja.tarjeta)],
  ['Total ventas', (caja) => formatoEuros(caja.total)],
  ['Fondo inicial', (caja) => formatoEuros(caja.fondo)],
  ['Entradas', (caja) => formatoEuros(caja.entradas)],
  ['Salidas', (caja) => formatoEuros(caja.salidas)],
  ['Debería haber', (caja) => formatoEuros(caja.esperado)],
  ['Contado', (caja) => (caja.estado === 'cerrada' ? formatoEuros(caja.contado) : '—')],
  ['Diferencia', (caja) => (caja.estado === 'cerrada' ? textoDiferencia(caja.descuadre) : '—')],
  ['Cambio para abrir', (caja) => (caja.estado === 'cerrada' ? eurosONada(caja.cambio_apertura) : '—')],
  ['Retirado en billetes', (caja) => (caja.estado === 'cerrada' ? eurosONada(caja.retirado) : '—')],
];

/** A column for each close-out and each open till. */
function InformeArqueo({ arqueo }: { arqueo: Arqueo }) {
  // Without tills the table would have labels and no figures, so a sentence takes its place.
  if (!arqueo.cajas.length) return <p>Sin movimientos.</p>;
  // The position is the id because one till can appear once for each of its close-outs, under the
  // same name.
  const deCajas = arqueo.cajas.map(
    (caja, n): Columna<LineaDeArqueo> => ({
      id: String(n),
      titulo: caja.estado === 'cerrada' ? `${caja.nombre} · cierre ${caja.cierre}` : caja.nombre,
      cifra: true,
      // The row brings the function and the column brings the till; the cell is where they meet.
      celda: ([, de]) => de(caja),
    }),
  );
  return (
    <Tabla
      etiqueta="Arqueo"
      className={comunes.tabla}
      columnas={[{ id: 'linea', titulo: 'Arqueo', celda: ([titulo]) => titulo }, ...deCajas]}
      filas={LINEAS_DE_ARQUEO}
      claveDeFila={([titulo]) => titulo}
    />
  );
}
