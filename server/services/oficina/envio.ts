// One run of the office sync: where the central server stands, then what it lacks, kind by kind and in order.
import { transaccion } from '../../db/sqlite.ts';
import { mensajeDe } from '../../utils/fallo.ts';
import { esRegistro } from '../../utils/json.ts';
import { getConfig, setConfig } from '../config/configService.ts';
import type { ClienteMaster } from '../tunel/protocolo/masterCliente.ts';
import type { ResultadoMaster } from '../tunel/protocolo/peticionMaster.ts';
import { aIsoZ } from '../tunel/protocolo/protocolo.ts';
import {
  aceptarCursor,
  anotarEnvio,
  anotarIntento,
  apartar,
  type Cambio,
  confirmar,
  proximoLote,
} from './cambios.ts';
import { consolidar, type Taller } from './consolidar.ts';
import { oficinaActiva } from './marcas.ts';
import { TIPOS, type TipoDeRegistro } from './oficinaPayloads.ts';

/**
 * The most changes of each kind in one request; `proximoLote` may cut a batch shorter by its
 * length in characters.
 */
const LOTE_MAX = { ventas: 100, facturas: 20, cierres: 100, anulaciones: 100, descuentos: 100 };
/** The central server allows 120; the rest is for the heartbeat and the other services. */
const PETICIONES_POR_MINUTO = 90;
const MINUTO_MS = 60_000;
const ESPERA_FALLO_MIN_MS = 5000;
const ESPERA_FALLO_MAX_MS = 60_000;
const ESPERA_MASTER_ANTIGUO_MS = 30 * MINUTO_MS;
const REFRESCO_SINCRONIZADO_MS = 60_000;

export interface DependenciasDelEnvio extends Taller {
  cliente: Pick<ClienteMaster, 'sync' | 'syncEstado'>;
}

