// A payment that the staff has to look into is acknowledged, so it is announced only once. The start's first
// heartbeat comes before the program opens, and the login screen shows no notices: such a warning waits.
import type { ServidorIo } from '../../utils/io.ts';

const MAX_EN_ESPERA = 50;

/** The warning is emitted at once, and again for the first screen that shows notices if none does now. */
export type AvisarDeDinero = (emitir: (a: Pick<ServidorIo, 'emit'>) => unknown) => void;

export function crearAvisosDeDinero(io: ServidorIo): AvisarDeDinero {
  const aLaVista = new Set<string>();
  let enEspera: Parameters<AvisarDeDinero>[0][] = [];

  io.on('connection', (socket) => {
    socket.on('disconnect', () => aLaVista.delete(socket.id));
    socket.on('avisos:a_la_vista', (si) => {
      if (si !== true) return void aLaVista.delete(socket.id);
      aLaVista.add(socket.id);
      for (const emitir of enEspera.splice(0)) emitir(socket);
    });
  });

  return (emitir) => {
    emitir(io);
    if (!aLaVista.size) enEspera = [...enEspera, emitir].slice(-MAX_EN_ESPERA);
  };
}
