/*
 * Holds the steps of a risky invoice change and draws its confirmation. usarRevision moves from
 * the data to the confirmation and then to the sending, and ConfirmacionFactura works on that same
 * object. The parent reads paso to know which screen to show and supplies the work to run.
 */
import { useState } from 'react';
import { Boton } from '../Boton.tsx';
import { alFinal, Modal } from '../Modal.tsx';
import estilos from './formularios.module.css';

type Revision = ReturnType<typeof usarRevision>;

/** A change is typed, reviewed and sent; a refusal goes back to the form with its reason. */
export function usarRevision() {
  const [paso, ponerPaso] = useState<'datos' | 'confirmar' | 'enviando'>('datos');
  const [error, ponerError] = useState('');
  return {
    paso,
    error,
    // Clears the reason of the last refusal, so it is not there on coming back from the
    // confirmation.
    revisar() {
      ponerError('');
      ponerPaso('confirmar');
    },
    volver: () => ponerPaso('datos'),
    async enviar(trabajo: () => Promise<void>) {
      ponerPaso('enviando');
      try {
        // On success the step stays at 'enviando', so the work itself or the parent has to close
        // the form. A failure is caught here, and the returned promise does not reject.
        await trabajo();
      } catch (fallo) {
        // A PIN that was not given is told too: the invoice has not changed.
        ponerError(fallo instanceof Error ? fallo.message : String(fallo));
        ponerPaso('datos');
      }
    },
  };
}

interface PropsDeConfirmacion {
  revision: Revision;
  titulo: string;
  lineas: readonly string[];
  confirmar: string;
  peligro?: boolean;
  alConfirmar(): Promise<void>;
}

/** The last look before what cannot be undone. */
export function ConfirmacionFactura({
  revision,
  titulo,
  lineas,
  confirmar,
  peligro,
  alConfirmar,
}: PropsDeConfirmacion) {
  // While sending, the dialog is marked busy and the back button is disabled.
  const ocupado = revision.paso === 'enviando';
  return (
    <Modal
      titulo={titulo}
      rol="alertdialog"
      delicado
      conCerrar
      ocupado={ocupado}
      alCerrar={revision.volver}
      pie={
        <>
          <Boton tecla disabled={ocupado} onClick={revision.volver}>
            Volver
          </Boton>
          <Boton
            tecla
            tono={peligro ? 'quita' : 'lleno'}
            className={alFinal}
            ocupado="Un momento…"
            onClick={() => revision.enviar(alConfirmar)}
          >
            {confirmar}
          </Boton>
        </>
      }
    >
      <Puntos lineas={lineas} />
    </Modal>
  );
}

/**
 * Repeated lines are shown once, because the text is also the React key and keys must be unique.
 */
export const Puntos = ({ lineas }: { lineas: readonly string[] }) => (
  <ul className={estilos.puntos}>
    {[...new Set(lineas)].map((linea) => (
      <li key={linea}>{linea}</li>
    ))}
  </ul>
);
