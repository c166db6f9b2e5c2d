/*
 * Draws a dialog for each question in the shared store and hands the answer to its responder. Only
 * the button that goes on answers true; going back or closing the dialog answers false, so the
 * action that asked is not left waiting.
 */
import { usarAlmacen } from '../../utils/almacen.ts';
import { preguntas } from '../../utils/preguntar.ts';
import { Boton } from '../Boton.tsx';
import { alFinal, Modal } from '../Modal.tsx';

/** The questions that some action is waiting for, the latest on top. */
export function Preguntas() {
  return usarAlmacen(preguntas).map(({ id, titulo, texto, seguir, volver = 'Cancelar', responder }) => (
    <Modal
      key={id}
      rol="alertdialog"
      delicado
      titulo={titulo}
      alCerrar={() => responder(false)}
      pie={
        <>
          <Boton tecla tono="quita" onClick={() => responder(true)}>
            {seguir}
          </Boton>
          <Boton tecla tono="lleno" className={alFinal} data-foco onClick={() => responder(false)}>
            {volver}
          </Boton>
        </>
      }
    >
      {texto && <p style={{ whiteSpace: 'pre-line' }}>{texto}</p>}
    </Modal>
  ));
}
