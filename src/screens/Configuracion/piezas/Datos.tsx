/*
 * Marks up pairs of term and value as a description list; the `div` around each pair keeps its
 * `dt` and `dd` together.
 */
import type { ReactNode } from 'react';
import estilos from './Datos.module.css';

/** A list of `Dato`. */
export const Datos = ({ children }: { children: ReactNode }) => <dl className={estilos.datos}>{children}</dl>;

export const Dato = ({ de, children }: { de: string; children: ReactNode }) => (
  <div>
    <dt>{de}</dt>
    <dd>{children}</dd>
  </div>
);

export const Huella = ({ children }: { children: ReactNode }) => <b className={estilos.huella}>{children}</b>;
