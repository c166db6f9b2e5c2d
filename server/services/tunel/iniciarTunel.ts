// Builds, wires and starts everything that this PC does towards the central server.

import { join } from 'node:path';
import type { Base } from '../../db/sqlite.ts';
import type { ServidorIo } from '../../utils/io.ts';
import { ipsLan } from '../../utils/network.ts';
import { type Reloj, relojDelSistema } from '../../utils/reloj.ts';
import { enElActo, intentar } from '../../utils/segundoPlano.ts';
import { versionDeLaApp } from '../../utils/version.ts';
import { getConfig, setConfig } from '../config/configService.ts';
import { urlPublica } from '../config/urlPublica.ts';
import { relevoEnCurso } from '../equipos/enlaceMaster.ts';
import { listarImpresoras } from '../impresion/impresoraDirecta.ts';
import { alTerminalesRevocados } from '../red/revocarTerminales.ts';
import { leerAjustes } from './ajustes.ts';
import { type CosturasDelAlta, crearEnrolador } from './alta/enrolamientoEnlace.ts';
import { crearLogger } from './logger.ts';
import type { MotivoCierre } from './motivoCierre.ts';
import { crearAtencionDeAvisos } from './protocolo/avisosDelMaster.ts';
import { crearBloqueoUrls } from './protocolo/bloqueoUrls.ts';
import { crearSincronizador, type SincronizadorMaster } from './protocolo/esclavo.ts';
import { crearListenerNotify } from './protocolo/listenerNotify.ts';
import { crearClienteMaster } from './protocolo/masterCliente.ts';
import { crearMonitorImpresora } from './protocolo/monitorImpresora.ts';
import { conUltimoConocido } from './protocolo/ultimoConocido.ts';
import { crearComprobadorUrlPublica } from './protocolo/urlPublica.ts';
import type { BuscarServicio } from './serviciosDelEnlace.ts';
import { carpetaSsh, conLasClaves } from './ssh/claves.ts';
import type { Supervisor } from './ssh/contrato.ts';
import { limpiarHuerfanos } from './ssh/limpiezaHuerfanos.ts';
import { estaEnMarcha } from './ssh/supervisor.ts';
import { crearSupervisorSsh, type EntradasDelSupervisor } from './ssh/supervisorSsh.ts';

const TOPE_DE_CIERRE_MS = 3000;

/** The outside of the link. Each has its real default; tests replace them. */
export interface CosturasDelEnlace {
  crearSupervisor?(entradas: EntradasDelSupervisor): Supervisor;
  reloj?: Reloj;
  random?(): number;
  /** For public addresses. The central server's API is always reached on this PC's loopback. */
  fetchFn?: typeof fetch;
  /** Takes the place of the setting; 0 means any free port. */
  puertoListener?: number;
  alta?: CosturasDelAlta;
}

interface Dependencias extends CosturasDelEnlace {
  db: Base;
  io: ServidorIo;
  dataDir: string;
  /** The port on which the server really listens. */
  port: number;
  servicio: BuscarServicio;
}

export type Tunel = ReturnType<typeof iniciarTunel>;

