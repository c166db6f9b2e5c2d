// Turns a pasted link into a working link with the central server. Nothing is written until the link and the
// server's host key are known to be good, and what was there before comes back when the new one is refused.
import { SIN_RECUPERAR } from '../../../../comun/alta.ts';
import type { ErrorDeAlta, FalloHostKey, FinDeAlta, ProgresoAlta } from '../../../../comun/tipos/tunel.ts';
import type { Base } from '../../../db/sqlite.ts';
import { fueraDePeticion } from '../../../utils/segundoPlano.ts';
import { setConfig } from '../../config/configService.ts';
import { masterConfigurado } from '../../equipos/enlaceMaster.ts';
import type { Log } from '../logger.ts';
import * as clavesReales from '../ssh/claves.ts';
import { type Keyscan, observarHostKey, prepararKnownHosts } from '../ssh/hostKey.ts';
import { estaEnMarcha } from '../ssh/supervisor.ts';
import {
  ALTA_EN_CURSO,
  type Alta,
  anotarAlta,
  conflictoDeIdentidad,
  guardarAjustes,
  leerAjustesDeAlta,
  restaurarAjustes,
} from './ajustesDeAlta.ts';
import { type Enlace, interpretarEnlace } from './enlaceV2.ts';
import { type Entrada, rechazo } from './enrolamiento.ts';
import { crearOperacion, type Operacion } from './operacion.ts';
import { type DependenciasSeguimiento, prepararSeguimiento, type Tropiezo } from './seguimiento.ts';

/** Tests replace the reader of the server's host key, and make a key operation fail. */
export interface CosturasDelAlta {
  keyscan?: Keyscan;
  /**
   * Partial, because the given functions are laid over the real ones and the rest stay real.
   */
  claves?: Partial<typeof clavesReales>;
}

interface DependenciasEnrolador extends DependenciasSeguimiento, CosturasDelAlta {
  db: Base;
  dirSsh: string;
  log: Log;
}

/**
 * What was stored before the link was applied. It has to be read before the first write, or
 * undoing would restore the new values.
 */
interface Anterior {
  valores: Entrada[];
  /** There was a whole enrolment to go back to. */
  completo: boolean;
}

type FalloDePaso = Required<ErrorDeAlta>;

const CAUSA_HUELLA: Partial<Record<FalloHostKey['causa'], string>> = {
  no_alcanzable:
    'No se pudo contactar con el servidor SSH del master (¿puerto SSH inalcanzable, firewall o VPS caída?).',
  config_invalida: 'El host o el puerto del enlace no son válidos.',
  host_key_no_coincide:
    'La huella del servidor NO coincide con la del enlace: posible cambio de servidor o ataque (MITM). No se ha tocado nada.',
};

/**
 * Causes without a text in the table fall back to the detail that the check gave.
 */
const falloDeHuella = (causa: FalloHostKey['causa'], detalle = ''): FalloDePaso => ({
  paso: 'huella',
  causa,
  mensaje: CAUSA_HUELLA[causa] ?? detalle,
});

/**
 * `actual`, `oyentes` and `cierre` live in this closure and are shared by all the calls. Two
 * enrollers over one database would not see each other's operation, so the guard against
 * simultaneous enrolments holds only within one.
 */
