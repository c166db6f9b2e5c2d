// The registry of connected terminals: the way to reach one terminal alone.
import type { Socket } from 'socket.io';
import type { ServidorIo } from '../../utils/io.ts';

type EquiposConectados = Map<string, Socket>;

export function equiposConectados(io: ServidorIo): EquiposConectados {
  const servidor = io as ServidorIo & { equiposConectados?: EquiposConectados };
  servidor.equiposConectados ??= new Map();
  return servidor.equiposConectados;
}
