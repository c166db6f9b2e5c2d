// The registry of connected terminals: the way to reach one terminal alone.
import type { Server, Socket } from 'socket.io';

export type EquiposConectados = Map<string, Socket>;

export function equiposConectados(io: Server): EquiposConectados {
  const servidor = io as Server & { equiposConectados?: EquiposConectados };
  servidor.equiposConectados ??= new Map();
  return servidor.equiposConectados;
}
