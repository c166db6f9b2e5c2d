import type { Server } from 'socket.io';
import type { Eventos, NombreDeEvento } from '../../comun/eventos.ts';

type Emisiones = {
  [N in NombreDeEvento]: (...datos: undefined extends Eventos[N] ? [Eventos[N]?] : [Eventos[N]]) => void;
};

/** The real-time channel. Screens only listen on it. */
export type ServidorIo = Server<Record<never, never>, Emisiones>;