/** Each step gives whether the run goes on; one that says no has set the wait before the next run. */
export function crearEnvio(dependencias: DependenciasDelEnvio) {
  const { db, cliente, log, reloj } = dependencias;
  /** Below `LOTE_MAX` while the central server refuses whole batches. */
  const limites = { ...LOTE_MAX };
  // When each request of the last minute was let through; `pedirTurno` drops the older ones.
  let peticiones: number[] = [];
  // Only `esperando` reads it: `correr` itself does not check the wait.
  let noAntesDe = 0;
  let fallos = 0;
  // False makes the next run read the central server's cursors before it sends. Every failure sets
  // it back, since what the server holds is then uncertain.
  let estadoLeido = false;

  async function enviarTodo(): Promise<void> {
    await consolidar(dependencias);
    if (!estadoLeido) {
      if (!(await leerEstadoDelMaster())) return;
      // Reading the cursors may have asked for a kind's whole history again, and those marks have
      // to become changes before the loop below looks for them.
      await consolidar(dependencias);
    }
    for (const tipo of TIPOS) {
      // It ends because each batch that lets the run go on has confirmed changes, set some aside
      // or lowered the limit of its kind.
      for (;;) {
        if (!oficinaActiva(db)) return;
        const lote = proximoLote(db, tipo, limites[tipo]);
        if (!lote.length) break;
        if (!(await enviarLote(tipo, lote))) return;
      }
    }
    const ultimo = Date.parse(getConfig(db, 'oficina_ultimo_sync') ?? '');
    // With no date stored, `ultimo` is NaN, the comparison is false and the date gets written. The
    // absolute value does the same when the clock was put back by a minute or more.
    const reciente = Math.abs(reloj.ahora() - ultimo) < REFRESCO_SINCRONIZADO_MS;
    if (!reciente) setConfig(db, 'oficina_ultimo_sync', aIsoZ(reloj.ahora()));
    mostrarError('');
    fallos = 0;
  }

  async function leerEstadoDelMaster(): Promise<boolean> {
    if (!oficinaActiva(db) || !pedirTurno()) return false;
    const respuesta = await cliente.syncEstado();
    if (!oficinaActiva(db)) return false;
    if (!respuesta.ok) return noAtendida(respuesta);
    const tipos = esRegistro(respuesta.json?.tipos) ? respuesta.json.tipos : {};
    const vaciados = transaccion(db, () =>
      TIPOS.filter((tipo) => {
        const suyo = tipos[tipo];
        const cursor = esRegistro(suyo) ? Number(suyo.cursor) : Number.NaN;
        // A kind without a usable cursor is skipped: `aceptarCursor` may delete all the changes of
        // a kind, so it must not run on a missing figure.
        return Number.isSafeInteger(cursor) && cursor >= 0 && aceptarCursor(db, tipo, cursor, reloj.ahora());
      }),
    );
    if (vaciados.length) {
      log.warn(
        `oficina: el master tiene menos datos de los esperados (${vaciados.join(', ')}): se reenvía todo el histórico`,
      );
    }
    estadoLeido = true;
    return true;
  }

  async function enviarLote(tipo: TipoDeRegistro, lote: Cambio[]): Promise<boolean> {
    if (!pedirTurno()) return false;
    anotarEnvio(db, lote, reloj.ahora());
    // `seq` goes last so that it wins over a field of that name in the payload.
    const items = lote.map(({ payload, seq }) => ({ ...JSON.parse(payload), seq }));
    const respuesta = await cliente.sync(tipo, items);
    // The base may have been closed during the request, and everything below writes to it.
    if (!db.isOpen) return false;
    if (respuesta.ok) return aceptado(tipo, lote, respuesta);
    if (respuesta.status === 400) apartarInvalidos(tipo, lote, respuesta);
    else if (respuesta.status === 413) reducir(tipo, lote);
    else {
      // Only the first change of the batch carries the attempt and the error code.
      if (respuesta.status !== 404) anotarIntento(db, lote.slice(0, 1), codigoDe(respuesta).slice(0, 100));
      return noAtendida(respuesta);
    }
    return true;
  }

  function aceptado(tipo: TipoDeRegistro, lote: Cambio[], { json }: ResultadoMaster): boolean {
    const ids = new Set(Array.isArray(json?.confirmados) ? json.confirmados.map(String) : []);
    const cursor = Number.isInteger(json?.cursor) ? Number(json?.cursor) : 0;
    // Either proof is enough: with a cursor of 105, changes 103 and 105 are confirmed, and 108
    // only if its id is listed. An answer without a whole cursor counts as 0, which leaves just
    // the ids.
    const { si = [], no = [] } = Object.groupBy(lote, ({ registro_id, seq }) =>
      ids.has(registro_id) || seq <= cursor ? 'si' : 'no',
    );
    transaccion(db, () => {
      anotarIntento(db, no);
      if (!si.length) return;
      confirmar(db, si, reloj.ahora());
      setConfig(db, 'oficina_ultimo_sync', aIsoZ(reloj.ahora()));
      mostrarError('');
    });
    // The same batch would go round for ever.
    if (!si.length) return fallar(`El master no confirmó ${tipo}`);
    fallos = 0;
    limites[tipo] = LOTE_MAX[tipo];
    return true;
  }

  /** A refusal that names no change is narrowed down by sending them one by one. */
  function apartarInvalidos(tipo: TipoDeRegistro, lote: Cambio[], { error }: ResultadoMaster): void {
    const detalles = error?.details ?? [];
    // "items[3]" gives 3. A detail without a position gives NaN, which matches no index.
    const posiciones = detalles.map((detalle) => Number(/items\[(\d+)\]/.exec(detalle)?.[1]));
    const invalidos = lote.filter((_, i) => lote.length === 1 || posiciones.includes(i));
    const motivo = `${(error?.message || 'rechazado por el master').slice(0, 200)} ${detalles.join('; ')}`;
    if (!invalidos.length) limites[tipo] = 1;
    apartar(db, invalidos, motivo);
    for (const { registro_id } of invalidos) {
      log.warn(`oficina: el master rechaza ${tipo} ${registro_id}: ${motivo}`.slice(0, 400));
    }
  }

  function reducir(tipo: TipoDeRegistro, lote: Cambio[]): void {
    if (lote.length > 1) {
      // Halves what was really sent, not the limit, as the batch may have been shorter: 100 goes
      // to 50, 25, 12, 6, 3 and 1.
      limites[tipo] = Math.floor(lote.length / 2);
      return;
    }
    // It cannot be split any further, and left pending it would come first again and block its
    // kind.
    apartar(db, lote, 'demasiado grande');
    log.warn(`oficina: ${tipo} ${lote[0]?.registro_id} es demasiado grande para el master: se aparta`);
  }

  /** A 404 is a central server without the sync, and no failure. Refused credentials are shown by the link. */
  function noAtendida(respuesta: ResultadoMaster): false {
    if (respuesta.status !== 404) {
      return fallar(respuesta.clase === 'auth' ? null : codigoDe(respuesta), respuesta.retryAfterS);
    }
    noAntesDe = reloj.ahora() + ESPERA_MASTER_ANTIGUO_MS;
    // Whatever answers after the wait may be another installation.
    estadoLeido = false;
    mostrarError('');
    return false;
  }

  function fallar(error: string | null, retryAfterS: number | null = null): false {
    // The waits are 5, 10, 20 and 40 seconds, then 60 for each further failure until a success
    // resets the count.
    const creciente = Math.min(ESPERA_FALLO_MAX_MS, ESPERA_FALLO_MIN_MS * 2 ** fallos++);
    // The longer wait wins: on a third failure, a `retryAfterS` of 90 gives 90 seconds and not 20,
    // even above the maximum.
    noAntesDe = reloj.ahora() + Math.max(creciente, (retryAfterS ?? 0) * 1000);
    estadoLeido = false;
    if (error !== null) mostrarError(error.slice(0, 200));
    return false;
  }

  function mostrarError(error: string): void {
    if ((getConfig(db, 'oficina_error') ?? '') !== error) setConfig(db, 'oficina_error', error);
  }

  function pedirTurno(): boolean {
    const ahora = reloj.ahora();
    peticiones = peticiones.filter((cuando) => cuando > ahora - MINUTO_MS);
    const libre = peticiones.length < PETICIONES_POR_MINUTO;
    if (libre) peticiones.push(ahora);
    else noAntesDe = Math.min(...peticiones) + MINUTO_MS + 50;
    return libre;
  }

  return {
    async correr(): Promise<void> {
      try {
        await enviarTodo();
      } catch (error) {
        // `fallar` stores the error, which a closed base cannot take.
        if (!db.isOpen) return;
        log.error(`oficina: ${mensajeDe(error)}`);
        fallar(mensajeDe(error));
      }
    },
    esperando: (): boolean => reloj.ahora() < noAntesDe,
    olvidarCursores(): void {
      estadoLeido = false;
    },
  };
}

const codigoDe = ({ error, status }: ResultadoMaster): string => error?.code || `HTTP ${status}`;
