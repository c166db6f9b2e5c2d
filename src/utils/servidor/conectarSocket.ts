import { io, type Socket } from 'socket.io-client';
import { tokenTerminal, urlApi } from './baseApi.ts';

let conexion: Socket | undefined;

/** The window's one real-time connection; it reconnects by itself. */
export function conectarSocket(): Socket {
  const terminalToken = tokenTerminal();
  conexion ??= io(urlApi(), {
    transports: ['websocket', 'polling'],
    ...(terminalToken ? { auth: { terminalToken } } : {}),
  });
  return conexion;
}
