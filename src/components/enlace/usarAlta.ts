/*
 * Drives the enrolment screen as a single view that moves between rest, sending, steps, question
 * and result. enviarAlta posts the package, and an answer with an operation switches to the steps
 * view, which a one-second poll refreshes until the operation ends. On mount it also looks for an
 * operation already active and joins it. onEnrolado is called when an enrolment finishes, from the
 * sending or from the poll.
 */
import { useEffect, useState } from 'react';
import type { AltaRechazada, OperacionAlta } from '../../../comun/tipos/tunel.ts';
import { ErrorApi, mensajeDeError } from '../../utils/errores.ts';
import { clienteApi, clienteApiDeFondo } from '../../utils/servidor/clienteApi.ts';
import { usarSondeo } from '../../utils/usarSondeo.ts';
import { esCodigoTerminal } from './codigoTerminal.ts';
import { conSigueConectado, type EnlaceActual, mensajeErrorEnlace } from './conexionTextos.ts';

export interface PropsDeAlta {
  /** An enrolment has ended; one with a link gives its final operation. */
  onEnrolado(operacion?: OperacionAlta): void;
  estadoActual?: EnlaceActual;
}

/**
 * Each phase carries just the data its screen needs, so the package exists only in 'pregunta' and
 * the operation only in 'pasos'.
 */
type Vista =
  | { fase: 'reposo' | 'enviando' }
  | { fase: 'resultado'; tipo: 'bien' | 'mal'; texto: string }
  | { fase: 'pregunta'; paquete: string; cambio: AltaRechazada }
  | { fase: 'pasos'; operacion: OperacionAlta };

const ES_DE_TERMINAL =
  'Esto es un código de terminal: sirve para unir este PC, como terminal, a un PC principal. Aquí va el enlace que da el panel.';
const GUARDADO =
  'Datos guardados. Para terminar, el panel tiene que registrar este equipo (soporte puede verlo en «Detalles técnicos»).';

/** Sends a link or a package, and follows its enrolment, or one that was under way already. */
export function usarAlta({ onEnrolado, estadoActual }: PropsDeAlta) {
  const [vista, ponerVista] = useState<Vista>({ fase: 'reposo' });
  // This switches the poll: it runs in the steps view until the operation is finished, and leaving
  // that view stops it.
  const enMarcha = vista.fase === 'pasos' && !vista.operacion.terminado;

  useEffect(() => {
    // The first reading may arrive after the user has already sent something, so it takes over
    // only a view still at rest. Its failure is ignored.
    clienteApiDeFondo.getProgresoEnrolamiento().then(
      (operacion) =>
        operacion.activo &&
        ponerVista((antes) => (antes.fase === 'reposo' ? { fase: 'pasos', operacion } : antes)),
      () => {},
    );
  }, []);

  usarSondeo(
    async (vigente) => {
      const operacion = await clienteApiDeFondo.getProgresoEnrolamiento();
      // An answer that came too late, or one without steps, leaves the last known steps on screen.
      if (!vigente() || !('pasos' in operacion)) return;
      ponerVista({ fase: 'pasos', operacion });
      if (operacion.terminado) onEnrolado(operacion);
    },
    enMarcha ? 1000 : null,
  );

  async function enviarAlta(paquete: string, reemplazar = false): Promise<void> {
    // A terminal code is caught before any request, with a text telling where it belongs.
    if (esCodigoTerminal(paquete))
      return ponerVista({ fase: 'resultado', tipo: 'mal', texto: ES_DE_TERMINAL });
    ponerVista({ fase: 'enviando' });
    try {
      const alta = await clienteApi.enrolarTunel(paquete, reemplazar);
      const operacion = 'operacion' in alta ? alta.operacion : undefined;
      ponerVista(
        operacion ? { fase: 'pasos', operacion } : { fase: 'resultado', tipo: 'bien', texto: GUARDADO },
      );
      // Without an operation there is nothing to follow, so the end is announced at once, with
      // undefined. An unfinished operation is left for the poll to announce.
      if (!operacion || operacion.terminado) onEnrolado(operacion);
    } catch (fallo) {
      ponerVista(vistaDeFallo(fallo, paquete, estadoActual));
    }
  }

  // Cancelling only puts the view back to rest; it sends nothing to the server.
  return { vista, enMarcha, enviarAlta, cancelar: () => ponerVista({ fase: 'reposo' }) };
}

function vistaDeFallo(fallo: unknown, paquete: string, estadoActual?: EnlaceActual): Vista {
  const mensaje = mensajeDeError(fallo);
  // The owner closed the prompt for the password.
  if (!mensaje) return { fase: 'reposo' };
  const detalle = fallo instanceof ErrorApi ? (fallo.detalle as AltaRechazada | undefined) : undefined;
  // The package is kept in the question so that, once accepted, enviarAlta can be called again
  // with it and reemplazar set to true.
  if (detalle?.codigo === 'ENROLAMIENTO_DISTINTO') return { fase: 'pregunta', paquete, cambio: detalle };
  return {
    fase: 'resultado',
    tipo: 'mal',
    texto: conSigueConectado(mensajeErrorEnlace(mensaje, detalle), estadoActual),
  };
}
