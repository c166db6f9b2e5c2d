// The clock of the link. While the tunnel is up each cycle sends a heartbeat, then the queued events, and then
// fetches the configuration when a newer one was announced. Refused credentials stop all of it.
import { createHash } from 'node:crypto';
import { EventEmitter } from 'node:events';
import type { ResumenSincronizacion, UltimoHeartbeat } from '../../../../comun/tipos/enlace.ts';
import type { EstadoTunel } from '../../../../comun/tipos/tunel.ts';
import type { Registro } from '../../../utils/json.ts';
import { crearAlarma, type Reloj } from '../../../utils/reloj.ts';
import { enElActo, intentar } from '../../../utils/segundoPlano.ts';
import { registrarConexionCorrecta } from '../../equipos/enlaceMaster.ts';
import { usoEnviadoOk } from '../../red/revocarTerminales.ts';
import { intentarConLog } from '../logger.ts';
import type { MotivoCierre } from '../motivoCierre.ts';
import { contar, type DatosDeEvento, encolar } from './colaEventos.ts';
import { aplicarConfigRemota, estadoConfig, seguirConfigDe } from './configRemota.ts';
import { crearCuerpoHeartbeat, type FuentesDelHeartbeat } from './cuerpoHeartbeat.ts';
import { type Llamar, vaciarCola } from './envioEventos.ts';
import type { ClienteMaster } from './masterCliente.ts';
import { codigoDe } from './peticionMaster.ts';
import { aIsoZ, type Credenciales } from './protocolo.ts';
import { crearRespuestaHeartbeat, type DestinosDeLaRespuesta } from './respuestaHeartbeat.ts';
import { conUltimoConocido } from './ultimoConocido.ts';

const INTERVALO_HEARTBEAT_MS = 30_000;
const BACKOFF_MAX_MS = 300_000;
/**
 * Events recorded within this second share one flush.
 */
const VACIADO_RAPIDO_MS = 1000;
/** The central server sees an applied configuration at once. */
const TRAS_CONFIG_MS = 500;
const DESFASE_RELOJ_AVISO_S = 300;

interface Dependencias extends FuentesDelHeartbeat, DestinosDeLaRespuesta {
  cliente: Pick<ClienteMaster, 'heartbeat' | 'enviarEventos' | 'obtenerConfig' | 'shutdown'>;
  obtenerCredenciales(): Credenciales;
  alHeartbeatOk(): unknown;
  alConfigAplicada(): unknown;
  reloj: Reloj;
  random(): number;
}

export type SincronizadorMaster = ReturnType<typeof crearSincronizador>;

/**
 * All state lives in this closure. Cycles form a chain: a tunnel change or a manual retry sets
 * proximoCiclo, and each cycle sets it again when it ends. Whatever closes puedeHablar breaks the
 * chain, so whatever opens it has to call programar. Events and notices can also start requests
 * outside a cycle.
 */
