// Watches one printer, so that the central server learns when the restaurant cannot print.
import type { EstadoImpresoraVigilada } from '../../../../comun/tipos/enlace.ts';
import type { ImpresoraWindows } from '../../../../comun/tipos/puente.ts';
import type { Base } from '../../../db/sqlite.ts';
import { mensajeDe } from '../../../utils/fallo.ts';
import { crearAlarma, type Reloj } from '../../../utils/reloj.ts';
import { getConfig } from '../../config/configService.ts';
import type { Log } from '../logger.ts';

const INTERVALO_DEFECTO_S = 30;
/**
 * `ok` starts as true so that the first check has something to compare with: a printer that fails
 * from the start is reported, and one that works from the start causes no event.
 */
const SIN_VIGILAR = { comprobado: false, ok: true, error: null, habilitado: false, nombre: '', en: null };

interface CambioDeImpresora {
  tipo: 'printer_error' | 'printer_recovered';
  mensaje: string;
  nombre: string;
}

interface Dependencias {
  db: Base;
  listar(): Promise<Pick<ImpresoraWindows, 'nombre' | 'conectada'>[]>;
  /** It is told of a change only, never of a state that lasts. */
  alCambiar(cambio: CambioDeImpresora): void;
  reloj: Reloj;
  log: Log;
}

export function crearMonitorImpresora({ db, listar, alCambiar, reloj, log }: Dependencias) {
  const proxima = crearAlarma(reloj);
  let estado: EstadoImpresoraVigilada = SIN_VIGILAR;
  let intervaloS = INTERVALO_DEFECTO_S;
  let enMarcha = false;

  // The settings are read at every check, so a change counts from the next one. When watching is
  // off, the state goes back to `ok: true` without calling `alCambiar`. A fault pending at that
  // moment gets no recovery event, and it is reported again if watching returns and the printer
  // still fails.
  async function comprobarAhora(): Promise<void> {
    const { nombre, habilitado } = leerConfigMonitor(db);
    if (!habilitado) {
      estado = { ...SIN_VIGILAR, nombre };
      return;
    }
    const error = await porQueNoResponde(nombre);
    // `detener` may have been called during the wait, and then the result is dropped. For the same
    // reason, a check asked for before `arrancar` leaves the state as it was, unless watching is
    // off.
    if (!enMarcha) return;
    // Checks may overlap: each one compares with the check that ended before it.
    const respondia = estado.ok;
    estado = { comprobado: true, ok: !error, error, habilitado, nombre, en: reloj.ahora() };
    // Results of fail, fail, good give one `printer_error`, nothing, and one `printer_recovered`.
    // If only the reason changes between two failures, `estado` shows the new text but no event
    // goes out.
    if (error && respondia) {
      log.warn(`impresora: ${error}`);
      alCambiar({ tipo: 'printer_error', mensaje: error, nombre });
    } else if (!error && !respondia) {
      log.info(`impresora "${nombre}" vuelve a responder`);
      alCambiar({ tipo: 'printer_recovered', mensaje: 'La impresora vuelve a responder', nombre });
    }
  }

  async function porQueNoResponde(nombre: string): Promise<string | null> {
    // Possible when the setting is 'si' but no printer has been named.
    if (!nombre) return 'Sin impresora configurada';
    try {
      const impresora = (await listar()).find((una) => una.nombre === nombre);
      if (!impresora) return `No se encuentra la impresora "${nombre}"`;
      return impresora.conectada ? null : `La impresora "${nombre}" no responde`;
    } catch (error) {
      // A listing that fails counts as a printer that does not respond, so it can raise
      // `printer_error` too.
      return `No se pudo consultar las impresoras: ${mensajeDe(error)}`;
    }
  }

  async function vigilar(): Promise<void> {
    try {
      await comprobarAhora();
      // If the check or this read throws, the last known interval stays in use and the watch goes
      // on.
      if (enMarcha) intervaloS = leerConfigMonitor(db).intervaloS;
    } catch (error) {
      log.error(`error inesperado en el monitor de impresora: ${mensajeDe(error)}`);
    }
    // Set once the check has ended, so a slow listing delays the next round.
    if (enMarcha) proxima.poner(intervaloS * 1000, vigilar);
  }

  return {
    comprobarAhora,
    actual: (): EstadoImpresoraVigilada => ({ ...estado }),
    arrancar(): void {
      // A second call would start another round beside the one already running.
      if (enMarcha) return;
      enMarcha = true;
      void vigilar();
    },
    detener(): void {
      enMarcha = false;
      proxima.quitar();
    },
  };
}

/** Until the central server says otherwise, the ticket printer is watched when there is one. */
function leerConfigMonitor(db: Base): { nombre: string; habilitado: boolean; intervaloS: number } {
  const nombre = (
    getConfig(db, 'monitor_impresora_nombre') ||
    getConfig(db, 'impresora_nombre') ||
    ''
  ).trim();
  // Unset or empty leaves the decision to the name; any other text than 'si' turns the watch off.
  const activa = getConfig(db, 'monitor_impresora_activa');
  // Text that is not a number, and 0, give 30 seconds. The limits below then turn 5 into 10 and
  // 7200 into 3600.
  const segundos = Number(getConfig(db, 'monitor_impresora_intervalo_s')) || INTERVALO_DEFECTO_S;
  return {
    nombre,
    habilitado: activa ? activa === 'si' : !!nombre,
    intervaloS: Math.min(3600, Math.max(10, Math.round(segundos))),
  };
}
