// What a terminal shows of the handover, from the loss of its principal to its own restart.
import { useEffect, useState } from 'react';
import type { EstadoRelevo } from '../../../../comun/tipos/puente.ts';
import { puente } from '../../../utils/puente.ts';
import { usarAccion } from '../../../utils/usarAccion.ts';
import { Banda } from '../../Banda.tsx';
import { Boton } from '../../Boton.tsx';
import { Campo } from '../../Campo.tsx';
import { EntradaDigitos } from '../../EntradaNumero.tsx';
import { alFinal, Modal } from '../../Modal.tsx';
import { TomandoElRelevo } from './RelevoPrincipal.tsx';
import estilos from './Terminal.module.css';
import { textoCuentaRelevo, textosOfertaRelevo } from './textosRelevo.ts';
import type { Relevo } from './usarRelevo.ts';

/**
 * In the phase 'puede_relevar' it makes the offer; in any other it shows the waiting dialog with
 * the watcher's message. GuardaTerminal mounts it for both views, so the typed PIN and the last
 * error live through a change of phase.
 */
export function RelevoTerminal({ estado, aplazar }: Relevo) {
  const [pin, ponerPin] = useState('');
  const [preguntando, preguntar] = useState(false);
  const { ocupado, error, ponerError, ejecutar } = usarAccion();
  // The local error is shown in preference to this message, so the effect below clears it when the
  // message changes. Otherwise an old failure would hide newer word from the watcher.
  const mensaje = estado?.mensaje;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a word of the watcher is newer than the last failure.
  useEffect(() => ponerError(''), [mensaje]);
  if (estado?.fase !== 'puede_relevar')
    return (
      <TomandoElRelevo mensaje={mensaje || 'Un momento…'} ayuda="No cierres Tavol: se reiniciará solo." />
    );

  const { pinRequerido } = estado;
  // Below the hooks on purpose: they must run in every phase, and only past the return above is
  // `estado` known to be an offer.
  const { ausencia, aviso } = textosOfertaRelevo(estado);
  const tomar = () =>
    ejecutar(async () => {
      // Where the bridge has no `posRelevo`, the answer is undefined and ends in the general error
      // below. The PIN is sent only when the offer asks for one.
      const respuesta = await puente.posRelevo?.tomar(pinRequerido ? pin : undefined);
      // Success closes nothing here. The offer gives way when the watcher reports another phase.
      if (respuesta?.ok) return;
      if (respuesta?.codigo !== 'PIN_INCORRECTO') ponerPin('');
      throw new Error(respuesta?.error || 'No se ha podido tomar el relevo.');
    });

  return (
    <>
      <Modal
        rol="alertdialog"
        titulo={ausencia}
        delicado
        arriba={pinRequerido}
        pie={
          <>
            <Boton
              tecla
              ocupado="Un momento…"
              trabajando={ocupado}
              disabled={pinRequerido && pin.length < 4}
              onClick={() => preguntar(true)}
            >
              Convertir este equipo en el PC principal
            </Boton>
            <Boton tecla tono="lleno" className={alFinal} data-foco disabled={ocupado} onClick={aplazar}>
              Ahora no
            </Boton>
          </>
        }
      >
        <div className={estilos.pila}>
          <b>¿Convertir este equipo en el PC principal?</b>
          <Banda tipo="ojo">{aviso}</Banda>
          {pinRequerido && (
            <Campo rotulo="PIN de supervisor">
              <EntradaDigitos oculta maxLength={4} value={pin} onChange={ponerPin} />
            </Campo>
          )}
          {(error || mensaje) && <Banda tipo="mal">{error || mensaje}</Banda>}
        </div>
      </Modal>
      {preguntando && (
        <SiNoArranca
          responder={(convertir) => {
            // The question goes away before the takeover starts, so that the busy button and any
            // error can be seen in the offer beneath.
            preguntar(false);
            if (convertir) void tomar();
          }}
        />
      )}
    </>
  );
}

/**
 * The night counts as absence too. The question leaves with the offer when the principal is back. It stands above the
 * offer's buttons, where an impatient finger goes on tapping.
 */
const SiNoArranca = ({ responder }: { responder(convertir: boolean): void }) => (
  <Modal
    rol="alertdialog"
    titulo="¿Has probado a encender el PC principal?"
    delicado
    arriba
    alCerrar={() => responder(false)}
    pie={
      <>
        <Boton tecla tono="quita" onClick={() => responder(true)}>
          Convertir este equipo
        </Boton>
        <Boton tecla tono="lleno" className={alFinal} data-foco onClick={() => responder(false)}>
          Cancelar
        </Boton>
      </>
    }
  >
    <p>Conviértelo solo si no arranca.</p>
  </Modal>
);

/**
 * Only the 'aviso' view adds a tail: the lack of permission or else the count. Other views show
 * the message alone, or the general text if there is none.
 */
export function AvisoSinPrincipal({ estado, vista }: Relevo) {
  return (
    <div role="status" className={estilos.aviso}>
      {estado?.mensaje || 'Sin conexión con el PC principal'}
      {vista === 'aviso' &&
        (estado?.sinPermiso ? (
          ' · este equipo no tiene permiso de relevo'
        ) : (
          <CuentaRelevo estado={estado} delante=" · " />
        ))}
    </div>
  );
}

/** It goes on counting between two readings of the watcher. */
export function CuentaRelevo({
  estado,
  delante = '',
}: {
  estado: EstadoRelevo | undefined;
  delante?: string;
}) {
  // Without a state the absence counts as 0, but `minutos` is undefined too, so nothing is drawn.
  const { minutos, ausenteS = 0 } = estado ?? {};
  const [contados, ponerContados] = useState(ausenteS);
  useEffect(() => {
    // The time is measured from the arrival of the reading, not added up tick by tick, so late
    // ticks do no harm. With `ausenteS` 120 and 7.4 seconds gone, it shows 127.
    const llegada = Date.now();
    ponerContados(ausenteS);
    const reloj = setInterval(
      () => ponerContados(ausenteS + Math.round((Date.now() - llegada) / 1000)),
      1000,
    );
    // A reading with another `ausenteS` starts a new clock, so the old one must stop or both would
    // write the count.
    return () => clearInterval(reloj);
  }, [ausenteS]);
  // The test is for a number, not for a truthy value, so that 0 minutes still gives a text.
  // `delante` appears only together with that text.
  return typeof minutos === 'number' ? delante + textoCuentaRelevo(minutos, contados) : null;
}