export function iniciarTunel(dependencias: Dependencias) {
  const { db, io, dataDir, port } = dependencias;
  const { reloj = relojDelSistema, random = Math.random, fetchFn = fetch } = dependencias;
  // What a base about to be replaced took from the central server, and acknowledged, would be lost with it.
  const enRelevo = conUltimoConocido(() => relevoEnCurso(db), false);
  const servicio: BuscarServicio = (nombre) => (enRelevo() ? undefined : dependencias.servicio(nombre));
  const lectura = () => leerAjustes(db, { puertoApp: port });
  const obtenerAjustes = conUltimoConocido(lectura, lectura());
  const obtenerCredenciales = conUltimoConocido(
    () => ({ slaveId: getConfig(db, 'slave_id') ?? '', token: getConfig(db, 'slave_token') ?? '' }),
    { slaveId: '', token: '' },
  );

  const log = crearLogger({ dir: join(dataDir, 'logs'), secretos: () => [obtenerCredenciales().token] });
  const servidorActual = () => {
    const { ajustes, huellaEsperada } = obtenerAjustes();
    return `${ajustes.host} ${huellaEsperada}`;
  };
  /** The server that the running ssh was launched towards. */
  let servidorDelTunel: string | null = null;
  const cliente = crearClienteMaster({
    obtenerAjustes() {
      const { localPort } = obtenerAjustes().ajustes;
      // The far end of the tunnel cannot be this server itself.
      return localPort && localPort !== port ? { localPort } : {};
    },
    obtenerCredenciales,
    enRelevo,
    haciaOtroServidor: () => servidorDelTunel !== null && servidorDelTunel !== servidorActual(),
    reloj,
  });
  const dirSsh = carpetaSsh(dataDir);
  const supervisor = (dependencias.crearSupervisor ?? crearSupervisorSsh)({
    ...{ db, dirSsh, obtenerAjustes, log, reloj, random },
    salud: cliente.salud,
  });

  const monitor = crearMonitorImpresora({
    db,
    reloj,
    log,
    listar: listarImpresoras,
    alCambiar: ({ tipo, mensaje, nombre }) =>
      sincronizador.registrarEvento(tipo, {
        severidad: tipo === 'printer_error' ? 'warning' : 'info',
        detalles: { message: mensaje, printer_name: nombre },
      }),
  });
  const sincronizador: SincronizadorMaster = crearSincronizador({
    ...{ db, cliente, log, reloj, random, servicio, obtenerCredenciales },
    impresora: monitor.actual,
    urlPublica: crearComprobadorUrlPublica({ obtenerUrl: () => urlPublica(db), fetchFn, reloj }),
    red: () => ({ ips: ipsLan(), puerto: port }),
    alTerminalesRevocados(ids) {
      if (enRelevo()) throw new Error('quedan para después del relevo');
      return alTerminalesRevocados(db, io, ids);
    },
    alHeartbeatOk: () => enviarLoPendiente(servicio),
    alConfigAplicada: (): unknown => Promise.allSettled([listener.sincronizar(), monitor.comprobarAhora()]),
  });
  const listener = crearListenerNotify({
    obtenerPuerto: () => dependencias.puertoListener ?? obtenerAjustes().ajustes.slaveApiPort,
    atender: crearAtencionDeAvisos({
      obtenerCredenciales,
      alNotificar: sincronizador.alNotificar,
      servicio,
      enRelevo,
      log,
    }),
    reloj,
    log,
  });
  const bloqueo = crearBloqueoUrls({
    obtenerLista: () => getConfig(db, 'urls_bloqueadas'),
    obtenerExcepciones: () => [obtenerAjustes().ajustes.host],
  });
  const enrolador = crearEnrolador({
    db,
    dirSsh,
    supervisor,
    sincronizador,
    log,
    reloj,
    ...dependencias.alta,
  });

  supervisor.on('estado', (estado) => {
    if (estado.estado === 'CONECTANDO') servidorDelTunel = servidorActual();
    else if (!estaEnMarcha(estado.estado)) servidorDelTunel = null;
    io.emit('tunel:estado', estado);
    sincronizador.atenderEstadoTunel(estado);
    // The tunnel reopens towards a new listener port by itself: the listener has to be there.
    if (estado.estado === 'CONECTADO') void listener.sincronizar();
  });
  sincronizador.on('cambio', (resumen) => io.emit('tunel:resumen', resumen));
  intentar('[tunel] no se pudo anotar el arranque:', () => anotarArranque(db, sincronizador));

  let enMarcha = true;
  monitor.arrancar();
  enElActo('tunel', async () => {
    await listener.arrancar();
    // In its turn: after the key pair is made, and before an enrolment can start an ssh that it would end.
    await conLasClaves(db, () => limpiarHuerfanos({ dirSsh, log }));
    if (enMarcha) supervisor.iniciar();
  });

  return {
    ...{ supervisor, sincronizador, monitor, listener, bloqueo, enrolador, cliente, log },
    /** Skips every wait, and tries refused credentials again. A closed link stays closed. */
    reintentarAhora(): void {
      if (!enMarcha) return;
      supervisor.reintentarAhora();
      sincronizador.reintentarAhora();
    },
    /** Tells the central server that this PC is closing. It never fails, nor holds the closing up for long. */
    cierreOrdenado: (motivo: MotivoCierre = 'cierre_ordenado', topeMs = TOPE_DE_CIERRE_MS) =>
      new Promise<{ enviado: boolean; tope?: true }>((resolver) => {
        const cancelar = reloj.programar(topeMs, () => resolver({ enviado: false, tope: true }));
        void sincronizador.cierreOrdenado(motivo).then(resolver).finally(cancelar);
      }),
    /** The ssh process is told to end before this returns: the program may exit without waiting. */
    async detener(): Promise<void> {
      if (!enMarcha) return;
      enMarcha = false;
      enrolador.detener();
      sincronizador.detener();
      monitor.detener();
      await Promise.all([listener.detener(), supervisor.detener()]);
    },
  };
}

/** The central server is there: whoever has something waiting for it sends it now, whatever the others do. */
const enviarLoPendiente = (servicio: BuscarServicio): Promise<unknown> =>
  Promise.allSettled(
    [
      async () => servicio('usuariosSync')?.intentarEnviar(),
      async () => servicio('oficina')?.enviar(),
      async () => servicio('facturasOficina')?.alLatido(),
      async () => servicio('repartoMaster')?.procesar(),
      async () => servicio('cartaMaster')?.enviarActual(),
    ].map((enviar) => enviar()),
  );

function anotarArranque(db: Base, { registrarEvento }: SincronizadorMaster): void {
  const version = versionDeLaApp();
  const anterior = getConfig(db, 'app_version_vista');
  registrarEvento('app_started', { detalles: { version } });
  if (anterior === version) return;
  if (anterior) registrarEvento('update_installed', { detalles: { from: anterior, to: version } });
  setConfig(db, 'app_version_vista', version);
}
