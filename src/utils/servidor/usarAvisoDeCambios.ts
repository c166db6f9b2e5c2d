/*
 * Turns many kinds of signal into few reloads of a screen. `vigilarCambios` does the work on the
 * socket, window and document it is handed, and every signal ends in one shared timer;
 * `usarAvisoDeCambios` ties it to a component's life with the real ones.
 */
import { useEffect } from 'react';
import type { Ambito, NombreDeEvento } from '../../../comun/eventos.ts';
import { usarUltima } from '../usarUltima.ts';
import { conectarSocket } from './conectarSocket.ts';

const PLIEGUE_MS = 250;
const INTERVALO_REFRESCO_MS = 60_000;

interface Emisor {
  on(evento: string, oir: (datos?: unknown) => void): unknown;
  off(evento: string, oir: (datos?: unknown) => void): unknown;
}

export interface PartesDeVigilancia {
  socket: Emisor & { io: Emisor };
  ventana: Pick<Window, 'addEventListener' | 'removeEventListener'>;
  documento: Pick<Document, 'addEventListener' | 'removeEventListener' | 'visibilityState'>;
}

/** Calls `recargar` once after each burst of reasons to do so; returns what ends the watch. */
export function vigilarCambios(
  ambitos: readonly string[],
  eventos: readonly string[],
  recargar: () => void,
  { socket, ventana, documento }: PartesDeVigilancia,
): () => void {
  let pendiente: ReturnType<typeof setTimeout> | undefined;
  const disparar = () => {
    // Each reason restarts the wait: with reasons at 0 and 200 ms, the one reload comes at 450 ms.
    clearTimeout(pendiente);
    pendiente = setTimeout(recargar, PLIEGUE_MS);
  };
  const siVisible = () => {
    // Visibility counts when the signal comes, not when the timer ends. Socket events skip this
    // test, so they reload a hidden screen too.
    if (documento.visibilityState === 'visible') disparar();
  };
  const alCambiarDatos = (datos?: unknown) => {
    const ambito = (datos as { ambito?: string } | null | undefined)?.ambito;
    // A change that names no area may concern anything, so it reloads whatever the list holds.
    if (!ambito || ambitos.includes(ambito)) disparar();
  };
  const periodo = setInterval(siVisible, INTERVALO_REFRESCO_MS);
  const sueltos = ['connect', ...eventos];
  socket.on('datos:cambio', alCambiarDatos);
  for (const evento of sueltos) socket.on(evento, disparar);
  socket.io.on('reconnect', disparar);
  ventana.addEventListener('focus', siVisible);
  documento.addEventListener('visibilitychange', siVisible);
  return () => {
    clearInterval(periodo);
    // Without this, a reload already waiting would still run after the end.
    clearTimeout(pendiente);
    socket.off('datos:cambio', alCambiarDatos);
    for (const evento of sueltos) socket.off(evento, disparar);
    socket.io.off('reconnect', disparar);
    ventana.removeEventListener('focus', siVisible);
    documento.removeEventListener('visibilitychange', siVisible);
  };
}

/**
 * Keeps a screen current: reloads when the principal says that one of these areas changed, on the extra events,
 * after a cut, when the window comes back to the front, and every minute while it is visible.
 */
export function usarAvisoDeCambios(
  ambitos: readonly Ambito[],
  recargar: () => void,
  eventos: readonly NombreDeEvento[] = [],
): void {
  const ultima = usarUltima(recargar);
  // Callers may pass a new array on each render; the joined text stays equal while the names do,
  // so the effect does not subscribe again. No name may contain `|`.
  const claveAmbitos = ambitos.join('|');
  const claveEventos = eventos.join('|');
  useEffect(() => {
    // An empty list joins to an empty text, which splits into one empty name; the filter drops it.
    const partes = (clave: string) => clave.split('|').filter(Boolean);
    const socket = conectarSocket() as unknown as PartesDeVigilancia['socket'];
    return vigilarCambios(partes(claveAmbitos), partes(claveEventos), () => ultima.current(), {
      socket,
      ventana: window,
      documento: document,
    });
  }, [claveAmbitos, claveEventos, ultima]);
}
