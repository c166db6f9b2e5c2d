import type { LucideIcon } from 'lucide-react';
import { clases } from '../utils/clases.ts';
import { Boton } from './Boton.tsx';
import estilos from './Grupo.module.css';

interface PropsDeGrupo<V> {
  /** What is being chosen, for those who cannot see it. */
  etiqueta: string;
  /** An icon alone shows without its label, which is then only read out. */
  opciones: readonly {
    value: V;
    label: string;
    icono?: LucideIcon;
    soloIcono?: boolean;
    disabled?: boolean;
    title?: string;
  }[];
  value: V;
  onChange(valor: V): void;
  className?: string;
}

/** One of two to four: joined buttons. */
export function Grupo<V extends string | number | boolean>(props: PropsDeGrupo<V>) {
  return (
    <div className={clases(estilos.grupo, props.className)} role="radiogroup" aria-label={props.etiqueta}>
      {props.opciones.map(({ value, label, icono, soloIcono, disabled, title }) => (
        <Boton
          key={String(value)}
          role="radio"
          aria-checked={value === props.value}
          aria-label={soloIcono ? label : undefined}
          title={soloIcono ? label : title}
          icono={icono}
          disabled={disabled}
          onClick={() => props.onChange(value)}
        >
          {soloIcono ? undefined : label}
        </Boton>
      ))}
    </div>
  );
}
