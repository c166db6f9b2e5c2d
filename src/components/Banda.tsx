import { CircleAlert, CircleCheck, Info, TriangleAlert } from 'lucide-react';
import type { ReactNode, Ref } from 'react';
import { clases } from '../utils/clases.ts';
import estilos from './Banda.module.css';

const ICONOS = { mal: CircleAlert, bien: CircleCheck, ojo: TriangleAlert, nota: Info };

interface PropsDeBanda {
  tipo: keyof typeof ICONOS;
  /** A tap takes it away, and it says so. */
  alCerrar?: () => void;
  /** Buttons at its end. */
  acciones?: ReactNode;
  className?: string;
  ref?: Ref<HTMLDivElement>;
  children: ReactNode;
}

/** A message in its place: what was just done, why it failed, or (`nota`) what is going to happen. */
export function Banda({ tipo, alCerrar, acciones, className, ref, children }: PropsDeBanda) {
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
  const clase = clases(estilos.banda, estilos[tipo], className);
  const rol = tipo === 'mal' || tipo === 'ojo' ? 'alert' : 'status';
  return alCerrar ? (
    <div ref={ref} role={rol} className={estilos.anuncio}>
      <button type="button" className={clase} onClick={alCerrar}>
        {contenido}
      </button>
    </div>
  ) : (
    <div ref={ref} role={rol} className={clase}>
      {contenido}
    </div>
  );
}
