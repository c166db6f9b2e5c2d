/*
 * Lets the user count one till by notes and coins in a dialog. The typed text is held in local
 * state and read by leerConteo on each render; that one reading feeds the figures in the foot, the
 * alert and the state of the accept button. The count leaves the dialog only through onAceptar.
 */
import { useState } from 'react';
import { Boton } from '../../../components/Boton.tsx';
import { CampoImporte } from '../../../components/caja/CampoImporte.tsx';
import { Modal } from '../../../components/Modal.tsx';
import { esIgual } from '../../../utils/cambios.ts';
import { ContarCaja } from './ContarCaja.tsx';
import estilos from './cierre.module.css';
import { CifrasDeConteo, ROTULO_CAMBIO } from './cifras.tsx';
import { type Conteo, leerConteo } from './recuento.ts';

interface PropsDeContar {
  nombre: string;
  /**
   * The count to start from, and also the reference that decides whether the dialog has been
   * edited.
   */
  inicial: Conteo;
  /**
   * It gets the raw typed fields, so the count can be opened again as it was, together with their
   * sum in cents.
   */
  onAceptar(conteo: Conteo, contado: number): void;
  onCerrar(): void;
}

/** The count of one of the tills that are closed together. */
export function ModalContarCaja({ nombre, inicial, onAceptar, onCerrar }: PropsDeContar) {
  // The state takes inicial on the first render only; a later change of the prop alters the edited
  // check but not the typed fields.
  const [conteo, ponerConteo] = useState(inicial);
  // Derived and not stored, so the figures cannot lag behind the fields. Accepting needs a
  // non-null reparto, that is, some units typed, all of them readable, and change no larger than
  // the notes.
  const leido = leerConteo(conteo);
  return (
    <Modal
      titulo={`Contar la caja · ${nombre}`}
      etiqueta={`Contar la caja ${nombre}`}
      className={estilos.dialogoDeConteo}
      conCancelar
      editado={!esIgual(conteo, inicial)}
      alCerrar={onCerrar}
      pie={
        <>
          <div className={estilos.cifras}>
            <CifrasDeConteo {...leido} />
          </div>
          <Boton
            tecla
            tono="lleno"
            disabled={!leido.reparto}
            onClick={() => onAceptar(conteo, leido.contado)}
          >
            Usar este recuento
          </Boton>
        </>
      }
    >
      <ContarCaja escrito={conteo.escrito} onChange={(escrito) => ponerConteo({ ...conteo, escrito })}>
        <CampoImporte
          rotulo={ROTULO_CAMBIO}
          value={conteo.cambio}
          onChange={(cambio) => ponerConteo({ ...conteo, cambio })}
        />
        <p role="alert" className={estilos.mal}>
          {leido.mal.length ? 'Las cantidades deben ser números enteros.' : leido.errorDeCambio}
        </p>
      </ContarCaja>
    </Modal>
  );
}