export function crearEnrolador(dependencias: DependenciasEnrolador) {
  const { db, dirSsh, supervisor, sincronizador, log, reloj, keyscan } = dependencias;
  const claves = { ...clavesReales, ...dependencias.claves };
  const oyentes: ((fin: FinDeAlta) => void)[] = [];
  // An aborted controller cannot be reset, so after `detener` this enroller does not start a
  // tunnel again.
  const cierre = new AbortController();
  // Kept after the operation ends, so `progreso` can still tell how it went until the next one
  // takes its place.
  let actual: Operacion | undefined;

  const progreso = (): ProgresoAlta => actual?.progreso() ?? { activo: false };

  /** Answers once the tunnel has restarted; the last two steps go on after that. */
  async function aplicar(
    texto: string,
    { reemplazar = false, alFinal }: { reemplazar?: boolean; alFinal?: (fin: FinDeAlta) => void } = {},
  ): Promise<Alta> {
    // There is no `await` between this check and the assignment to `actual`, so two calls cannot
    // both get past it.
    if (progreso().activo) return ALTA_EN_CURSO;
    // The list is put together when the operation ends, so listeners added meanwhile are told too.
    // The caller's own goes first.
    const op = crearOperacion(reloj.ahora(), (fin) => avisar(alFinal ? [alFinal, ...oyentes] : oyentes, fin));
    actual = op;
    // Covers what fails up to the answer. The part that goes on in the background has its own
    // catch in `instalar`.
    return fueraDePeticion(() => comprobar(op, texto, reemplazar)).catch((error) => falloInterno(op, error));
  }

  // Only reads and compares: the link, then the identity, then the server's host key. Its refusals
  // therefore leave the settings and keys as they were.
  async function comprobar(op: Operacion, texto: string, reemplazar: boolean): Promise<Alta> {
    const enlace = await interpretarEnlace(texto);
    if (!enlace.ok) {
      const fallo = { paso: 'enlace', causa: enlace.codigo ? 'sin_ssh' : 'enlace_invalido' } as const;
      op.marcar('enlace', 'error', enlace.errores[0]);
      op.terminar({ ...fallo, mensaje: enlace.errores.join(' ') });
      return { ...rechazo(...enlace.errores), status: 400, ...fallo, operacion: op.progreso() };
    }
    const { formato, masterApiPort, ...resumen } = enlace.resumen;
    op.marcar('enlace', 'ok');
    op.resumir(resumen);

    const conflicto = conflictoDeIdentidad(db, resumen);
    if (conflicto && !reemplazar) {
      // Forgets the operation, so `progreso` is inactive and the second call, confirmed with
      // `reemplazar`, does not run into `ALTA_EN_CURSO`.
      actual = undefined;
      return conflicto;
    }

    op.marcar('huella', 'en_curso');
    const vista = await observarHostKey({ host: resumen.host, port: resumen.sshPort, keyscan });
    if (!vista.ok) return rechazar(op, falloDeHuella(vista.causa, vista.detalle));
    // The server answered, but with another key. Both fingerprints go into the answer so that the
    // person can compare them.
    if (vista.huella !== resumen.huella) {
      const huellas = { huellaEsperada: resumen.huella, huellaRecibida: vista.huella };
      return { ...rechazar(op, falloDeHuella('host_key_no_coincide')), ...huellas };
    }
    op.marcar('huella', 'ok');
    return instalar(op, enlace);
  }

  // The order is what makes undoing possible: read the old settings, copy the old keys, write the
  // new ones, restart. The answer goes out after the restart, and the outcome of the connection
  // arrives through the operation.
  async function instalar(op: Operacion, enlace: Enlace): Promise<Alta> {
    const { resumen } = enlace;
    const anterior = { valores: leerAjustesDeAlta(db), completo: masterConfigurado(db) };
    const inicio = reloj.ahora();
    op.marcar('aplicado', 'en_curso');
    // Copying, writing and undoing share one turn with the keys. The callback gives nothing on
    // success and the finished refusal on failure.
    const rechazada = await claves.conLasClaves(db, async () => {
      // Half a copy must never be restored: it would delete the files that it lacks.
      const sinCopia = await claves.respaldarPar(dirSsh).catch(falloAlGuardar);
      // When the copy failed, `escribir` is not called at all, so there is nothing to undo.
      const fallo = sinCopia ?? (await escribir(enlace).catch(falloAlGuardar));
      if (!fallo) return;
      if (sinCopia) descartarRespaldo();
      // Without a copy nothing was written, which counts as reverted. Otherwise the result depends
      // on whether the old settings and keys really came back.
      const revertido = !!sinCopia || (await restaurar(anterior, 'tras un fallo al aplicar el enlace'));
      return rechazar(op, fallo, revertido ? 'No se ha cambiado nada.' : SIN_RECUPERAR, { revertido });
    });
    if (rechazada) return rechazada;
    op.marcar('aplicado', 'ok');
    log.info(`enrolamiento con enlace v2 aplicado (host ${resumen.host}, id ${resumen.slaveId})`);

    // Prepared before the restart and set going after it, with a start time taken before the first
    // write.
    const seguir = prepararSeguimiento(dependencias, inicio, cierre.signal);
    await reiniciarTunel();
    // Not awaited on purpose: the answer below leaves while the connection is followed. A refused
    // leftover webhook port gets a second try; after that, a remaining setback leads to `fallar`
    // and none to `completar`.
    seguir(op)
      .then((tropiezo) => (sobraElWebhook(tropiezo, enlace) ? seguirSinWebhook(op) : tropiezo))
      .then((tropiezo) => (tropiezo ? fallar(op, tropiezo, anterior) : completar(op)))
      .catch((error) => falloInterno(op, error));
    return { ok: true, formato: 2, resumen, operacion: op.progreso() };
  }

  /** The port for webhooks that was stored before the link is not the central server's any more. */
  async function seguirSinWebhook(op: Operacion): Promise<Tropiezo | undefined> {
    // `leerAjustes` adds the webhook forward only for a valid stored port, so clearing the setting
    // makes the restarted tunnel go without it.
    setConfig(db, 'tunel_webhook_port', '');
    log.info('el master ya no permite el puerto de webhooks guardado y el enlace no trae otro: se quita');
    const seguir = prepararSeguimiento(dependencias, reloj.ahora(), cierre.signal);
    await reiniciarTunel();
    // This result does not pass through `sobraElWebhook` again, so the retry happens once at most.
    return seguir(op);
  }

  // Can fail in two ways: a host key problem is returned, while a disk or database error is thrown
  // and the caller turns it into `no_se_pudo_guardar`. Either may leave part of the writing done,
  // which is why the caller restores.
  async function escribir({ clavePrivada, clavePublica, valores, resumen }: Enlace) {
    await claves.instalarPar(dirSsh, clavePrivada, clavePublica);
    guardarAjustes(db, valores);
    const { host, sshPort: port, huella: huellaEsperada } = resumen;
    const fijada = await prepararKnownHosts({ host, port, huellaEsperada, dir: dirSsh, keyscan });
    return fijada.ok ? undefined : falloDeHuella(fijada.causa, fijada.detalle);
  }

  async function reiniciarTunel(): Promise<void> {
    const enMarcha = estaEnMarcha(supervisor.obtenerEstado().estado);
    // Waits for the old tunnel to stop before a new one is started with the settings just written.
    if (enMarcha) await supervisor.detener();
    // The program may have begun to close during the wait above. Throwing here keeps the tunnel
    // from being started again.
    cierre.signal.throwIfAborted();
    if (enMarcha) supervisor.iniciar();
    else supervisor.reintentarAhora();
    sincronizador.reintentarAhora();
  }

  // The date of the enrolment is written only here, once the connection is confirmed. From then on
  // the old keys are not needed.
  function completar(op: Operacion): void {
    anotarAlta(db, reloj.ahora());
    descartarRespaldo();
    log.info('enrolamiento con enlace completado: túnel conectado y primer heartbeat correcto');
    op.terminar(null);
  }

  // There are three endings. A setback that is not final keeps the new settings and leaves the
  // result unconfirmed. A final one with no whole enrolment before it keeps them too, but as a
  // failure. A final one with an earlier enrolment goes back to it.
  async function fallar(
    op: Operacion,
    { definitivo, ...fallo }: Tropiezo,
    anterior: Anterior,
  ): Promise<void> {
    if (!definitivo || !anterior.completo) {
      descartarRespaldo();
      const coletilla = definitivo ? '' : 'La configuración queda aplicada y se seguirá reintentando sola.';
      return void rechazar(op, fallo, coletilla, { sinConfirmar: !definitivo });
    }
    const revertido = await claves.conLasClaves(db, () => restaurar(anterior, 'el enrolamiento anterior'));
    if (revertido) {
      log.warn('enrolamiento con enlace revertido: se restauran la clave y los ajustes anteriores');
      // The running tunnel still uses the refused settings, so it has to restart to take up the
      // restored ones. If restoring failed, it is left alone.
      await reiniciarTunel();
    }
    const coletilla = revertido ? 'Se han restaurado la clave y los ajustes anteriores.' : SIN_RECUPERAR;
    rechazar(op, fallo, coletilla, { revertido });
  }

  /** The settings go first: the copy of the keys is only spent when everything is back. */
  async function restaurar({ valores }: Anterior, que: string): Promise<boolean> {
    try {
      restaurarAjustes(db, valores);
      // A copy that could not be put back counts as not reverted, even though the settings were.
      return (await claves.restaurarPar(dirSsh)).restaurado;
    } catch (error) {
      // Gives false and does not throw, so the callers can still end the operation and tell the
      // person that the earlier state was lost.
      log.error(`no se pudo restaurar ${que}: ${(error as Error).message}`);
      return false;
    }
  }

  function descartarRespaldo(): void {
    try {
      claves.descartarRespaldo(dirSsh);
    } catch {
      // The next enrolment replaces it.
    }
  }

  // Serves both the answer of `aplicar` and the background part, where the returned value is
  // dropped and ending the operation is what counts. The 500 comes after the spread, so it
  // replaces the 400 of `rechazar`.
  function falloInterno(op: Operacion, error: Error): Alta {
    log.error(`error siguiendo el enrolamiento: ${error.message}`);
    return {
      ...rechazar(op, { paso: 'tunel', mensaje: 'Error interno siguiendo la conexión.' }),
      status: 500,
    };
  }

  function avisar(quienes: typeof oyentes, fin: FinDeAlta): void {
    for (const oyente of quienes) {
      // Each listener has its own try, so one that throws does not keep the rest from hearing the
      // end.
      try {
        oyente(fin);
      } catch (error) {
        log.error(`no se pudo avisar del final del alta: ${(error as Error).message}`);
      }
    }
  }

  return {
    aplicar,
    progreso,
    /** The listener hears the end of every operation, whoever started it. */
    alTerminar: (oyente: (fin: FinDeAlta) => void): void => void oyentes.push(oyente),
    /** An operation under way must not start the tunnel again once the server is closing. */
    detener: (): void => cierre.abort(new Error('el programa se cierra')),
  };
}

