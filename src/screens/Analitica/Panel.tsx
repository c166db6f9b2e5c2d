// What the blocks of the analytics are made of.
import type { ReactNode } from 'react';
import { formatoEuros } from '../../../comun/dinero.ts';
import type { Columna } from '../../components/Tabla.tsx';
import estilos from './Analitica.module.css';

interface PropsDePanel {
  titulo: string;
  /** What stands beside the title. */
  mandos?: ReactNode;
  /** When there is one, this text stands in for the content. */
  vacio?: string | false;
  children: ReactNode;
}

export function Panel({ titulo, mandos, vacio, children }: PropsDePanel) {
  return (
    <section className={estilos.panel} aria-label={titulo}>
      <header>
        <h2>{titulo}</h2>
        {mandos}
      </header>
      {vacio ? <p className={estilos.vacio}>{vacio}</p> : children}
    </section>
  );
}

export function Cifras({ cifras }: { cifras: [rotulo: string, cifra: string | number, pista?: string][] }) {
  return (
    <dl className={estilos.cifras}>
      {cifras.map(([rotulo, cifra, pista]) => (
        <div key={rotulo} title={pista}>
          <dt>{rotulo}</dt>
          <dd>{cifra}</dd>
        </div>
      ))}
    </dl>
  );
}

/** A column of figures, euros unless another format is given. */
export const deCifras = <Id extends string>(
  id: Id,
  titulo: string,
  formato: (valor: number) => string = formatoEuros,
): Columna<Record<Id, number>> => ({
  id,
  titulo,
  cifra: true,
  celda: (fila) => formato(fila[id]),
});

export const deTexto = <Id extends string>(id: Id, titulo: string): Columna<Record<Id, string>> => ({
  id,
  titulo,
  celda: (fila) => fila[id],
});