export function crearSincronizador(dependencias: Dependencias) {
  const { db, cliente, log, reloj, servicio } = dependencias;
  const observadores = new EventEmitter<{ cambio: [ResumenSincronizacion] }>();
  const config = conUltimoConocido(() => estadoConfig(db), estadoConfig(db));
  const eventosPendientes = conUltimoConocido(() => contar(db), 0);
  const construirCuerpo = crearCuerpoHeartbeat(dependencias, config);
  const respuestas = crearRespuestaHeartbeat(dependencias);
  const proximoCiclo = crearAlarma(reloj);
  const proximoVaciado = crearAlarma(reloj);

  let arriba = false;
  let apagando = false;
  /** The server has closed, and its base with it. */
  let detenido = false;
  // Stays null until a fall is recorded, so the first connection is not reported as a recovery.
  let caidaDesde: number | null = null;
  let enCurso = false;
  // Separate from enCurso because a notice can start a fetch outside the cycle.
  let sincronizandoConfig = false;
  // Failures in a row; a good heartbeat or a manual retry sets it back to 0.
  let fallos = 0;
  // The last version announced by a heartbeat, 0 until there is one.
  let versionMaster = 0;
  // A delay asked for during a cycle, which the end of that cycle uses instead of its own.
  let reprogramar: number | null = null;
  let ultimoHeartbeat: UltimoHeartbeat | null = null;
  // The digest is that of the refused credentials, so a later change can be noticed by comparing.
  let rechazo: { visto: ResumenSincronizacion['credencialesRechazadas']; firma: string } | null = null;

  const puedeHablar = () => arriba && !apagando && !rechazo;
  const avisar = () => void observadores.emit('cambio', resumen());

  function atenderEstadoTunel({ estado, causa }: Pick<EstadoTunel, 'estado' | 'causa'>): void {
    // This comes before the early return because the credentials may change while the tunnel stays
    // in the same state.
    if (rechazo && rechazo.firma !== firma()) {
      log.info('credenciales cambiadas: se vuelve a intentar');
      rechazo = null;
      avisar();
      programar(0);
    }
    // Going between CONECTADO and DEGRADADO is no change here: both count as up.
    if (arriba === (estado === 'CONECTADO' || estado === 'DEGRADADO')) return;
    // The flag turns before the event is recorded, so a recovery can set off a quick flush while a
    // fall just waits in the queue.
    arriba = !arriba;
    if (arriba && caidaDesde !== null) {
      // A fall at 10,000 ms and a recovery at 72,400 ms give 62 s. The lower limit covers a clock
      // that was set back meanwhile.
      const duracionS = Math.max(0, Math.round((reloj.ahora() - caidaDesde) / 1000));
      caidaDesde = null;
      const detalles = { message: 'El túnel con el master se ha recuperado' };
      registrarEvento('tunnel_recovered', { duracionS, detalles });
    } else if (!arriba && causa !== 'detenido' && !apagando) {
      // A deliberate stop leaves caidaDesde as null, so the next connection reports no recovery.
      caidaDesde = reloj.ahora();
      registrarEvento('tunnel_down', { severidad: 'warning', detalles: { causa: causa ?? 'desconocida' } });
    }
    // Going up this starts a cycle at once; going down it takes the pending one away.
    programar(0);
  }

  function programar(ms: number): void {
    if (!puedeHablar()) proximoCiclo.quitar();
    else proximoCiclo.poner(ms, () => aparte('error inesperado en la sincronización', ciclo));
  }

  function programarTrasElCiclo(ms: number): void {
    // An alarm set during a cycle would be replaced when the cycle ends, so the delay is kept for
    // that moment.
    if (enCurso) reprogramar = ms;
    else programar(ms);
  }

  async function ciclo(): Promise<void> {
    if (enCurso) return;
    enCurso = true;
    let esperaPedidaS = 0;
    try {
      const resultado = await heartbeat();
      esperaPedidaS = resultado?.retryAfterS ?? 0;
      // Once stopped, the base may no longer be used, so nothing below may run.
      if (!resultado?.ok || detenido) return;
      // Not awaited, so the events do not wait for it.
      aparte('tras el heartbeat', dependencias.alHeartbeatOk);
      await intentarConLog(log, 'error al enviar eventos', vaciar);
      await sincronizarConfig(false);
    } finally {
      // The mark is lifted before the next alarm is set. A requested delay of 0 wins too, because
      // ?? only passes over null. After a refusal programar sets nothing.
      enCurso = false;
      programar(reprogramar ?? retraso(fallos, esperaPedidaS, dependencias.random));
      reprogramar = null;
    }
  }

  async function heartbeat() {
    // Must run before the body is built: after a new enrolment the body would otherwise report the
    // version and hash of the former identity.
    intentar('[tunel]', () => seguirConfigDe(db, dependencias.obtenerCredenciales().slaveId));
    const cuerpo = await construirCuerpo(respuestas.anunciadas());
    // The tunnel may have fallen while the body was being built; null then ends the cycle without
    // counting a failure.
    if (!puedeHablar()) return null;
    // Taken once and confirmed as the same object, so an acknowledgement that falls due during the
    // request is not taken for sent.
    const acks = respuestas.acksDebidos();
    const resultado = await llamar(() => cliente.heartbeat({ ...cuerpo, ...acks }));
    if (!resultado) return null;
    const en = aIsoZ(reloj.ahora());
    if (resultado.ok) {
      fallos = 0;
      respuestas.confirmar(acks);
      usoEnviadoOk(db, cuerpo.terminales_uso ?? []);
      ultimoHeartbeat = { ok: true, en, status: cuerpo.status };
      await atenderRespuesta(resultado.json ?? {});
    } else {
      // Refused credentials do not get here, because llamar turns them into null.
      fallos++;
      ultimoHeartbeat = { ok: false, en, error: resultado.error?.code || `HTTP ${resultado.status}` };
      log.warn(`heartbeat fallido (${ultimoHeartbeat.error}); reintento con espera creciente`);
    }
    avisar();
    return resultado;
  }

  async function atenderRespuesta(respuesta: Registro): Promise<void> {
    const { config_version, server_time } = respuesta;
    // An answer without a whole number keeps the version announced before.
    if (Number.isInteger(config_version)) versionMaster = Number(config_version);
    // A date that cannot be read gives NaN, which is not greater than the limit, so it causes no
    // warning. A difference of 400,000 ms gives 400 s and does.
    const desfaseS =
      typeof server_time === 'string' ? Math.abs(Date.parse(server_time) - reloj.ahora()) / 1000 : 0;
    if (desfaseS > DESFASE_RELOJ_AVISO_S) {
      log.warn(`el reloj de este equipo difiere ${Math.round(desfaseS)} s del del master`);
    }
    await intentarConLog(log, 'no se pudo anotar la conexión', () => registrarConexionCorrecta(db));
    await respuestas.procesar(respuesta);
  }

  // Wraps the requests of the cycle, the queue and the configuration. Null means stop: the link
  // was stopped, the credentials changed during the call, or they were refused. Other failures are
  // returned for the caller to deal with.
  const llamar: Llamar = async (llamada) => {
    // Taken before the wait, to know which credentials the answer is about.
    const usada = firma();
    const resultado = await llamada();
    if (detenido) return null;
    if (resultado.clase !== 'auth') return resultado;
    // An enrolment replaced the credentials meanwhile: the refusal is of the old ones.
    if (usada !== firma()) {
      programarTrasElCiclo(0);
      return null;
    }
    const codigo = resultado.error?.code || `HTTP_${resultado.status}`;
    const mensaje = resultado.error?.message || 'El master ha rechazado las credenciales de este equipo.';
    // From here puedeHablar is false, until the credentials change or someone asks for a retry.
    rechazo = { visto: { codigo, mensaje, en: aIsoZ(reloj.ahora()) }, firma: usada };
    proximoCiclo.quitar();
    log.error(
      `el master rechazó las credenciales (${codigo}): no se reintenta hasta que se cambien o se pulse "Reintentar"`,
    );
    avisar();
    return null;
  };

  function firma(): string {
    const { slaveId, token } = dependencias.obtenerCredenciales();
    return createHash('sha256').update(`${slaveId}|${token}`).digest('hex');
  }

  /** The one way in which anything is reported to the central server. It is stored whatever the link's state. */
  function registrarEvento(tipo: string, datos: DatosDeEvento = {}): void {
    encolar(db, { tipo, ocurridoEn: reloj.ahora(), ...datos });
    avisar();
    // The event is already stored, so nothing is lost by leaving: a pending flush will take it, or
    // else a later cycle.
    if (!puedeHablar() || proximoVaciado.puesta()) return;
    // With a cycle under way this flush is skipped, since two at once could send the same events
    // twice; what that cycle misses goes in the next one.
    proximoVaciado.poner(VACIADO_RAPIDO_MS, () => enCurso || aparte('error al enviar eventos', vaciar));
  }

  async function vaciar(): Promise<void> {
    await vaciarCola({ db, cliente, log, llamar, puedeHablar });
    // The queue is shorter now, so observers get the new count.
    if (puedeHablar()) avisar();
  }

  async function sincronizarConfig(forzar: boolean): Promise<void> {
    if (sincronizandoConfig || !puedeHablar()) return;
    const { versionParaMaster, versionFallida } = config();
    // With version 5 announced, 4 applied and 5 failed, nothing is fetched until another version
    // is announced. A forced fetch skips both conditions. An unreadable voice token makes
    // versionParaMaster 0, so the same version is fetched again.
    if (!forzar && (versionMaster <= versionParaMaster || versionMaster === versionFallida)) return;
    sincronizandoConfig = true;
    try {
      // The method is passed on its own, so it has to work without its client as this.
      const resultado = await llamar(cliente.obtenerConfig);
      if (resultado?.ok) aplicar(resultado.json);
      else if (resultado) log.warn(`no se pudo traer la configuración (${codigoDe(resultado)})`);
    } finally {
      sincronizandoConfig = false;
    }
  }

  function aplicar(respuesta: Registro | null): void {
    // forzar is not passed, so even a fetch caused by a notice does not apply a version that is
    // not newer.
    const resultado = aplicarConfigRemota(db, respuesta, { gestion: servicio('gestion') });
    if (resultado.estado === 'aplicada') {
      const { version, hash, cambios, ignoradas } = resultado;
      log.info(`configuración v${version} aplicada (${cambios.length} ajustes)`);
      const detalles = {
        version,
        hash,
        changed: cambios,
        ...(ignoradas.length ? { ignored: ignoradas } : {}),
      };
      registrarEvento('config_applied', { detalles });
      aparte('error tras aplicar la configuración', dependencias.alConfigAplicada);
      // A notice gets here outside a cycle and sets the alarm directly; inside one, the delay
      // waits for its end.
      programarTrasElCiclo(TRAS_CONFIG_MS);
    } else if (resultado.estado === 'error') {
      const { version, mensaje } = resultado;
      log.warn(`configuración v${version ?? '?'} no aplicada: ${mensaje}`);
      registrarEvento('config_error', { severidad: 'error', detalles: { version, message: mensaje } });
    } else avisar();
  }

  const aparte = (siFalla: string, trabajo: () => unknown) =>
    enElActo('tunel', () => intentarConLog(log, siFalla, trabajo));

  function resumen(): ResumenSincronizacion {
    const { version, hash, error, voz } = config();
    return {
      ultimoHeartbeat,
      credencialesRechazadas: rechazo?.visto ?? null,
      config: { version, hash, error, versionMaster, voz },
      eventosPendientes: eventosPendientes(),
    };
  }

  // Closes the way for new work but does not abort a request already under way.
  function apagar(): void {
    apagando = true;
    proximoCiclo.quitar();
    proximoVaciado.quitar();
  }

  return {
    atenderEstadoTunel,
    registrarEvento,
    resumen,
    // A getter, because a plain property would keep the null of the moment of creation.
    get ultimoHeartbeat() {
      return ultimoHeartbeat;
    },
    on: (evento: 'cambio', oyente: (resumen: ResumenSincronizacion) => void): void =>
      void observadores.on(evento, oyente),
    // Forgets the refusal even if the credentials are the same. With the tunnel down programar
    // sets no alarm, and the cycle starts when it comes up.
    reintentarAhora(): void {
      rechazo = null;
      fallos = 0;
      avisar();
      programar(0);
    },
    /** A notice is only a hint: what is applied is what this fetch returns. */
    alNotificar: () => sincronizarConfig(true),
    /** Nothing is sent after this notice, whether or not it went out. */
    async cierreOrdenado(motivo: MotivoCierre): Promise<{ enviado: boolean }> {
      // Closed before the notice goes out, so no cycle starts while it is being sent. puedeHablar
      // is false from here on, which is why the tunnel and the refusal are checked directly.
      apagar();
      if (!arriba || rechazo) return { enviado: false };
      const resultado = await cliente.shutdown(motivo);
      log.info(
        `aviso de apagado (${motivo}) ${resultado.ok ? 'enviado' : `no enviado: ${codigoDe(resultado)}`}`,
      );
      return { enviado: resultado.ok };
    },
    detener(): void {
      apagar();
      // Makes llamar discard the answer of a request still under way, so its caller does not go on
      // to write to the base.
      detenido = true;
    },
  };
}

/** The jitter keeps all the restaurants that lost the central server from coming back at the same instant. */
function retraso(fallos: number, esperaPedidaS: number, random: () => number): number {
  // Without failures the wait is fixed, and a pause asked for by the server is not considered.
  if (!fallos) return INTERVALO_HEARTBEAT_MS;
  // One failure gives 60 s, two 120 s and three 240 s; the fourth would give 480 s and stays at
  // the maximum of 300 s.
  const creciente = Math.min(BACKOFF_MAX_MS, INTERVALO_HEARTBEAT_MS * 2 ** Math.min(fallos, 8));
  // The factor runs from 0.8 to just under 1.2, so 120 s become 96 to 144 s. A requested pause of
  // 200 s would win over that, but not even a longer one passes the maximum.
  return Math.min(
    BACKOFF_MAX_MS,
    Math.max(Math.round(creciente * (0.8 + 0.4 * random())), esperaPedidaS * 1000),
  );
}
