import { Trash2 } from 'lucide-react';
import { usarImpedimento } from '../../utils/sesion/usarImpedimento.ts';
import { Boton } from '../Boton.tsx';
import estilos from './BotonBorrarColumna.module.css';

interface PropsDeBoton {
  /** How many orders the column shows. */
  cuantos: number;
  columna: string;
  onBorrar(): void;
}

/** It takes the colour of the words of the head that it stands in. */
export function BotonBorrarColumna({ cuantos, columna, onBorrar }: PropsDeBoton) {
  const impedido = usarImpedimento('POST', '/api/pedidos/borrar-todos');
  return (
    <Boton
      tono="llano"
      className={estilos.boton}
      icono={Trash2}
      disabled={cuantos === 0 || Boolean(impedido)}
      title={
        impedido ??
        `Borrar los pedidos de «${columna}» (pide confirmación; se pueden recuperar en «Borrados»)`
      }
      aria-label={`Borrar los pedidos de la columna ${columna}`}
      onClick={onBorrar}
    />
  );
}
