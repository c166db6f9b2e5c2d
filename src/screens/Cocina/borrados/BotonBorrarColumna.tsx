import { Trash2 } from 'lucide-react';
import { Boton } from '../../../components/Boton.tsx';
import estilos from './borrados.module.css';

interface PropsDeBoton {
  /** How many orders the column shows. */
  cuantos: number;
  columna: string;
  onBorrar(): void;
}

/** It takes the colour of the words of the head that it stands in. */
export const BotonBorrarColumna = ({ cuantos, columna, onBorrar }: PropsDeBoton) => (
  <Boton
    tono="llano"
    className={estilos.borrarColumna}
    icono={Trash2}
    disabled={cuantos === 0}
    title={`Borrar los pedidos de «${columna}» (pide confirmación; se pueden recuperar en «Borrados»)`}
    aria-label={`Borrar los pedidos de la columna ${columna}`}
    onClick={onBorrar}
  />
);
