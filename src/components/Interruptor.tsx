import type { ReactNode } from 'react';
import estilos from './Interruptor.module.css';

interface PropsDeInterruptor {
  activo: boolean;
  alCambiar(activo: boolean): void;
  disabled?: boolean;
  /** Its name for those who cannot see it, where its words would not tell it from others. */
  etiqueta?: string;
  children: ReactNode;
}

/** On or off, with the word beside it. */
export function Interruptor({ activo, alCambiar, disabled, etiqueta, children }: PropsDeInterruptor) {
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
      <span className={estilos.estado}>{activo ? 'Sí' : 'No'}</span>
      <span>{children}</span>
    </button>
  );
}
