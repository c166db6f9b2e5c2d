/*
 * Lets staff record their comings and goings in four steps: choose the person, type the PIN,
 * choose the action and see the confirmation. The PIN is kept while the action is chosen and is
 * sent together with it, so a wrong one shows up only then and leads back to the keypad. The
 * people, their state and the actions open to them come from a list on the server. The dialog
 * closes by itself after the confirmation.
 */
import { CircleCheck } from 'lucide-react';
import { useEffect, useState } from 'react';
import {
  type EstadoFichaje,
  ETIQUETAS_FICHAJE,
  type Fichaje,
  type TipoFichaje,
} from '../../../comun/tipos/fichaje.ts';
import { ErrorApi } from '../../utils/errores.ts';
import { horaDeServidor } from '../../utils/fechas.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';
import { ETIQUETAS_ESTADO } from '../../utils/sesion/textosPersonal.ts';
import { usarAccion } from '../../utils/usarAccion.ts';
import { usarUltima } from '../../utils/usarUltima.ts';
import { Boton } from '../Boton.tsx';
import { Modal } from '../Modal.tsx';
import { Vacio } from '../Vacio.tsx';
import estilos from './FicharConPin.module.css';
import { LARGO_PIN, TecladoPin, usarPinPersonal } from './TecladoPin.tsx';

type Paso = 'usuario' | 'pin' | 'accion' | 'hecho';

/**
 * How long the confirmation stays before the dialog closes, in milliseconds.
 */
const CIERRE_MS = 3_000;
/**
 * With these codes the fault lies in the PIN and the list of people is still good; any other
 * failure loads it again.
 */
const FALLOS_DE_PIN = ['BLOQUEADO_TEMPORAL', 'SECRETO_INCORRECTO'];

/** Staff clock in and out with their PIN, without logging in. */
export function FicharConPin({ alCerrar }: { alCerrar: () => void }) {
  const [paso, ponerPaso] = useState<Paso>('usuario');
  const [elegido, ponerElegido] = useState<number | null>(null);
  const [hecho, ponerHecho] = useState<Fichaje | null>(null);
  const lista = usarDatos((api) => api.getFichajesLista());
  // Looked up by id at each render instead of being stored, so a reloaded list brings the person's
  // new state and actions with it.
  const usuario = lista.datos?.usuarios.find((u) => u.usuario_id === elegido);
  const pin = usarPinPersonal();
  const { ocupado, ejecutar } = usarAccion();

  // The digits are cleared first: a PIN left from before would already be complete, perhaps typed
  // for another person.
  function volverAlPin() {
    pin.limpiar();
    ponerPaso('pin');
  }

  const fichar = (accion: TipoFichaje) =>
    ejecutar(async () => {
      // The person may be missing from a list that was loaded again; nothing is sent then.
      if (!usuario) return;
      try {
        const { fichaje } = await clienteApi.ficharUsuario(usuario.usuario_id, pin.digitos, accion);
        ponerHecho(fichaje);
        // The record is stored along with the step, since the last screen needs both to be drawn.
        ponerPaso('hecho');
      } catch (error) {
        // The keypad shows the failure, so the step goes back to it whatever the cause was.
        pin.fallo(error);
        ponerPaso('pin');
        // The state may have changed on another device.
        if (!(error instanceof ErrorApi) || !FALLOS_DE_PIN.includes(error.codigo ?? ''))
          void lista.recargar();
      }
    });

  const titulo =
    paso === 'usuario'
      ? 'Fichar: ¿quién eres?'
      : paso === 'hecho'
        ? 'Fichaje guardado'
        : `Hola, ${usuario?.nombre ?? ''}`;

  return (
    <Modal titulo={titulo} alCerrar={alCerrar} conCerrar>
      {paso === 'usuario' && (
        <div className={estilos.lista}>
          {lista.cargando && <Vacio cargando>Cargando…</Vacio>}
          {!lista.cargando && !lista.datos?.usuarios.length && (
            <Vacio>{lista.error || 'No hay usuarios para fichar.'}</Vacio>
          )}
          {lista.datos?.usuarios.map((persona) => (
            <Boton
              key={persona.usuario_id}
              className={estilos.persona}
              onClick={() => {
                ponerElegido(persona.usuario_id);
                volverAlPin();
              }}
            >
              <b>{persona.nombre}</b>
              <span>
                {ETIQUETAS_ESTADO[persona.estado]}
                {desdeCuando(persona, ' desde ')}
              </span>
            </Boton>
          ))}
          <Boton onClick={alCerrar}>Cerrar</Boton>
        </div>
      )}
      {paso === 'pin' && (
        <TecladoPin
          digitos={pin.digitos}
          alCambiar={(digitos) => {
            pin.ponerDigitos(digitos);
            // The last digit moves on without a button. Nothing has been checked yet at this
            // point; only the length counts.
            if (digitos.length === LARGO_PIN) ponerPaso('accion');
          }}
          estado={pin.estado}
          mal={pin.mal}
          bloqueado={pin.bloqueado}
          alVolver={() => ponerPaso('usuario')}
        />
      )}
      {paso === 'accion' && usuario && (
        <div className={estilos.lista}>
          <p>
            {ETIQUETAS_ESTADO[usuario.estado]}
            {desdeCuando(usuario, ' desde las ')}. ¿Qué quieres fichar?
          </p>
          {usuario.acciones.map((accion) => (
            <Boton key={accion} tecla disabled={ocupado} onClick={() => fichar(accion)}>
              {ETIQUETAS_FICHAJE[accion]}
            </Boton>
          ))}
          <Boton disabled={ocupado} onClick={volverAlPin}>
            Atrás
          </Boton>
        </div>
      )}
      {paso === 'hecho' && hecho && (
        <Hecho
          texto={`Fichado: ${ETIQUETAS_FICHAJE[hecho.tipo]} a las ${horaDeServidor(hecho.fecha_hora)}`}
          nombre={usuario?.nombre ?? ''}
          alCerrar={alCerrar}
        />
      )}
    </Modal>
  );
}

/**
 * Gives the words and the time, or nothing for someone who is out or has no start time. The caller
 * passes the joining words, with their spaces, as the two screens phrase it differently.
 */
const desdeCuando = ({ estado, desde }: EstadoFichaje, palabras: string): string =>
  estado !== 'fuera' && desde ? palabras + horaDeServidor(desde) : '';

function Hecho({ texto, nombre, alCerrar }: { texto: string; nombre: string; alCerrar: () => void }) {
  // The ref holds the latest alCerrar, so a parent that passes a new function at each render
  // neither restarts the countdown nor leaves an old one to be called.
  const ultima = usarUltima(alCerrar);
  useEffect(() => {
    const reloj = setTimeout(() => ultima.current(), CIERRE_MS);
    // If the user closes the dialog first, the timer is dropped and alCerrar is not called a
    // second time.
    return () => clearTimeout(reloj);
  }, [ultima]);
  return (
    <Vacio icono={CircleCheck}>
      <b>{texto}</b>
      {nombre}
    </Vacio>
  );
}
