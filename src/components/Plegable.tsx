import type { ReactNode } from 'react';
import { clases } from '../utils/clases.ts';
import estilos from './Plegable.module.css';

/** What stays folded under its title until that is touched. */
export function Plegable(props: { titulo: string; className?: string; children: ReactNode }) {
  return (
    <details className={clases(estilos.plegable, props.className)}>
      <summary>{props.titulo}</summary>
      {props.children}
    </details>
  );
}
