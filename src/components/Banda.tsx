import { CircleAlert, CircleCheck, TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { clases } from '../utils/clases.ts';
import estilos from './Banda.module.css';

const ICONOS = { mal: CircleAlert, bien: CircleCheck, ojo: TriangleAlert };

interface PropsDeBanda {
  tipo: keyof typeof ICONOS;
  /** A tap takes it away, and it says so. */
  alCerrar?: () => void;
  /** Buttons at its end. */
  acciones?: ReactNode;
  className?: string;
  children: ReactNode;
}

/** A message in its place: what was just done, or why it failed. */
export function Banda({ tipo, alCerrar, acciones, className, children }: PropsDeBanda) {
  const Icono = ICONOS[tipo];
  const contenido = (
    <>
      <Icono aria-hidden />
      <span>
        {children}
        {alCerrar && ' (toca para cerrar)'}
      </span>
      {acciones}
    </>
  );
  const comunes = {
    className: clases(estilos.banda, estilos[tipo], className),
    role: tipo === 'bien' ? 'status' : 'alert',
  };
  return alCerrar ? (
    <button type="button" {...comunes} onClick={alCerrar}>
      {contenido}
    </button>
  ) : (
    <div {...comunes}>{contenido}</div>
  );
}