/**
 * Only a port left from an earlier enrolment is dropped. If the link itself brought a webhook port
 * and the server refuses it, that is an ordinary setback.
 */
const sobraElWebhook = (tropiezo: Tropiezo | undefined, { resumen }: Enlace): boolean =>
  tropiezo?.causa === 'webhook_no_permitido' && !resumen.webhookPort;

const falloAlGuardar = (error: Error): FalloDePaso => ({
  paso: 'aplicado',
  causa: 'no_se_pudo_guardar',
  mensaje: `No se pudo aplicar la configuración: ${error.message}`,
});

/** Ends the operation at a step; `coletilla` tells the person what is left after it. */
function rechazar(
  op: Operacion,
  fallo: ErrorDeAlta,
  coletilla = '',
  fin?: Parameters<Operacion['terminar']>[1],
) {
  const { mensaje, ...donde } = fallo;
  op.marcar(fallo.paso, 'error', mensaje);
  // The closing text goes into the operation's end; the step and the answer carry the bare
  // message.
  op.terminar({ ...donde, mensaje: `${mensaje} ${coletilla}`.trimEnd() }, fin);
  // The progress is read after `terminar`, so the answer shows the operation as it ended.
  return { ...rechazo(mensaje), status: 400, ...donde, operacion: op.progreso() };
}
