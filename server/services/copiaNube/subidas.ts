// A run of attempts at an upload, one run at a time, and the state that the screens follow.

import type {
  EstadoCopiaNube,
  MarchaDeCopiaNube,
  OrigenDeCopia,
  UltimaCopiaNube,
} from '../../../comun/tipos/copiaNube.ts';
import { transaccion } from '../../db/sqlite.ts';
import { mensajeDe } from '../../utils/fallo.ts';
import type { ServidorIo } from '../../utils/io.ts';
import { crearAlarma } from '../../utils/reloj.ts';
import { enElActo, fueraDePeticion } from '../../utils/segundoPlano.ts';
import { relevoEnCurso } from '../equipos/enlaceMaster.ts';
import { ahoraIso, type Encargo, intentarSubida, type MediosDeSubida, type Resultado } from './intento.ts';
import { fracaso, noCupo } from './interpretarRespuesta.ts';
import { anotar, anotarTrasCierre, copiaDescrita, hayMaster, leer, loRecordado } from './registro.ts';

/**
 * Entry i is the wait after attempt i + 1: one minute after the first, fifteen after the fifth.
 * Five waits make six attempts, with 51 minutes of waiting in all.
 */
const ESPERAS_MS = [1, 5, 15, 15, 15].map((minutos) => minutos * 60_000);
const MAX_INTENTOS = ESPERAS_MS.length + 1;
const FALLOS_PARA_AVISO = 3;

/**
 * Marked as retryable so that `recordar` leaves a pending note for a run cut short by the close,
 * unless it was a periodic one.
 */
const DETENIDO = fracaso('DETENIDO', 'La aplicación se está cerrando.', true);

export interface Subida {
  iniciada: boolean;
  motivo?: 'sin_master' | 'relevo_en_curso' | 'en_curso' | 'desactivado';
  /** The end of the run that has started, or that was in the way. It never rejects. */
  promesa?: Promise<Resultado>;
}

interface Ejecucion extends Encargo {
  fin: PromiseWithResolvers<Resultado>;
  /** The attempt that the present wait follows. */
  fallida?: Resultado;
}

export type Subidas = ReturnType<typeof crearSubidas>;

/**
 * The state lives in this closure: `actual` is the run that holds the turn, `marcha` what the
 * screens see of it, and `detenido` never goes back to false. A run goes from `subir` to
 * `intentar`, perhaps through several waits and further attempts, and ends in `terminar`.
 */
