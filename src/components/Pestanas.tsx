/*
 * Draws a row of tabs and reports the one tapped; which is selected is decided by the parent
 * through `value`. The panels the tabs switch between are the caller's to draw.
 */
import type { LucideIcon } from 'lucide-react';
import { clases } from '../utils/clases.ts';
import estilos from './Pestanas.module.css';

interface PropsDePestanas<V> {
  etiqueta: string;
  /** `cuenta`: shown in a round mark unless it is the number 0 or absent. */
  opciones: readonly {
    value: V;
    label: string;
    /**
     * Tested for truth when drawn: 0 and an empty text show no mark, while the text "0" does.
     */
    cuenta?: number | string;
    title?: string;
    icono?: LucideIcon;
  }[];
  /** What the round marks count. */
  deQue?: string;
  value: V;
  onChange(valor: V): void;
  className?: string;
}

/**
 * Each `value` doubles as the React key, so it must be unique among the options. Selection uses
 * strict equality, and tapping the selected tab calls `onChange` again.
 */
export function Pestanas<V extends string | number>(props: PropsDePestanas<V>) {
  return (
    <div className={clases(estilos.pestanas, props.className)} role="tablist" aria-label={props.etiqueta}>
      {props.opciones.map(({ value, label, cuenta, title, icono: Icono }) => (
        <button
          key={value}
          type="button"
          role="tab"
          title={title}
          className={estilos.pestana}
          aria-selected={value === props.value}
          onClick={() => props.onChange(value)}
        >
          {Icono && <Icono aria-hidden />}
          {label}
          {Boolean(cuenta) && <span title={props.deQue}>{cuenta}</span>}
        </button>
      ))}
    </div>
  );
}
