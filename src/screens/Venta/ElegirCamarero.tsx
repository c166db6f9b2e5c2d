/*
 * Shows the waiters as buttons with the chosen one pressed, hands the touched id straight to
 * onElegir with no confirm step, and leaves closing to the parent.
 */
import { UserRound } from 'lucide-react';
import type { Camarero } from '../../../comun/tipos/camarero.ts';
import { Boton } from '../../components/Boton.tsx';
import { Modal } from '../../components/Modal.tsx';
import estilos from './ElegirCamarero.module.css';

interface PropsDeElegir {
  titulo: string;
  camareros: readonly Camarero[];
  /**
   * Null leaves every button unpressed.
   */
  elegido: number | null;
  onElegir(id: number): void;
  onCancelar(): void;
}

export function ElegirCamarero({ titulo, camareros, elegido, onElegir, onCancelar }: PropsDeElegir) {
  return (
    <Modal titulo={titulo} conCerrar conCancelar alCerrar={onCancelar}>
      <div className={estilos.lista}>
        {camareros.map(({ id, nombre }) => (
          <Boton key={id} tecla icono={UserRound} pulsado={id === elegido} onClick={() => onElegir(id)}>
            {nombre}
          </Boton>
        ))}
      </div>
    </Modal>
  );
}
