import type { Server } from 'socket.io';
import type { Eventos, NombreDeEvento } from '../../comun/eventos.ts';

type Emisiones = {
  [N in NombreDeEvento]: (...datos: undefined extends Eventos[N] ? [Eventos[N]?] : [Eventos[N]]) => void;
};

/** The real-time channel. All that a screen says on it is whether it is showing notices. */
export type ServidorIo = Server<{ 'avisos:a_la_vista'(si: unknown): void }, Emisiones>;
