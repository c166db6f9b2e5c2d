// One ssh process from launch to end: when it is ready, whether anything still passes through it, why it ended.
import { crearAlarma, type Reloj } from '../../../utils/reloj.ts';
import type { LecturaAjustes } from '../ajustes.ts';
import type { Log } from '../logger.ts';
import type { Salud } from './contrato.ts';
import { indicaApiMasterCaida } from './diagnostico.ts';
import { DEFECTOS, formatearDuracion } from './tiempos.ts';

/** What is used of a child process. */
export interface Proceso {
  pid?: number | undefined;
  stderr: { on(evento: 'data', oyente: (trozo: Buffer) => void): unknown } | null;
  on(evento: 'error', oyente: (error: Error) => void): unknown;
  /** Unlike `exit`, it comes when the whole error output has been read. */
  on(evento: 'close', oyente: (codigo: number | null, senal: string | null) => void): unknown;
  kill(): boolean;
}

export interface DependenciasProceso {
  obtenerAjustes(): LecturaAjustes;
  salud: Salud;
  puertoLocalAbierto(puerto: number): Promise<boolean>;
  log: Log;
  reloj: Reloj;
}

export interface FinDeSsh {
  stderr: string;
  /** The program could not be started. */
  error: Error | undefined;
  /** Why we killed it; absent when it ended by itself. */
  motivo: 'timeout_conexion' | 'ajustes_cambiados' | 'api_master_caida' | 'tunel_zombi' | undefined;
}

interface Oyentes {
  alResponder(alEstarListo: boolean): void;
  alNoResponder(motivo: string): void;
  alSalir(fin: FinDeSsh): Promise<void>;
}

export interface ProcesoSsh {
  pid: number | null;
  /** Ends the process without telling the listeners. */
  detener(): Promise<void>;
}

const MAX_STDERR = 8000;
const { intervaloSaludMs, fallosParaZombi, sondeoConexionMs } = DEFECTOS;
const VIGENCIA_SENAL_API_MS = intervaloSaludMs * fallosParaZombi + 5000;

export function vigilarSsh(
  proc: Proceso,
  cfg: LecturaAjustes,
  { obtenerAjustes, salud, puertoLocalAbierto, log, reloj }: DependenciasProceso,
  oyentes: Oyentes,
): ProcesoSsh {
  const inicio = reloj.ahora();
  const alarma = crearAlarma(reloj);
  const salida = Promise.withResolvers<void>();
  let stderr = '';
  let terminado = false;
  let motivo: FinDeSsh['motivo'];
  let abiertoDesde: number | undefined;
  let conectadoDesde: number | undefined;
  let fallosSalud = 0;
  let ultimaSenalApi = Number.NEGATIVE_INFINITY;

  const seguro = (trabajo: Promise<void>) =>
    trabajo.catch((error: Error) => log.error(`error inesperado en el supervisor: ${error.message}`));

  /** A tick is skipped while the one before it still runs. */
  function repetir(ms: number, trabajo: () => Promise<void>): void {
    let ocupado = false;
    const tick = async () => {
      alarma.poner(ms, tick);
      if (ocupado) return;
      ocupado = true;
      await seguro(trabajo());
      ocupado = false;
    };
    alarma.poner(ms, tick);
  }

  async function sondear(): Promise<void> {
    const ahora = reloj.ahora();
    const abierto = await puertoLocalAbierto(Number(cfg.ajustes.localPort));
    if (terminado) return;
    abiertoDesde = abierto ? (abiertoDesde ?? ahora) : undefined;
    if (ahora - (abiertoDesde ?? ahora) >= DEFECTOS.estabilizacionMs) {
      alarma.quitar();
      await comprobarSalud();
      if (!terminado) repetir(intervaloSaludMs, tickSalud);
    } else if (ahora - inicio >= DEFECTOS.tiempoConexionMs) matar('timeout_conexion');
  }

  async function tickSalud(): Promise<void> {
    if (obtenerAjustes().firma === cfg.firma) return comprobarSalud();
    log.info('ajustes de conexión cambiados: se reabre el túnel');
    matar('ajustes_cambiados');
  }

  async function comprobarSalud(): Promise<void> {
    const { ok, motivo: porque = '' } = await salud();
    if (terminado) return;
    const primera = conectadoDesde === undefined;
    conectadoDesde ??= reloj.ahora();
    fallosSalud = ok ? 0 : fallosSalud + 1;
    if (ok) return oyentes.alResponder(primera);
    log.warn(`health check fallido (${fallosSalud}/${fallosParaZombi}): ${porque}`);
    if (fallosSalud < fallosParaZombi) return oyentes.alNoResponder(porque);
    matar(reloj.ahora() - ultimaSenalApi < VIGENCIA_SENAL_API_MS ? 'api_master_caida' : 'tunel_zombi');
  }

  function matar(porque: FinDeSsh['motivo']): void {
    motivo = porque;
    proc.kill();
  }

  function alTerminar(codigo: number | null, senal: string | null, error?: Error): void {
    salida.resolve();
    if (terminado) return;
    terminado = true;
    alarma.quitar();
    const partes = [
      `ssh terminó (código ${codigo}, señal ${senal})`,
      motivo && `motivo: ${motivo}`,
      conectadoDesde !== undefined && `estuvo conectado ${formatearDuracion(reloj.ahora() - conectadoDesde)}`,
    ];
    log.info(partes.filter(Boolean).join(', '));
    void seguro(oyentes.alSalir({ stderr, error, motivo }));
  }

  proc.stderr?.on('data', (trozo) => {
    const texto = String(trozo);
    stderr = (stderr + texto).slice(-MAX_STDERR);
    log.warn(`ssh: ${texto.trim()}`);
    if (indicaApiMasterCaida(texto)) ultimaSenalApi = reloj.ahora();
  });
  // A kill that fails is reported as an error too, but that process is still there.
  proc.on('error', (error) => proc.pid === undefined && alTerminar(null, null, error));
  proc.on('close', (codigo, senal) => alTerminar(codigo, senal));
  log.info(`ssh lanzado (pid ${proc.pid}) hacia ${cfg.ajustes.host}:${cfg.ajustes.sshPort}`);
  repetir(sondeoConexionMs, sondear);

  return {
    pid: proc.pid ?? null,
    async detener() {
      terminado = true;
      alarma.poner(DEFECTOS.esperaAlDetenerMs, salida.resolve);
      if (proc.kill()) await salida.promise;
      alarma.quitar();
    },
  };
}