export function crearSubidas(medios: MediosDeSubida & { io: Pick<ServidorIo, 'emit'> }) {
  const { db, io, cliente, log, reloj } = medios;
  const espera = crearAlarma(reloj);
  const marcha: MarchaDeCopiaNube = {
    enCurso: false,
    fase: null,
    intento: 0,
    origen: null,
    proximoIntentoEn: null,
    bytes: null,
    fallosPeriodicas: 0,
  };
  let actual: Ejecucion | undefined;
  let detenido = false;

  function subir(origen: OrigenDeCopia, { forzada = false } = {}): Subida {
    if (!hayMaster(db)) return { iniciada: false, motivo: 'sin_master' };
    // Until a take-over has restored the data, this base is empty or old and must not become the newest copy.
    if (relevoEnCurso(db)) return { iniciada: false, motivo: 'relevo_en_curso' };
    // `actual` stays set during the waits too, so a call between two attempts also lands here. It
    // gets the promise of the run in the way, and its own `origen` and `forzada` are dropped.
    if (actual) return { iniciada: false, motivo: 'en_curso', promesa: actual.fin.promise };
    const ejecucion = { origen, forzada, fin: Promise.withResolvers<Resultado>() };
    // Set with no await since the check above, so two calls cannot both start a run.
    actual = ejecucion;
    cambiar({ enCurso: true, origen, intento: 1, fase: 'preparando', bytes: null, error: null });
    if (detenido) terminar(ejecucion, DETENIDO);
    else intentar(ejecucion);
    return { iniciada: true, promesa: ejecucion.fin.promise };
  }

  /** Only the attempt is background work: the waits between two are timers, which hold nobody up. */
  function intentar(ejecucion: Ejecucion): void {
    const { origen } = ejecucion;
    aparte(async () => {
      const resultado = await intentarSubida(medios, ejecucion, (bytes) =>
        cambiar({ fase: 'subiendo', bytes }),
      );
      const { intento } = marcha;
      // The next periodic copy comes soon enough.
      const ms = origen === 'periodica' ? undefined : ESPERAS_MS[intento - 1];
      // There is no wait after the sixth attempt, since ESPERAS_MS[5] is undefined, nor for a
      // periodic copy. `detenido` is looked at after the attempt because the close may have come
      // while it was in flight.
      if (resultado.ok || !resultado.reintentable || !ms || detenido) return terminar(ejecucion, resultado);
      // Kept so that `detener`, if it interrupts the wait, can record the real failure instead of
      // DETENIDO.
      ejecucion.fallida = resultado;
      espera.poner(ms, () => {
        // `error` is left out, so the screens keep the last failure in view while the new attempt
        // runs.
        cambiar({ intento: intento + 1, fase: 'preparando', proximoIntentoEn: null, bytes: null });
        intentar(ejecucion);
      });
      const proximoIntentoEn = new Date(reloj.ahora() + ms).toISOString();
      cambiar({ fase: 'esperando', proximoIntentoEn, error: resultado.mensaje });
      log.warn(
        `copia-nube: origen=${origen} intento ${intento} de ${MAX_INTENTOS} fallido; nuevo intento en ${ms / 1000} s`,
      );
    });
  }

  function terminar({ origen, fin }: Ejecucion, resultado: Resultado): void {
    try {
      // Must run before `cambiar` resets `intento` to 0, because the record takes the number of
      // attempts from `marcha`. If the writing fails it is only logged, and the run still ends and
      // resolves its promise.
      recordar(origen, resultado);
    } catch (error) {
      log.error(`copia-nube: ${mensajeDe(error)}`);
    }
    if (origen === 'periodica') {
      marcha.fallosPeriodicas = resultado.ok ? 0 : marcha.fallosPeriodicas + 1;
      // Equality logs the warning once, at the third failure in a row, while `avisoCopias` in
      // `estado` stays on from then until a periodic copy succeeds. The count is held in memory
      // and starts from 0 with the program.
      if (marcha.fallosPeriodicas === FALLOS_PARA_AVISO)
        log.warn(`copia-nube: ${FALLOS_PARA_AVISO} copias periódicas seguidas han fallado`);
    }
    // Freed before the promise resolves, so whoever was waiting for it can start another run at
    // once.
    actual = undefined;
    const error = resultado.ok ? null : resultado.mensaje;
    cambiar({ enCurso: false, fase: null, proximoIntentoEn: null, intento: 0, error });
    if (resultado.ok && !detenido) aparte(refrescarNube);
    fin.resolve(resultado);
  }

  function recordar(origen: OrigenDeCopia, resultado: Resultado): void {
    const en = ahoraIso(reloj);
    const cuando = { en, origen, intentos: marcha.intento };
    const ultimo: UltimaCopiaNube = resultado.ok
      ? {
          ok: true,
          ...cuando,
          bytes: resultado.bytes,
          sha256: resultado.sha256,
          omitida: !!resultado.omitida,
          noIncluido: resultado.noIncluido,
        }
      : { ok: false, ...cuando, error: resultado.mensaje, codigo: resultado.codigo };
    // Both notes are written together or not at all. A success or a final failure does not touch
    // an earlier `pendiente` here.
    transaccion(db, () => {
      anotar(db, 'ultimo', ultimo);
      if (!resultado.ok && resultado.reintentable && origen !== 'periodica')
        anotar(db, 'pendiente', { origen, desde: en });
    });
  }

  /** When the central server does not say, the last that it said stays. */
  async function refrescarNube() {
    if (!hayMaster(db)) return leer(db, 'nube');
    const { ok, json } = await cliente.copiaNubeActual();
    // The base may have been closed during the request, and then it can be neither written nor
    // read.
    if (!db.isOpen) return null;
    const nube = ok && copiaDescrita(json?.latest);
    if (nube) anotar(db, 'nube', nube);
    // Changes nothing in `marcha`; it only sends the state to the screens, which includes the
    // description just noted.
    cambiar({});
    return leer(db, 'nube');
  }

  function estado(): EstadoCopiaNube {
    const recordado = loRecordado(db);
    return {
      configurado: hayMaster(db),
      ...marcha,
      maxIntentos: MAX_INTENTOS,
      avisoCopias: marcha.fallosPeriodicas >= FALLOS_PARA_AVISO,
      noCabe: recordado.ultimo?.ok === false && noCupo(recordado.ultimo.codigo),
      ...recordado,
    };
  }

  /** An attempt in flight outlives the server's close. */
  function cambiar(cambios: Partial<MarchaDeCopiaNube>): void {
    Object.assign(marcha, cambios);
    // `marcha` is updated even with the base closed, but `estado` reads the base, so nothing is
    // sent then.
    if (db.isOpen) io.emit('copia-nube:estado', estado());
  }

  return {
    subir,
    estado,
    refrescarNube,
    configurarTrasCierre(activo: boolean): void {
      anotarTrasCierre(db, activo);
      cambiar({});
    },
    detener(): void {
      // Goes first, so that `terminar` below does not ask the master for its latest copy and an
      // attempt in flight does not set another wait.
      detenido = true;
      if (!actual) return;
      if (espera.puesta()) {
        espera.quitar();
        // During a wait no attempt is running that could finish the run, so it is ended here and
        // its promise resolves.
        terminar(actual, actual.fallida ?? DETENIDO);
      } else {
        // The base closes before the attempt ends, as when the program is quit right after closing the till.
        recordar(actual.origen, DETENIDO);
      }
    },
  };
}

const aparte = (trabajo: () => Promise<unknown>): void =>
  fueraDePeticion(() => enElActo('copia-nube', trabajo));
