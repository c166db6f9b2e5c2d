// The registry of connected terminals: the way to reach one terminal alone.
import type { Socket } from 'socket.io';
import type { ServidorIo } from '../../utils/io.ts';

type EquiposConectados = Map<string, Socket>;
type AlConectar = (socket: Socket) => void;

interface Registro {
  equiposConectados?: EquiposConectados;
  esperasDeEquipos?: Map<string, Set<AlConectar>>;
}

export function equiposConectados(io: ServidorIo): EquiposConectados {
  const servidor = io as ServidorIo & Registro;
  servidor.equiposConectados ??= new Map();
  return servidor.equiposConectados;
}

function esperasDe(io: ServidorIo, equipo: string): Set<AlConectar> {
  const servidor = io as ServidorIo & Registro;
  servidor.esperasDeEquipos ??= new Map();
  return servidor.esperasDeEquipos.getOrInsertComputed(equipo, () => new Set());
}

/** Its latest connection takes the place of the one before, which may be dead without anybody knowing yet. */
export function anotarConexion(io: ServidorIo, equipo: string, socket: Socket): void {
  equiposConectados(io).set(equipo, socket);
  const esperas = [...esperasDe(io, equipo)];
  for (const alConectar of esperas) alConectar(socket);
}

/** The terminal's next connection, if it comes within that time. */
export function proximaConexion(io: ServidorIo, equipo: string, ms: number): Promise<Socket | null> {
  const esperas = esperasDe(io, equipo);
  const { promise, resolve } = Promise.withResolvers<Socket | null>();
  const reloj = setTimeout(resolve, ms, null).unref();
  esperas.add(resolve);
  return promise.finally(() => {
    clearTimeout(reloj);
    esperas.delete(resolve);
  });
}
