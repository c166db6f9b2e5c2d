/*
 * Draws the pair of buttons that takes away or adds one table or pager; the count itself belongs
 * to the parent, which is told -1 or 1.
 */
import { Minus, Plus } from 'lucide-react';
import { Boton } from '../../components/Boton.tsx';
import { type Cambio, MAX_CANTIDAD } from './cantidades.ts';
import estilos from './MesasScreen.module.css';

const PALABRAS = {
  mesa: { ultimo: 'la última mesa', uno: 'una mesa' },
  avisador: { ultimo: 'el último avisador', uno: 'un avisador' },
};

interface PropsDeControl {
  nombre: keyof typeof PALABRAS;
  /** Ends its hints: " de Terraza". */
  de?: string;
  cantidad: number;
  guardando: boolean;
  onCambiar(delta: Cambio): unknown;
}

/**
 * The last one cannot be removed here, and MAX_CANTIDAD is the ceiling. Both buttons rest while
 * guardando, so a second touch cannot start from a count that is about to change.
 */
export const ControlCantidad = ({ nombre, de = '', cantidad, guardando, onCambiar }: PropsDeControl) => (
  <div className={estilos.control}>
    <Boton
      icono={Minus}
      title={`Quitar ${PALABRAS[nombre].ultimo}${de}`}
      disabled={guardando || cantidad <= 1}
      onClick={() => onCambiar(-1)}
    >
      Quitar {nombre}
    </Boton>
    <Boton
      tono="lleno"
      icono={Plus}
      title={`Añadir ${PALABRAS[nombre].uno}${de}`}
      disabled={guardando || cantidad >= MAX_CANTIDAD}
      onClick={() => onCambiar(1)}
    >
      Añadir {nombre}
    </Boton>
  </div>
);
