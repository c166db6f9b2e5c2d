/*
 * Turns a report table into a section with an optional chart, the rows and a footer of totals.
 * Each report column first becomes a plain Tabla column; a second pass then puts the tax of a rate
 * under its base, and the delete column is added last. The chart draws from the same rows and
 * picks its form by their number.
 */
import { Trash2 } from 'lucide-react';
import type { ReactNode } from 'react';
import { celdasDeTotales, esColumnaDeCifras, formatearValor } from '../../../comun/formatoInformes.ts';
import type { FilaDeInforme, GraficoDeInforme, TablaDeInforme } from '../../../comun/tipos/informe.ts';
import { Boton } from '../../components/Boton.tsx';
import { Barra, Columnas } from '../../components/Graficos.tsx';
import { type Columna, Tabla } from '../../components/Tabla.tsx';
import { clases } from '../../utils/clases.ts';
import estilos from './HojaInforme.module.css';

const MAX_BARRAS_TUMBADAS = 14;

interface PropsDeTabla {
  tabla: TablaDeInforme;
  alBorrar?(fila: FilaDeInforme): Promise<void>;
}

export function TablaInforme({ tabla, alBorrar }: PropsDeTabla) {
  const { titulo, filas, grafico } = tabla;
  // Matched to the columns by position. Without totals or without rows the list is empty, so each
  // pie is undefined.
  const totales = tabla.totales && filas.length ? celdasDeTotales(tabla) : [];
  // The no-break space keeps the percent sign with the word before it, and the soft hyphen gives a
  // long title a place to break.
  const sueltas = tabla.columnas.map(
    (columna, n): Columna<FilaDeInforme> => ({
      id: columna.clave,
      titulo: columna.titulo.replace(' %', '\u00a0%').replace('Rectificativas', 'Rectifi\u00adcativas'),
      cifra: esColumnaDeCifras(columna),
      celda: (fila) => sinPartir(formatearValor(fila[columna.clave], columna.tipo, fila)),
      pie: totales[n],
    }),
  );
  // conSuCuota needs the index and the whole array that map passes, and it reads the neighbour
  // from sueltas, where nothing has been joined yet.
  const columnas = sueltas.map(conSuCuota);
  if (alBorrar) {
    columnas.push({
      id: 'borrar',
      titulo: '',
      cifra: true,
      celda: (fila) => (
        <Boton tono="quita" icono={Trash2} onClick={() => alBorrar(fila)}>
          Borrar
        </Boton>
      ),
    });
  }
  return (
    <SeccionHoja titulo={titulo}>
      {grafico && filas.length > 0 && <GraficoInforme tabla={tabla} grafico={grafico} />}
      <Tabla
        etiqueta={titulo}
        className={clases(estilos.tabla, alBorrar && estilos.conBorrar)}
        columnas={columnas}
        filas={filas}
        claveDeFila={({ id }, posicion) => id ?? posicion}
        vacia="Sin datos en este periodo."
      />
    </SeccionHoja>
  );
}

/** On a wide sheet the VAT of a rate stands under its base: each in a column of its own, they fit on paper only. */
function conSuCuota(
  columna: Columna<FilaDeInforme>,
  n: number,
  todas: readonly Columna<FilaDeInforme>[],
): Columna<FilaDeInforme> {
  // The rate within a column's id: base10 and cuota10 both give 10, baseOtros gives Otros, and an
  // id of another form gives undefined.
  const tipo = (id = '') => /^(?:base|cuota)(\d+|Otros)$/.exec(id)?.[1];
  if (!tipo(columna.id)) return columna;
  // The tax keeps its own column under a class of its own and, when paired, is also drawn beneath
  // its base, so it stands in the markup twice.
  if (columna.id.startsWith('cuota')) return { ...columna, className: estilos.cuota };
  // Only the very next column can be the partner: base10 before cuota10 is joined, base10 before
  // base21 stays as it is.
  const cuota = todas[n + 1];
  if (!cuota || tipo(cuota.id) !== tipo(columna.id)) return columna;
  const debajo = (base: ReactNode, suya: ReactNode) => (
    <>
      {base}
      <span className={estilos.suCuota}>{suya}</span>
    </>
  );
  return {
    ...columna,
    titulo: debajo(columna.titulo, cuota.titulo),
    celda: (fila) => debajo(columna.celda(fila), cuota.celda(fila)),
    pie: columna.pie && debajo(columna.pie, cuota.pie),
  };
}

/** A line may break at a hyphen, but not inside «A-2026-00012». */
const sinPartir = (texto: string): ReactNode =>
  /^\S+-\d+$/.test(texto) ? <span className={estilos.junto}>{texto}</span> : texto;

/**
 * Also frames the summary in HojaInforme, so a change here shows there too.
 */
export function SeccionHoja({ titulo, children }: { titulo: string; children: ReactNode }) {
  return (
    <section className={estilos.seccion}>
      <h2>{titulo}</h2>
      <div className={estilos.caja}>{children}</div>
    </section>
  );
}

function GraficoInforme({ tabla, grafico }: { tabla: TablaDeInforme; grafico: GraficoDeInforme }) {
  const tipoDeRotulo = tabla.columnas.find(({ clave }) => clave === grafico.etiqueta)?.tipo ?? 'texto';
  // Bars go by size without sign, and a value that is not a number counts as 0; the text is
  // formatted from the original value.
  const barras = tabla.filas.map((fila) => {
    const rotulo = formatearValor(fila[grafico.etiqueta], tipoDeRotulo);
    const texto = formatearValor(fila[grafico.valor], grafico.tipo);
    return { rotulo, texto, valor: Math.abs(Number(fila[grafico.valor])) || 0, pista: `${rotulo}: ${texto}` };
  });
  // 14 rows still lie as bars; from 15 on they stand as columns.
  if (barras.length > MAX_BARRAS_TUMBADAS) {
    return (
      <div className={estilos.columnas}>
        <Columnas etiqueta={tabla.titulo} columnas={barras} rotulos={6} />
      </div>
    );
  }
  // The largest value fills its bar: 200 and -50 give 100 % and 25 %. The floor of 1 avoids
  // dividing by zero when all of them are 0.
  const escala = Math.max(...barras.map(({ valor }) => valor), 1);
  return (
    <div className={estilos.barras} role="img" aria-label={tabla.titulo}>
      {barras.map(({ rotulo, valor, texto }) => (
        <div key={rotulo}>
          <span>{rotulo}</span>
          <Barra pct={(valor / escala) * 100} />
          <b>{texto}</b>
        </div>
      ))}
    </div>
  );
}
