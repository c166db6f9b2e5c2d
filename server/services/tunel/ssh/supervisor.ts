// Keeps exactly one ssh to the central server alive, and says at every moment how it stands and why.
// Every step that waits checks afterwards that its attempt is still the current one: otherwise two processes
// would fight for one remote port.
import { EventEmitter } from 'node:events';
import type { CausaTunel, EstadoTunel, FaseTunel, ResultadoHostKey } from '../../../../comun/tipos/tunel.ts';
import { crearAlarma } from '../../../utils/reloj.ts';
import { fueraDePeticion } from '../../../utils/segundoPlano.ts';
import type { AjustesTunel, LecturaAjustes } from '../ajustes.ts';
import { construirArgumentosSsh } from './argumentos.ts';
import type { Supervisor } from './contrato.ts';
import {
  type ContextoCausa,
  type Diagnostico,
  esDePuertoLocal,
  mensajeCausa,
  resolverCausa,
} from './diagnostico.ts';
import type { DiagnosticarRed } from './diagnosticoRed.ts';
import {
  type DependenciasProceso,
  type FinDeSsh,
  type Proceso,
  type ProcesoSsh,
  vigilarSsh,
} from './procesoSsh.ts';
import { faltaElPrograma } from './ssh.ts';
import { DEFECTOS, esperaTrasFallo, formatearDuracion } from './tiempos.ts';

/**
 * An attempt runs from #arrancar through #conectar to #lanzarSsh, and from there the callbacks of
 * vigilarSsh move the state until ssh ends. A failure goes to #fallo, which waits longer each
 * time; missing settings or a missing key go to #sinConfigurar, which waits a fixed time. Both
 * waits share one alarm, and both end in #arrancar. Starting an attempt and stopping each raise
 * #generacion, which is how an older attempt learns that it has been replaced. State changes pass
 * through #cambiar, which emits what obtenerEstado returns.
 */
export interface DependenciasSupervisor extends DependenciasProceso {
  rutas: { privada: string; knownHosts: string };
  existeClave(): boolean;
  huellaPropia(): string | null;
  prepararKnownHosts(ajustes: AjustesTunel, huellaEsperada: string): Promise<ResultadoHostKey>;
  lanzarSsh(argumentos: string[]): Proceso;
  elegirPuertoLibre(opciones: { excluir: number[] }): Promise<number>;
  guardarPuertoAuto(puerto: number): void;
  diagnosticarRed: DiagnosticarRed;
  random(): number;
}

/**
 * Only raw facts are kept: level and message are worked out from them at each reading. `extra`
 * serves the message alone.
 */
interface Situacion {
  estado: FaseTunel;
  causa: EstadoTunel['causa'];
  detalle: string;
  extra: ContextoCausa;
}

/** Whether the attempt that it was made for is still the current one. */
type Vigente = () => boolean;

/** In these states a retry is ignored, and new settings are only seen at the next health check. */
export const estaEnMarcha = (estado: FaseTunel): boolean =>
  estado !== 'DESCONECTADO' && estado !== 'RECONECTANDO';

const iso = (ms: number | undefined) => (ms === undefined ? null : new Date(ms).toISOString());

export class TunelSupervisor extends EventEmitter<{ estado: [EstadoTunel] }> implements Supervisor {
  readonly #deps: DependenciasSupervisor;
  /** The next attempt: a retry, or another look at settings that were missing. */
  readonly #espera: ReturnType<typeof crearAlarma>;
  /**
   * Stays true during the waits too, so iniciar() does nothing between two attempts.
   */
  #activo = false;
  #generacion = 0;
  #ssh: ProcesoSsh | undefined;
  /**
   * Kept after a failure, so that the message can still name host and port.
   */
  #ajustes: AjustesTunel | undefined;
  #situacion: Situacion = { estado: 'DESCONECTADO', causa: 'detenido', detalle: '', extra: {} };
  /**
   * When `estado` last changed. A new cause within the same state does not move it.
   */
  #desde: number;
  #reintentos = 0;
  #cambiosPuertoLocal = 0;
  /**
   * Start of the present run of failures, not the latest one.
   */
  #primerFallo: number | undefined;
  #ultimoContacto: number | undefined;
  #siguienteIntento: number | undefined;

