// Who is connected: each terminal keeps one connection of its own, its latest.
import type { Base } from '../db/sqlite.ts';
import { anotarConexion, equiposConectados } from '../services/equipos/equiposConectados.ts';
import { retirarDuplicados } from '../services/equipos/terminalesService.ts';
import type { ServidorIo } from '../utils/io.ts';

export function attachSockets(io: ServidorIo, db?: Base): void {
  vigilarConexiones(io);
  const conectados = equiposConectados(io);
  io.on('connection', (socket) => {
    console.log('[socket] cliente conectado', socket.id);
    socket.on('disconnect', () => console.log('[socket] cliente desconectado', socket.id));
    const { terminalId } = socket.data as { terminalId?: number };
    if (terminalId === undefined) return;
    const equipo = `t${terminalId}`;
    anotarConexion(io, equipo, socket);
    if (db) avisarDeRetirados(io, db, terminalId);
    io.emit('equipos:conexion', { equipo, conectado: true });
    socket.on('disconnect', () => {
      // A newer connection of the same terminal may have taken the place.
      if (conectados.get(equipo) !== socket) return;
      conectados.delete(equipo);
      io.emit('equipos:conexion', { equipo, conectado: false });
    });
  });
}

/** Bounds the work that a stranger can cause before his token is seen. */
function vigilarConexiones(io: ServidorIo): void {
  io.engine.on('connection', (conexion) => {
    let entradas = 0;
    conexion.on('data', (datos: unknown) => {
      // A screen comes in once. Thousands of tries fit in one packet, and each would be judged.
      if (String(datos).startsWith('0') && ++entradas > 1) conexion.close(true);
    });
    // Without this the rest of a packet that is too large would still be read.
    conexion.on(
      'close',
      (motivo: string) => motivo === 'transport error' && conexion.transport.socket?.terminate(),
    );
  });
}

function avisarDeRetirados(io: ServidorIo, db: Base, terminalId: number): void {
  try {
    const retirados = retirarDuplicados(db, terminalId, (id) => equiposConectados(io).has(`t${id}`));
    if (retirados.length) io.emit('equipos:cambio');
  } catch (error) {
    console.error('[socket] no se pudieron retirar las altas repetidas:', (error as Error).message);
  }
}
