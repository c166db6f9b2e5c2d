// The first step of the principal's start: the sale window waits until the central server accepts this PC.
// Without an answer it opens by itself after a minute; while this PC is refused it stays closed.
import type { EstadoArranqueMaster, FaseArranqueMaster } from '../../../../comun/tipos/enlace.ts';
import type { FinDeAlta } from '../../../../comun/tipos/tunel.ts';
import { mensajeDe } from '../../../utils/fallo.ts';
import { crearAlarma, type Reloj } from '../../../utils/reloj.ts';
import { intentar } from '../../../utils/segundoPlano.ts';
import type { DudaDePrincipal } from '../../equipos/enlaceMaster.ts';
import type { Log } from '../logger.ts';
import { type Sondeo, sinRespuestaEn } from './sondeo.ts';
import {
  esperarVeredicto,
  type HechosDelEnlace,
  motivoEspecifico,
  TEXTO_CLAVE_RECHAZADA,
  TEXTO_ENLACE_DE_COPIA,
  TEXTO_RECHAZADO,
} from './veredicto.ts';

const ESPERA_MS = 60_000;
const SONDEO_MS = 2000;
const REINTENTO_MS = 300_000;
const BLOQUEANTES: readonly FaseArranqueMaster[] = ['inactivo', 'comprobando', 'sin_conexion'];
const MENSAJES: Partial<Record<FaseArranqueMaster, string>> = {
  comprobando: 'Conectando con el servidor…',
  ok: 'Conectado con el servidor.',
  abierta_sin_conexion: 'Se abre sin conexión con el servidor.',
};

interface Dependencias {
  aplica: boolean;
  /** This PC is enrolled. */
  activado(): boolean;
  /** The central server has accepted this PC at some time. */
  aceptadoAntes(): boolean;
  /** What `anotarRechazo` was last told, perhaps by an earlier start. */
  fueRechazado(): boolean;
  anotarRechazo(rechazado: boolean): void;
  hechos(): HechosDelEnlace;
  /** One direct try that does not wait for the tunnel. It never fails. */
  sondear(): Promise<Sondeo>;
  /** Starts the second step. It is called at most once, and never after opening without the link. */
  alOk(): void;
  alAbrirActivado(): void;
  sigueSinConexion(): boolean;
  reintentarConexion(): void;
  enAlta(): boolean;
  /** Whether this PC is still the principal, until the start is decided. */
  dudar(duda: DudaDePrincipal | null): void;
  emitir(estado: EstadoArranqueMaster): void;
  log: Log;
  reloj: Reloj;
}

interface Fracaso {
  motivo: string;
  /** What the central server refused, when it answered. */
  rechazo?: 'credenciales' | 'clave';
  /** Nobody can open in spite of it. */
  firme?: boolean;
}

/** One check of the connection. Whatever it waits for counts only while it is still the current one. */
interface Ronda {
  desde: number;
  servidorContesto: boolean;
  motivoSondeo: string;
}

const CREDENCIALES_RECHAZADAS: Fracaso = { motivo: TEXTO_RECHAZADO, rechazo: 'credenciales', firme: true };
const ENLACE_DE_COPIA_RECHAZADO: Fracaso = { motivo: TEXTO_ENLACE_DE_COPIA, rechazo: 'credenciales' };

export type ArranqueMaster = ReturnType<typeof crearArranqueMaster>;

