// The server at the end of the tunnel's reverse forward. It is bound to this PC alone.
import { once } from 'node:events';
import { createServer, type RequestListener, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { EstadoListener } from '../../../../comun/tipos/enlace.ts';
import { crearAlarma, type Reloj } from '../../../utils/reloj.ts';
import type { Log } from '../logger.ts';

const REINTENTO_MS = 15_000;
/**
 * Shared by every closed state. A failed bind spreads it and fills in only `error`, so that
 * `escuchando` and `puerto` cannot disagree with it.
 */
const CERRADO: EstadoListener = { escuchando: false, puerto: null, error: null };

interface Dependencias {
  /** 0 means any free port; without a valid one the listener stays closed. */
  obtenerPuerto(): number | undefined;
  atender: RequestListener;
  reloj: Reloj;
  log: Log;
}

export function crearListenerNotify({ obtenerPuerto, atender, reloj, log }: Dependencias) {
  const reintento = crearAlarma(reloj);
  let enMarcha = false;
  // `puerto` here is the port that was asked for, not the one obtained. With 0 the system may give
  // 51234: `estado` shows 51234 while this keeps 0, so the next adjustment finds 0 equal to 0 and
  // leaves the server alone.
  let actual: { http: Server; puerto: number } | undefined;
  let estado = CERRADO;
  let turno = Promise.resolve();

  /** Binds, moves or closes as the settings now say. It never fails: a busy port is tried again. */
  function sincronizar(): Promise<void> {
    // Each adjustment waits for the one before it, so two of them never change `actual` and
    // `estado` at once. The `catch` keeps the chain resolved: a rejected link would make every
    // later `then` skip its work.
    turno = turno.then(ajustar).catch((error: Error) => log.error(`listener notify: ${error.message}`));
    return turno;
  }

  async function ajustar(): Promise<void> {
    reintento.quitar();
    const puerto = enMarcha ? obtenerPuerto() : undefined;
    if (actual && actual.puerto === puerto) return;
    await cerrar();
    if (puerto !== undefined) await abrir(puerto);
  }

  async function abrir(puerto: number): Promise<void> {
    const http = createServer(atender);
    try {
      // `once` rejects if the server emits 'error' first, which is how a busy port reaches the
      // `catch`.
      await once(http.listen(puerto, '127.0.0.1'), 'listening');
    } catch (causa) {
      const { code, message } = causa as NodeJS.ErrnoException;
      estado = { ...CERRADO, error: code === 'EADDRINUSE' ? `El puerto ${puerto} ya está en uso.` : message };
      log.error(`listener notify: ${estado.error}`);
      reintento.poner(REINTENTO_MS, sincronizar);
      return;
    }
    // From here on `once` no longer listens for errors, and an 'error' event without a listener
    // would be thrown.
    http.on('error', ({ message }) => log.error(`listener notify: ${message}`));
    actual = { http, puerto };
    estado = { escuchando: true, puerto: (http.address() as AddressInfo).port, error: null };
    log.info(`listener notify escuchando en 127.0.0.1:${estado.puerto}`);
  }

  async function cerrar(): Promise<void> {
    const http = actual?.http;
    actual = undefined;
    estado = CERRADO;
    if (!http) return;
    // `close` alone waits for open connections, so a client that keeps one alive could hold up
    // 'close', and with it the next bind.
    http.close().closeAllConnections();
    await once(http, 'close');
  }

  return {
    sincronizar,
    estado: (): EstadoListener => ({ ...estado }),
    arrancar(): Promise<void> {
      enMarcha = true;
      return sincronizar();
    },
    detener(): Promise<void> {
      enMarcha = false;
      return sincronizar();
    },
  };
}
