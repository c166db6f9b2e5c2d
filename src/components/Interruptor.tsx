import type { ReactNode } from 'react';
import estilos from './Interruptor.module.css';

interface PropsDeInterruptor {
  activo: boolean;
  alCambiar(activo: boolean): void;
  disabled?: boolean;
  /** What it reads when on and when off. */
  palabras?: readonly [si: string, no: string];
  /** Its name for those who cannot see it, where its words would not tell it from others. */
  etiqueta?: string;
  children?: ReactNode;
}

/** On or off, with the word beside it. */
export function Interruptor({ activo, palabras = ['Sí', 'No'], ...props }: PropsDeInterruptor) {
  const { alCambiar, disabled, etiqueta, children } = props;
  return (
    <button
      type="button"
      role="switch"
      aria-label={etiqueta}
      aria-checked={activo}
      className={estilos.interruptor}
      disabled={disabled}
      onClick={() => alCambiar(!activo)}
    >
      <span className={estilos.via} />
      <span className={estilos.estado}>{palabras[activo ? 0 : 1]}</span>
      {children && <span>{children}</span>}
    </button>
  );
}