export function crearArranqueMaster(dependencias: Dependencias) {
  const { hechos, log, reloj } = dependencias;
  const plazo = crearAlarma(reloj);
  const proximoIntento = crearAlarma(reloj);
  let fase: FaseArranqueMaster = 'inactivo';
  let ronda: Ronda | null = null;
  let fracaso: Fracaso | null = null;
  let duda: DudaDePrincipal | null = null;
  /** The central server refuses this PC, whether its start was closed by that or not. */
  let estaRechazado = false;
  let rechazoDeClave = false;
  /** Refused credentials stay so until a later heartbeat than this one is accepted: a new try says nothing yet. */
  let rechazoDeCredenciales: Pick<HechosDelEnlace, 'hb'> | null = null;
  let abiertaSola = false;

  const activado = () => !!intentar('[arranque]', dependencias.activado);
  const empujarEnlace = () => intentar('[arranque]', dependencias.reintentarConexion);

  async function iniciar(): Promise<void> {
    if (!dependencias.aplica || !activado()) return continuar('no_aplica');
    estaRechazado = !!intentar('[arranque]', dependencias.fueRechazado);
    if (estaRechazado) rechazoDeCredenciales = { hb: null };
    await comprobar();
  }

  function comprobar(): Promise<void> {
    const nueva: Ronda = { desde: reloj.ahora(), servidorContesto: false, motivoSondeo: '' };
    pasarA('comprobando', { ronda: nueva });
    plazo.poner(ESPERA_MS, () => vencer(nueva));
    return probar(nueva);
  }

  async function probar(esta: Ronda): Promise<void> {
    if (hechos().rechazado) return fallar(credencialesRechazadas());
    const sondeo: Sondeo = hechos().hb?.ok ? { ok: true } : await dependencias.sondear();
    if (ronda !== esta) return;
    if (!sondeo.ok) {
      esta.motivoSondeo = sondeo.motivo;
      return proximoIntento.poner(SONDEO_MS, () => probar(esta));
    }
    esta.servidorContesto = true;
    const veredicto = await esperarVeredicto(hechos, reloj, () => ronda === esta);
    if (ronda !== esta) return;
    if (veredicto === 'rechazado') fallar(credencialesRechazadas());
    else if (veredicto === 'clave_rechazada') fallar({ motivo: TEXTO_CLAVE_RECHAZADA, rechazo: 'clave' });
    else continuar('ok');
  }

  function vencer({ servidorContesto, motivoSondeo }: Ronda): void {
    const ahora = hechos();
    const motivo = motivoEspecifico(ahora) || motivoSondeo || sinRespuestaEn(ESPERA_MS);
    fallar(ahora.rechazado ? credencialesRechazadas() : { motivo });
    if (servidorContesto || ahora.rechazado) return;
    abiertaSola = true;
    abrir();
  }

  /** A copy's link may have been replaced long ago: whoever restored it on a PC that had none goes on selling. */
  const credencialesRechazadas = (): Fracaso =>
    dependencias.aceptadoAntes() ? CREDENCIALES_RECHAZADAS : ENLACE_DE_COPIA_RECHAZADO;

  function fallar(nuevo: Fracaso): void {
    log.warn(`arranque: sin conexión con el servidor (${nuevo.motivo})`);
    pasarA('sin_conexion', { fracaso: nuevo });
  }

  function continuar(final: 'ok' | 'no_aplica'): void {
    pasarA(final);
    try {
      dependencias.alOk();
    } catch (error) {
      log.error(`arranque: no se pudo continuar tras la conexión: ${mensajeDe(error)}`);
    }
  }

  function abrirSinConexion(): boolean {
    if (!estado().puedeAbrirSinConexion) return false;
    abrir();
    return true;
  }

  function abrir(): void {
    log.warn('arranque: se abre sin conexión (equipo activado)');
    dependencias.alAbrirActivado();
    pasarA('abierta_sin_conexion');
    insistir();
  }

  /** Once the central server has answered, the tunnel and the heartbeat carry on alone. */
  function insistir(): void {
    proximoIntento.poner(REINTENTO_MS, () => {
      if (!dependencias.sigueSinConexion()) return;
      empujarEnlace();
      insistir();
    });
  }

  function activadoAhora(): boolean {
    if ((fase === 'comprobando' || fase === 'sin_conexion') && dependencias.activado()) continuar('ok');
    return fase === 'ok';
  }

  function detener(): void {
    plazo.quitar();
    proximoIntento.quitar();
    ronda = null;
  }

  function pasarA(nueva: FaseArranqueMaster, con: { ronda?: Ronda; fracaso?: Fracaso } = {}): void {
    detener();
    fase = nueva;
    ronda = con.ronda ?? null;
    fracaso = con.fracaso ?? null;
    duda = dudaEn(nueva);
    dependencias.dudar(duda);
    dependencias.emitir(estado());
  }

  /** A refusal holds until the start opens: a new check does not lift it. */
  function dudaEn(nueva: FaseArranqueMaster): DudaDePrincipal | null {
    if (!BLOQUEANTES.includes(nueva)) return null;
    if (fracaso?.rechazo || duda === 'rechazado') return 'rechazado';
    return nueva === 'comprobando' ? nueva : null;
  }

  /** Between two tries the tunnel no longer says why the last one failed. */
  function revisarRechazo(): void {
    // What is refused meanwhile is the new link, which may yet be undone.
    if (dependencias.enAlta()) return;
    const { rechazado, causa, conectado, hb } = hechos();
    rechazoDeClave = !conectado && (rechazoDeClave || causa === 'clave_rechazada');
    if (rechazado) rechazoDeCredenciales = { hb };
    else if (hb?.ok && hb !== rechazoDeCredenciales?.hb) rechazoDeCredenciales = null;
    if (estaRechazado !== (rechazoDeClave || !!rechazoDeCredenciales)) {
      estaRechazado = !estaRechazado;
      intentar('[arranque]', () => dependencias.anotarRechazo(estaRechazado));
      dependencias.emitir(estado());
    }
    // The refusal was a mistake that has been put right: terminals may be waiting, and nobody at this PC.
    if (fracaso?.rechazo && conectado && hb?.ok && !estaRechazado) continuar('ok');
  }

  const estado = (): EstadoArranqueMaster => ({
    fase,
    modo: 'activado',
    bloquea: BLOQUEANTES.includes(fase),
    mensaje: fracaso?.motivo ?? MENSAJES[fase] ?? '',
    motivo: fracaso?.motivo ?? '',
    puedeAbrirSinConexion: !!fracaso && !fracaso.firme,
    rechazado: fracaso?.rechazo === 'credenciales',
    claveRechazada: fracaso?.rechazo === 'clave',
    abiertoPeseAlRechazo: estaRechazado && !BLOQUEANTES.includes(fase),
    activando: !!fracaso && dependencias.enAlta(),
    segundos: ronda ? Math.max(0, Math.floor((reloj.ahora() - ronda.desde) / 1000)) : 0,
    maxSegundos: ESPERA_MS / 1000,
    esperaMs: ESPERA_MS,
  });

  return {
    estado,
    iniciar,
    abrirSinConexion,
    /** An enrolment has ended well. Whether the step is now passed. */
    activadoAhora,
    /** The link has news. */
    revisarRechazo,
    /** Another PC may be the principal now, and nobody has said here that it is this one. */
    puedeHaberOtro: (): boolean => estaRechazado && abiertaSola,
    detener,
    async reintentar(): Promise<void> {
      if (fase !== 'sin_conexion') return;
      empujarEnlace();
      await comprobar();
    },
    /** An enrolment that was applied but not confirmed in time deserves a new check. */
    altaTerminada({ ok, sinConfirmar }: Pick<FinDeAlta, 'ok' | 'sinConfirmar'>): void {
      revisarRechazo();
      if (ok) activadoAhora();
      else if (sinConfirmar && fase === 'sin_conexion' && activado()) void comprobar();
    },
  };
}
