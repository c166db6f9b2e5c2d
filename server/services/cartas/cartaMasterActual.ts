// Sends the menus back as they really are, so that the central server shows them and its voice agent reads them.
import { setImmediate as otroTurno } from 'node:timers/promises';
import { CARTAS, type CartaDeCanal } from '../../../comun/cartas.ts';
import type { Base } from '../../db/sqlite.ts';
import { enFila } from '../../utils/enFila.ts';
import { mensajeDe } from '../../utils/fallo.ts';
import type { Reloj } from '../../utils/reloj.ts';
import { borrarConfig, getConfig, setConfig } from '../config/configService.ts';
import { masterConfigurado } from '../equipos/enlaceMaster.ts';
import type { Log } from '../tunel/logger.ts';
import type { ClienteMaster } from '../tunel/protocolo/masterCliente.ts';
import { hashConfig } from '../tunel/protocolo/protocolo.ts';
import { claveDe } from './cartaMasterResultados.ts';
import { exportarCarta } from './exportarCarta.ts';

/** A burst of edits goes out once. */
const ESPERA_CAMBIOS_MS = 10_000;
const ESPERA_TRAS_FALLO_MS = 600_000;

export interface DependenciasDeActual {
  db: Base;
  cliente: Pick<ClienteMaster, 'cartaActual'>;
  log: Log;
  reloj: Reloj;
}

/** The menus are then sent again, whatever the central server was thought to have. */
export function olvidarCartasEnviadas(db: Base): void {
  for (const canal of CARTAS) borrarConfig(db, claveDe('carta_actual_hash', canal));
}

export function crearCartaActual({ db, cliente, log, reloj }: DependenciasDeActual) {
  /** All of them at a start: the program may have closed right after a change. */
  const porMirar = new Set<CartaDeCanal>(CARTAS);
  /** They go whatever the clock and their hash say, so that the central server sees each start. */
  const forzadas = new Set<CartaDeCanal>(['domicilio']);
  const vacias = new Set<CartaDeCanal>();
  const noAntesDe = new Map<CartaDeCanal, number>();
  let ultimoCambio = 0;

  async function enviarActual(): Promise<void> {
    for (const canal of CARTAS) {
      if (!db.isOpen || !masterConfigurado(db)) return;
      if (!toca(canal)) continue;
      // Before the export: a change made while this one travels marks the menu again.
      porMirar.delete(canal);
      if (await enviar(canal)) {
        forzadas.delete(canal);
      } else {
        porMirar.add(canal);
        noAntesDe.set(canal, reloj.ahora() + ESPERA_TRAS_FALLO_MS);
      }
      await otroTurno();
    }
  }

  function toca(canal: CartaDeCanal): boolean {
    const desconocida =
      (canal === 'kiosko' || canal === 'web') && getConfig(db, 'carta_master_multi') !== 'si';
    if (desconocida || reloj.ahora() < (noAntesDe.get(canal) ?? 0)) return false;
    const nuncaEnviada = !getConfig(db, claveDe('carta_actual_hash', canal)) && !vacias.has(canal);
    const cambiada = porMirar.has(canal) && reloj.ahora() - ultimoCambio >= ESPERA_CAMBIOS_MS;
    return forzadas.has(canal) || nuncaEnviada || cambiada;
  }

  /** True when nothing more is owed for that menu. */
  async function enviar(canal: CartaDeCanal): Promise<boolean> {
    const destino = canal === 'local' ? {} : { canal };
    const clave = claveDe('carta_actual_hash', canal);
    try {
      const carta = exportarCarta(db, destino);
      if (destino.canal && !carta.categorias.length) {
        vacias.add(canal);
        return true;
      }
      const hash = hashConfig({ ...carta, exportado_en: undefined });
      if (hash === getConfig(db, clave) && !forzadas.has(canal)) return true;
      const { ok, status } = await cliente.cartaActual({ hash, carta, ...destino });
      if (ok) setConfig(db, clave, hash);
      // With no answer it may have this one, and a return to the one before must not pass for no change.
      else if (!status) forzadas.add(canal);
      return ok;
    } catch (error) {
      log.warn(`carta actual${destino.canal ? ` (${canal})` : ''}: ${mensajeDe(error)}`);
      return false;
    }
  }

  return {
    enviarActual: (): Promise<void> => enFila(db, 'carta-actual', enviarActual),
    marcarCambiada(): void {
      for (const canal of CARTAS) porMirar.add(canal);
      ultimoCambio = reloj.ahora();
    },
  };
}
