/*
 * Feeds one monitor from several sources and exposes the state it reports. Pings, window events
 * and socket failures all end in the monitor, which passes changes to the React state through
 * alCambiar. While that state is 'conectado', a poll also revives a socket that has stopped
 * trying. Each ping tells the send queue whether the link is cut.
 */
import { useEffect, useState } from 'react';
import { type AvisoDelPrincipal, tokenTerminal, urlApi } from '../../../utils/servidor/baseApi.ts';
import { conectarSocket } from '../../../utils/servidor/conectarSocket.ts';
import {
  crearMonitorPrincipal,
  type EstadoDelPrincipal,
  pingPrincipal,
} from '../../../utils/servidor/conexionPrincipal.ts';
import { colaEnvios } from '../../../utils/servidor/envioSeguro.ts';
import { usarEvento } from '../../../utils/servidor/usarEvento.ts';
import { usarSondeo } from '../../../utils/usarSondeo.ts';

const RECONECTAR_MS = 5000;

/** The link with the principal, as its pings, every request and the real-time connection show it. */
export function usarMonitor() {
  const [estado, alCambiar] = useState<EstadoDelPrincipal>(tokenTerminal() ? 'conectado' : 'no_autorizado');
  // The initialiser runs once per mount, so renders share one monitor and the effect below does
  // not restart.
  const [monitor] = useState(() => crearMonitorPrincipal({ ping, alCambiar }));

  useEffect(() => {
    const socket = conectarSocket();
    // A socket failure carries no reason, so it is reported as a plain loss and not as a
    // revocation.
    const alFallar = () => monitor.informar({ ok: false });
    const alAvisar = (evento: Event) => monitor.informar((evento as CustomEvent<AvisoDelPrincipal>).detail);
    window.addEventListener('tavol:principal', alAvisar);
    socket.on('disconnect', alFallar).on('connect_error', alFallar);
    monitor.iniciar();
    // The socket comes from conectarSocket and is not closed here; only these listeners go, which
    // needs the same function references that were added.
    return () => {
      monitor.detener();
      socket.off('disconnect', alFallar).off('connect_error', alFallar);
      window.removeEventListener('tavol:principal', alAvisar);
    };
  }, [monitor]);
  usarEvento('terminal:revocado', () => monitor.informar({ ok: false, revocado: true }));
  // A connection that was refused does not try again by itself.
  usarSondeo(
    () => conectarSocket().active || conectarSocket().connect(),
    estado === 'conectado' ? RECONECTAR_MS : null,
  );

  return { estado, comprobarAhora: monitor.comprobarAhora };
}

async function ping(): Promise<AvisoDelPrincipal> {
  const aviso = await pingPrincipal(urlApi(), tokenTerminal());
  // Being revoked or not authorised is a refusal, not a cut, so the queue is told of a cut only
  // for other failures.
  colaEnvios.marcarCorte(!aviso.ok && !aviso.revocado && !aviso.noAutorizado);
  return aviso;
}
