// Empties the event queue in order. An event leaves it only when confirmed, or when refused on its own.
import type { Base } from '../../../db/sqlite.ts';
import type { Log } from '../logger.ts';
import { type EventoPendiente, marcarEnviados, pendientes } from './colaEventos.ts';
import { type ClienteMaster, MAX_EVENTOS_POR_PETICION } from './masterCliente.ts';
import { codigoDe, type ResultadoMaster } from './peticionMaster.ts';

const MAX_LOTES = 40;

/** Makes a call that takes care of refused credentials; null means that the caller has to stop. */
export type Llamar = (llamada: () => Promise<ResultadoMaster>) => Promise<ResultadoMaster | null>;

interface Dependencias {
  db: Base;
  cliente: Pick<ClienteMaster, 'enviarEventos'>;
  log: Log;
  llamar: Llamar;
  puedeHablar(): boolean;
}

export async function vaciarCola({ db, cliente, log, llamar, puedeHablar }: Dependencias): Promise<void> {
  /** Whether the flush goes on. */
  async function enviar(lote: EventoPendiente[], aislado = false): Promise<boolean> {
    if (!puedeHablar()) return false;
    const eventos = lote.map(({ evento }) => evento);
    const resultado = await llamar(() => cliente.enviarEventos(eventos));
    if (!resultado) return false;
    if (resultado.clase === 'reintentable') {
      log.warn(`eventos sin enviar (${codigoDe(resultado)}); siguen en la cola`);
      return false;
    }
    if (!resultado.ok && !aislado) {
      for (const uno of lote) if (!(await enviar([uno], true))) return false;
      return true;
    }
    if (!resultado.ok) {
      log.warn(`el master rechazó el evento ${eventos[0]?.type} (${codigoDe(resultado)}): se descarta`);
    }
    marcarEnviados(
      db,
      lote.map(({ id }) => id),
    );
    return true;
  }

  for (let pasada = 0; pasada < MAX_LOTES && puedeHablar(); pasada++) {
    const lote = pendientes(db, MAX_EVENTOS_POR_PETICION);
    if (!lote.length || !(await enviar(lote))) return;
  }
}