  constructor(dependencias: DependenciasSupervisor) {
    super();
    this.#deps = dependencias;
    this.#espera = crearAlarma(dependencias.reloj);
    this.#desde = dependencias.reloj.ahora();
  }

  iniciar(): void {
    if (!this.#activo) this.#empezarDeCero();
  }

  /**
   * Works after detener() as well, since DESCONECTADO passes the check, and makes the supervisor
   * active again.
   */
  reintentarAhora(): void {
    if (estaEnMarcha(this.#situacion.estado)) return;
    this.#deps.log.info('reintento manual solicitado');
    this.#empezarDeCero();
  }

  /**
   * The number is raised and the alarm removed before the wait, so an attempt in flight cannot
   * launch ssh while the old process is closing.
   */
  async detener(): Promise<void> {
    const ssh = this.#ssh;
    this.#activo = false;
    this.#generacion++;
    this.#ssh = undefined;
    this.#espera.quitar();
    await ssh?.detener();
    // If it was started again during the wait, the newer attempt owns the state and must not be
    // overwritten.
    if (!this.#activo) this.#cambiar('DESCONECTADO', { causa: 'detenido' });
  }

  obtenerEstado(): EstadoTunel {
    // The time of the next attempt is not cleared when that attempt begins, so it is given only in
    // RECONECTANDO.
    const { estado, causa, detalle } = this.#situacion;
    return {
      estado,
      ...this.#nivelYMensaje(),
      causa,
      detalle,
      reintentos: this.#reintentos,
      ultimoContacto: iso(this.#ultimoContacto),
      siguienteIntentoEn: estado === 'RECONECTANDO' ? iso(this.#siguienteIntento) : null,
      desde: new Date(this.#desde).toISOString(),
      pid: this.#ssh?.pid ?? null,
    };
  }

  #empezarDeCero(): void {
    this.#activo = true;
    this.#olvidarFallos();
    this.#arrancar();
  }

  #olvidarFallos(): void {
    this.#reintentos = 0;
    this.#cambiosPuertoLocal = 0;
    this.#primerFallo = undefined;
  }

  /**
   * Removing the alarm keeps a pending retry from starting a second attempt. The closure holds its
   * own number: if attempt 4 is waiting, detener() makes the counter 5 and iniciar() makes it 6,
   * so attempt 4 finds 4 !== 6 and gives up.
   */
  #arrancar(): void {
    this.#espera.quitar();
    const generacion = ++this.#generacion;
    const vigente = () => generacion === this.#generacion;
    // An unexpected throw becomes an ordinary failure, otherwise no alarm would be set and the
    // attempts would end here.
    fueraDePeticion(() => this.#conectar(vigente)).catch((error: Error) => {
      this.#deps.log.error(`error inesperado al conectar: ${error.message}`);
      if (vigente()) this.#fallo({ causa: 'desconocida', detalle: error.message });
    });
  }

  async #conectar(vigente: Vigente): Promise<void> {
    const cfg = this.#deps.obtenerAjustes();
    if (cfg.faltan.length) return this.#sinConfigurar('sin_configurar', `Falta: ${cfg.faltan.join(', ')}.`);
    if (!this.#deps.existeClave()) return this.#sinConfigurar('sin_clave', '');
    this.#ajustes = cfg.ajustes;
    this.#cambiar('CONECTANDO');

    const fijada = await this.#deps.prepararKnownHosts(cfg.ajustes, cfg.huellaEsperada);
    if (!vigente()) return;
    if (fijada.ok) return this.#lanzarSsh(cfg, vigente);
    const { causa, detalle, huellaEsperada, huellaRecibida } = fijada;
    // Counts as a failure with growing waits, and carries both fingerprints to the message.
    if (causa === 'host_key_no_coincide')
      return this.#fallo({ causa, detalle }, { huellaEsperada, huellaRecibida });
    // Whatever else is not a network problem is shown as missing configuration, with its own
    // detail.
    if (causa !== 'no_alcanzable') return this.#sinConfigurar('sin_configurar', detalle);
    // An unreachable server goes through the same diagnosis as the stderr of ssh, so both give the
    // same causes.
    const diagnostico = await this.#resolver(detalle, cfg);
    if (vigente()) this.#fallo(diagnostico);
  }

  /**
   * Counts no failure and leaves #activo set: every 15 s the settings and the key are looked at
   * again.
   */
  #sinConfigurar(causa: CausaTunel, detalle: string): void {
    this.#espera.poner(DEFECTOS.reevaluarSinConfigMs, () => this.#arrancar());
    this.#cambiar('DESCONECTADO', { causa, detalle });
  }

  #lanzarSsh(cfg: LecturaAjustes, vigente: Vigente): void {
    const { privada: rutaClave, knownHosts: rutaKnownHosts } = this.#deps.rutas;
    const proc = this.#deps.lanzarSsh(
      construirArgumentosSsh({ ajustes: cfg.ajustes, rutaClave, rutaKnownHosts }),
    );
    this.#ssh = vigilarSsh(proc, cfg, this.#deps, {
      alResponder: (alEstarListo) => {
        this.#ultimoContacto = this.#deps.reloj.ahora();
        // Without this, the next drop would continue with the long waits of the previous run of
        // failures.
        if (alEstarListo) this.#olvidarFallos();
        this.#cambiar('CONECTADO');
      },
      alNoResponder: (detalle) => this.#cambiar('DEGRADADO', { causa: 'api_master_caida', detalle }),
      alSalir: (fin) => this.#alSalir(fin, cfg, vigente),
    });
  }

  /**
   * The cases go from the most certain to the least: a deliberate end, an error object, a motive
   * that is itself the cause, and last a diagnosis of the text.
   */
  async #alSalir({ stderr, error, motivo }: FinDeSsh, cfg: LecturaAjustes, vigente: Vigente): Promise<void> {
    this.#ssh = undefined;
    if (motivo === 'ajustes_cambiados') {
      // Counts made with the old settings do not apply to the new ones, which are tried without a
      // wait.
      this.#reintentos = 0;
      this.#cambiosPuertoLocal = 0;
      return this.#arrancar();
    }
    if (error) {
      return this.#fallo({
        causa: faltaElPrograma(error) ? 'sin_ssh' : 'desconocida',
        detalle: error.message,
      });
    }
    if (motivo && motivo !== 'timeout_conexion') return this.#fallo({ causa: motivo, detalle: '' });

    // A timeout may leave stderr empty. It then gets the wording ssh itself uses, so that the
    // diagnosis has something to read.
    const diagnostico = await this.#resolver(stderr || (motivo ? 'Connection timed out' : ''), cfg);
    if (!vigente()) return;
    if (esDePuertoLocal(diagnostico.causa)) await this.#cambiarPuertoLocal(diagnostico, cfg, vigente);
    else this.#fallo(diagnostico);
  }

  #resolver(stderr: string, { ajustes }: LecturaAjustes): Promise<Diagnostico> {
    return resolverCausa({ stderr, ajustes, red: this.#deps.diagnosticarRed });
  }

  /** A busy local port is no failure while another can be chosen. One typed by hand is never changed. */
  async #cambiarPuertoLocal(diagnostico: Diagnostico, cfg: LecturaAjustes, vigente: Vigente): Promise<void> {
    const { log } = this.#deps;
    const maximo = DEFECTOS.maxCambiosPuertoLocal;
    const localPort = Number(cfg.ajustes.localPort);
    if (cfg.puertoLocalOrigen === 'manual')
      return this.#fallo(diagnostico, { localPort, puertoManual: true });
    // After five changes the next busy port is a failure. The alarm of #fallo then sets the count
    // to 0, which allows five more.
    if (this.#cambiosPuertoLocal >= maximo) {
      return this.#fallo(diagnostico, { localPort, puertoAgotado: true, intentosPuerto: maximo });
    }
    try {
      const nuevo = await this.#deps.elegirPuertoLibre({ excluir: [localPort] });
      if (!vigente()) return;
      // Must come before #arrancar, which takes no port: the new attempt reads its settings
      // afresh.
      this.#deps.guardarPuertoAuto(nuevo);
      const cambio = `cambio ${++this.#cambiosPuertoLocal}/${maximo}`;
      log.info(
        `puerto local ${localPort} no disponible (${diagnostico.causa}): se usa el ${nuevo} (${cambio})`,
      );
      this.#arrancar();
    } catch (error) {
      log.error(`no se pudo elegir un puerto local libre: ${(error as Error).message}`);
      if (vigente()) this.#fallo(diagnostico, { localPort });
    }
  }

  #fallo({ causa, detalle }: Diagnostico, extra: ContextoCausa = {}): void {
    const { reloj, random, log } = this.#deps;
    // The count rises first, so the first failure has n = 1 and waits 800 to 1200 ms. The fourth
    // has a base of 8000 ms and waits 6400 to 9600; from the seventh on the base is capped at 60
    // 000 ms. Some causes have fixed waits instead.
    const espera = esperaTrasFallo(++this.#reintentos, causa, random);
    this.#primerFallo ??= reloj.ahora();
    // Set before #cambiar, whose event already carries this time.
    this.#siguienteIntento = reloj.ahora() + espera;
    // Only the port changes start again; #reintentos goes on, so the waits keep growing.
    this.#espera.poner(espera, () => {
      this.#cambiosPuertoLocal = 0;
      this.#arrancar();
    });
    this.#cambiar('RECONECTANDO', { causa, detalle, extra });
    log.info(`reintento ${this.#reintentos} en ${formatearDuracion(espera)}`);
  }

  /**
   * Replaces the whole situation: a cause, detail or extra that is not passed is gone. The event
   * goes out even when state and cause are the same, because contact time or retries may have
   * changed, but the log line does not.
   */
  #cambiar(estado: FaseTunel, { causa = null, detalle = '', extra = {} }: Partial<Situacion> = {}): void {
    const { reloj, log } = this.#deps;
    const antes = this.#situacion;
    this.#situacion = { estado, causa, detalle, extra };
    if (estado !== antes.estado) this.#desde = reloj.ahora();
    if (estado !== antes.estado || causa !== antes.causa) {
      const porque = causa ? ` (causa: ${causa}${detalle && ` — ${detalle}`})` : '';
      log.info(`estado ${antes.estado} -> ${estado}${porque}`);
    }
    // Listeners run inside emit. A throw from one would otherwise break the step that changed the
    // state, such as #conectar just before it pins the host key.
    try {
      this.emit('estado', this.obtenerEstado());
    } catch (error) {
      log.error(`error inesperado en el supervisor: ${(error as Error).message}`);
    }
  }

  /**
   * The order matters: 'detenido' also has the state DESCONECTADO, and would otherwise be reported
   * as not configured.
   */
  #nivelYMensaje(): Pick<EstadoTunel, 'nivel' | 'mensaje'> {
    const { estado, causa, detalle, extra } = this.#situacion;
    if (estado === 'CONECTADO') return { nivel: 'verde', mensaje: 'Conectado con el master' };
    if (estado === 'CONECTANDO') return { nivel: 'ambar', mensaje: 'Conectando con el master…' };
    if (causa === 'detenido') return { nivel: 'gris', mensaje: 'Conexión con el master detenida' };
    if (estado === 'DESCONECTADO') {
      return { nivel: 'gris', mensaje: `Conexión con el master sin configurar. ${detalle}`.trimEnd() };
    }
    // A refused forwarding 60 s after the first failure is amber; from 180 s on it is red. As the
    // clock is read here, the level can change between two calls without any event.
    const fallando = this.#deps.reloj.ahora() - (this.#primerFallo ?? 0);
    if (causa === 'fallo_reenvio' && fallando < DEFECTOS.falloReenvioGraveMs) {
      return { nivel: 'ambar', mensaje: 'Reconectando…' };
    }
    const { host, sshPort } = this.#ajustes ?? {};
    // Looked up for this cause alone. `extra` is spread last below, so its values win.
    const huellaPropia = causa === 'clave_rechazada' ? this.#deps.huellaPropia() : null;
    return {
      nivel: estado === 'DEGRADADO' ? 'ambar' : 'rojo',
      mensaje: `No hay conexión con el master: ${mensajeCausa(causa, { host, sshPort, huellaPropia, ...extra })}`,
    };
  }
}
