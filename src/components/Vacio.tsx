import { LoaderCircle, type LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { clases } from '../utils/clases.ts';
import estilos from './Vacio.module.css';

interface PropsDeVacio {
  icono?: LucideIcon;
  cargando?: boolean;
  className?: string;
  children: ReactNode;
}

/** An empty place, which says how to fill it, or one that is being filled. */
export function Vacio({ icono, cargando, className, children }: PropsDeVacio) {
  const Icono = cargando ? LoaderCircle : icono;
  return (
    <div className={clases(estilos.vacio, className)}>
      {Icono && <Icono className={cargando ? 'gira' : undefined} aria-hidden />}
      {children}
    </div>
  );
}
