/*
 * Turns the request that waits in the session store into a dialog: a PIN, the owner's password or
 * a written reason. The store holds one request at a time, and its type picks the dialog. Each
 * dialog keeps what is typed in its own state and ends through the store, with responderSolicitud
 * for an answer or cancelarSolicitud when it is closed. The password is the exception in what it
 * hands over: it goes to the server first, and the request only receives true.
 */
import { type Dispatch, type SetStateAction, useEffect, useState } from 'react';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { cancelarSolicitud, responderSolicitud, usarSesion } from '../../utils/sesion/almacenSesion.ts';
import { textosPin } from '../../utils/sesion/textosPersonal.ts';
import { usarAccion } from '../../utils/usarAccion.ts';
import { Banda } from '../Banda.tsx';
import { Boton } from '../Boton.tsx';
import { Entrada } from '../Campo.tsx';
import { alFinal, Modal } from '../Modal.tsx';
import { ModalFormulario } from '../ModalFormulario.tsx';
import { LARGO_PIN, TecladoPin } from './TecladoPin.tsx';

/** The dialog of the prompt that a call is waiting for, if any. */
export function SolicitudPendiente() {
  const { solicitud, contestada } = usarSesion();
  // The id as key mounts a new dialog for another request, even of the same type, so nothing typed
  // for the former one is carried over. The PIN dialog also stays up as busy while contestada is
  // true.
  switch (solicitud?.tipo) {
    case 'pin':
      return <PedirPin key={solicitud.id} {...solicitud.datos} ocupado={contestada} />;
    case 'elevacion':
      return <ConfirmarPasswordDueno key={solicitud.id} />;
    case 'motivo':
      return <PedirMotivo key={solicitud.id} />;
    default:
      return null;
  }
}

/**
 * A message, even an empty one, takes the place of the help text and marks the status line as
 * wrong; null means there is nothing to report. Unlike the login screen, a full PIN waits here for
 * the accept button.
 */
function PedirPin({ tipo, mensaje, ocupado }: { tipo: string; mensaje: string | null; ocupado: boolean }) {
  const [digitos, ponerDigitos] = useState('');
  const { titulo, ayuda } = textosPin(tipo);
  const completo = digitos.length === LARGO_PIN;
  const aceptar = () => responderSolicitud(digitos);
  usarTeclasDeCifras(ponerDigitos);
  return (
    <Modal
      titulo={titulo}
      conCancelar
      ocupado={ocupado}
      alCerrar={cancelarSolicitud}
      alAceptar={completo ? aceptar : undefined}
      pie={
        <Boton
          tecla
          tono="lleno"
          className={alFinal}
          disabled={!completo}
          trabajando={ocupado}
          ocupado="Comprobando…"
          onClick={aceptar}
        >
          Aceptar
        </Boton>
      }
    >
      <TecladoPin
        digitos={digitos}
        alCambiar={ponerDigitos}
        estado={mensaje ?? ayuda}
        mal={mensaje !== null}
        bloqueado={ocupado}
      />
    </Modal>
  );
}

/** The physical keyboard types into the PIN too. */
function usarTeclasDeCifras(ponerDigitos: Dispatch<SetStateAction<string>>): void {
  // The setter gets a function, so the listener works on the latest digits without being
  // registered again at each key.
  useEffect(() => {
    const oir = ({ key }: KeyboardEvent) => {
      // The cut drops digits beyond the length: 1234 and then 5 stays 1234. Names of other keys,
      // such as Enter or F1, do not match a single digit.
      if (/^\d$/.test(key)) ponerDigitos((digitos) => (digitos + key).slice(0, LARGO_PIN));
      if (key === 'Backspace') ponerDigitos((digitos) => digitos.slice(0, -1));
    };
    // Capture on the document hears the key wherever the focus is; the removal must pass the same
    // true, or the listener would stay.
    document.addEventListener('keydown', oir, true);
    return () => document.removeEventListener('keydown', oir, true);
  }, [ponerDigitos]);
}

function ConfirmarPasswordDueno() {
  const [password, ponerPassword] = useState('');
  const { ocupado, error, ejecutar } = usarAccion();
  const confirmar = async () => {
    const elevada = await ejecutar(() => clienteApi.elevarUsuario(password));
    // Without a truthy result the request stays open: the field is emptied and the error shows
    // above it, ready for another try.
    if (elevada) responderSolicitud(true);
    else ponerPassword('');
  };
  return (
    <ModalFormulario
      titulo="Confirma tu contraseña"
      enviar="Confirmar"
      listo={password !== ''}
      ocupado={ocupado}
      alEnviar={confirmar}
      alCerrar={cancelarSolicitud}
    >
      <p>Esta acción es solo del dueño. Tu contraseña vale 10 minutos.</p>
      {error && <Banda tipo="mal">{error}</Banda>}
      <Entrada
        type="password"
        data-foco
        placeholder="Contraseña de dueño"
        aria-label="Contraseña de dueño"
        autoComplete="new-password"
        value={password}
        onChange={(evento) => ponerPassword(evento.target.value)}
      />
    </ModalFormulario>
  );
}

const MOTIVO_MINIMO = 3;

function PedirMotivo() {
  const [texto, ponerTexto] = useState('');
  // Spaces at the ends neither count nor get sent: " ab " has a length of 2 and keeps the button
  // off, " mal " goes out as "mal".
  const motivo = texto.trim();
  return (
    <ModalFormulario
      titulo="¿Por qué?"
      enviar="Continuar"
      listo={motivo.length >= MOTIVO_MINIMO}
      alEnviar={() => responderSolicitud(motivo)}
      alCerrar={cancelarSolicitud}
    >
      <p>Escribe el motivo. Queda guardado con tu nombre.</p>
      <Entrada
        data-foco
        maxLength={200}
        placeholder="Motivo (p. ej. error al pedir, cliente se fue)"
        aria-label="Motivo"
        value={texto}
        onChange={(evento) => ponerTexto(evento.target.value)}
      />
    </ModalFormulario>
  );
}
