import { formatoEuros } from '../../../../comun/dinero.ts';
import { Boton } from '../../../components/Boton.tsx';
import { Modal } from '../../../components/Modal.tsx';
import estilos from './PreguntaDelDatafono.module.css';

interface PropsDePregunta {
  importe: number;
  alResponder(haCobrado: boolean): unknown;
  /** Back to the QR. */
  alVolver(): void;
}

/** Both answers look alike and no key gives one: out of habit a payment would be lost, or made up. */
export const PreguntaDelDatafono = ({ importe, alResponder, alVolver }: PropsDePregunta) => (
  <Modal
    rol="alertdialog"
    titulo={`¿Ha cobrado el datáfono los ${formatoEuros(importe)}?`}
    delicado
    alCerrar={alVolver}
    pie={
      <div className={estilos.respuestas}>
        <Boton tecla onClick={() => alResponder(false)}>
          No ha cobrado
        </Boton>
        <Boton tecla onClick={() => alResponder(true)}>
          Sí, ha cobrado
        </Boton>
      </div>
    }
  >
    <p>Si ha cobrado, queda anotado como pago con tarjeta. Si no, sigue pendiente y el QR deja de valer.</p>
  </Modal>
);
