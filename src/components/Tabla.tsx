import { ArrowDown, ArrowUp, ChevronsUpDown } from 'lucide-react';
import { type Key, type ReactNode, useState } from 'react';
import { clases } from '../utils/clases.ts';
import { alTocarColumna, type ClaveDeOrden, type Orden, ordenarFilas } from '../utils/ordenarFilas.ts';
import { type MasFilas, usarTandas } from '../utils/usarTandas.ts';
import { Boton } from './Boton.tsx';
import estilos from './Tabla.module.css';

export interface Columna<F> {
  id: string;
  titulo: ReactNode;
  celda(fila: F): ReactNode;
  /** With it the head sorts. */
  clave?(fila: F): ClaveDeOrden;
  /** Direction of the first tap; rising when absent. */
  primero?: Orden['sentido'];
  /** Figures stand at the right. */
  cifra?: boolean;
  className?: string;
  /** The column's cell in the line of totals. */
  pie?: ReactNode;
}

interface PropsDeTabla<F> {
  etiqueta: string;
  columnas: readonly Columna<F>[];
  filas: readonly F[];
  claveDeFila(fila: F, posicion: number): Key;
  /** The first order; with `alOrdenar`, the one in force, which the caller keeps. */
  orden?: Orden | null;
  alOrdenar?(orden: Orden): void;
  claseDeFila?(fila: F): string | false | undefined;
  /** A shortcut only: the row also needs a button that does the same. */
  alTocarFila?(fila: F): void;
  /** What the one line of a table without rows says. */
  vacia?: ReactNode;
  /** Only so many rows, the first ones of the order in force. */
  primeras?: number;
  /** How many rows show before «Mostrar más», where rows are slow to draw. */
  primeraTanda?: number;
  /** For a list whose rows the server gives in parts. */
  mas?: MasFilas;
  className?: string;
}

/** Rows under heads that stay while the surrounding block scrolls, and that sort by a tap. */
export function Tabla<F>({ columnas, filas, alOrdenar, alTocarFila, ...props }: PropsDeTabla<F>) {
  const [propio, ponerPropio] = useState(props.orden ?? null);
  const orden = alOrdenar ? (props.orden ?? null) : propio;
  const claveDe = columnas.find(({ id }) => id === orden?.columna)?.clave;
  const ordenadas = orden && claveDe ? ordenarFilas(filas, claveDe, orden.sentido) : filas;
  const { visibles, faltan, verMas } = usarTandas(ordenadas.slice(0, props.primeras), props);
  const aLoAncho = (contenido: ReactNode) => (
    <tr>
      <td colSpan={columnas.length} className={estilos.aLoAncho}>
        {contenido}
      </td>
    </tr>
  );
  const claseDe = ({ cifra, className }: Columna<F>) => clases(cifra && estilos.cifra, className);
  return (
    <table className={clases(estilos.tabla, props.className)} aria-label={props.etiqueta}>
      <thead>
        <tr>
          {columnas.map((columna) => {
            const { id, titulo, clave, primero } = columna;
            const sentido = orden?.columna === id ? SENTIDOS[orden.sentido] : undefined;
            const Flecha = sentido?.flecha ?? ChevronsUpDown;
            return (
              <th key={id} scope="col" className={claseDe(columna)} aria-sort={sentido?.aria}>
                {clave ? (
                  <button
                    type="button"
                    className={estilos.ordena}
                    title={typeof titulo === 'string' ? `Ordenar por ${titulo.toLowerCase()}` : undefined}
                    onClick={() => (alOrdenar ?? ponerPropio)(alTocarColumna(orden, id, primero))}
                  >
                    {titulo}
                    <Flecha aria-hidden />
                  </button>
                ) : (
                  titulo
                )}
              </th>
            );
          })}
        </tr>
      </thead>
      <tbody>
        {visibles.map((fila, posicion) => (
          <tr
            key={props.claveDeFila(fila, posicion)}
            className={props.claseDeFila?.(fila) || undefined}
            onClick={alTocarFila && (() => alTocarFila(fila))}
          >
            {columnas.map((columna) => (
              <td key={columna.id} className={claseDe(columna)}>
                {columna.celda(fila)}
              </td>
            ))}
          </tr>
        ))}
        {!filas.length && props.vacia && aLoAncho(props.vacia)}
        {faltan > 0 && aLoAncho(<Boton onClick={verMas}>Mostrar más (faltan {faltan})</Boton>)}
      </tbody>
      {columnas.some(({ pie }) => pie !== undefined) && (
        <tfoot>
          <tr>
            {columnas.map((columna) => (
              <td key={columna.id} className={claseDe(columna)}>
                {columna.pie}
              </td>
            ))}
          </tr>
        </tfoot>
      )}
    </table>
  );
}

const SENTIDOS = {
  asc: { flecha: ArrowUp, aria: 'ascending' },
  desc: { flecha: ArrowDown, aria: 'descending' },
} as const;
