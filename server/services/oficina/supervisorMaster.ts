// A forgotten supervisor PIN is set anew from the central server. The PIN goes into no log and no event.
import type { Base } from '../../db/sqlite.ts';
import { mensajeDe } from '../../utils/fallo.ts';
import type { ServidorIo } from '../../utils/io.ts';
import { esRegistro } from '../../utils/json.ts';
import { restablecerDesdeMaster } from '../personal/supervisorService.ts';
import type { Log } from '../tunel/logger.ts';
import type { SincronizadorMaster } from '../tunel/protocolo/esclavo.ts';

/**
 * Orders beyond these are neither applied nor acknowledged in the same call.
 */
const MAX_ORDENES = 20;

interface Dependencias extends Pick<SincronizadorMaster, 'registrarEvento'> {
  db: Base;
  io: Pick<ServidorIo, 'emit'>;
  log: Log;
}

export function crearSupervisorMaster({ db, io, registrarEvento, log }: Dependencias) {
  function aplicar(id: string, orden: unknown): void {
    // The change itself is made there; what follows only reports its outcome.
    const { resultado, motivo } = restablecerDesdeMaster(db, orden);
    if (resultado === 'aplicado') {
      log.info(`PIN de supervisor restablecido desde el master (${id})`);
      registrarEvento('supervisor_pin_restablecido', {
        severidad: 'info',
        detalles: { id, message: 'El PIN de supervisor se ha restablecido desde el master' },
      });
      // Emitted only after a PIN was really set, not for a repeated order.
      io.emit('supervisores:cambio');
    } else if (resultado !== 'repetido') {
      // A repeated order passes in silence, so it leaves no second event. A refused one is
      // reported but does not throw, and so it is acknowledged as well.
      log.warn(`orden de PIN de supervisor ${id} no aplicada: ${resultado}${motivo ? ` (${motivo})` : ''}`);
      registrarEvento('supervisor_pin_rechazado', {
        severidad: 'warning',
        detalles: { id, resultado, message: motivo ?? 'La orden había caducado' },
      });
    }
  }

  return {
    /** Acknowledges whatever repeating could not change; an order that could not be written comes again. */
    recibir(ordenes: unknown[]): string[] {
      const acks: string[] = [];
      for (const orden of ordenes.slice(0, MAX_ORDENES)) {
        const id = esRegistro(orden) ? orden.id : null;
        // Without a usable id there is nothing to acknowledge, so the order is skipped without a
        // log line.
        if (typeof id !== 'string' || !id || id.length > 40) continue;
        try {
          aplicar(id, orden);
          // Reached only if aplicar did not throw; an exception leaves the id out of the list.
          acks.push(id);
        } catch (error) {
          // Caught for each order, so that one failure does not stop those after it.
          log.error(`PIN de supervisor ${id}: ${mensajeDe(error)}`);
        }
      }
      return acks;
    },
  };
}
