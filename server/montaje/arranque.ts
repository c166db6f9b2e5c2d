/*
 * Joins the start of the central link to the rest of the server. The sequence gets functions that
 * read the database and the tunnel when called, so it works with current facts and not with those
 * of mounting. `tunel` has to be shared before this runs. Events of the tunnel's parts flow back
 * into the sequence, and its states go out to the screens.
 */
import { compartir } from '../compartidos.ts';
import { exigirParte, parteDe } from '../partes.ts';
import {
  abiertoSinConexion,
  anotarRechazo,
  esInstalacionReal,
  fijarDudaDePrincipal,
  fueRechazado,
  marcarAbiertoSinConexion,
  masterConfigurado,
  ultimaConexionCorrecta,
} from '../services/equipos/enlaceMaster.ts';
import { crearArranqueMaster } from '../services/tunel/arranque/arranqueMaster.ts';
import { sondearServidor } from '../services/tunel/arranque/sondeo.ts';
import { logEnConsola } from '../services/tunel/logger.ts';
import { relojDelSistema } from '../utils/reloj.ts';
import type { Iniciador } from './servidor.ts';

export const montarArranque: Iniciador = ({ app, db, io, opciones }) => {
  const tunel = exigirParte(app, 'tunel');
  const { supervisor, sincronizador, enrolador } = tunel;
  const { reloj = relojDelSistema, fetchFn = fetch } = opciones.enlace ?? {};
  const log = logEnConsola('arranque');

  const arranque = crearArranqueMaster({
    aplica: esInstalacionReal(opciones.versionDelCascaron) || !!process.env.TAVOL_ARRANQUE,
    activado: () => masterConfigurado(db),
    aceptadoAntes: () => ultimaConexionCorrecta(db) !== null,
    fueRechazado: () => fueRechazado(db),
    anotarRechazo: (rechazado) => anotarRechazo(db, rechazado),
    // One snapshot from two sources: the supervisor gives the state and its cause, the
    // synchroniser the last heartbeat and any refusal. A degraded link still counts as connected.
    hechos() {
      const { estado, causa } = supervisor.obtenerEstado();
      return {
        causa,
        conectado: estado === 'CONECTADO' || estado === 'DEGRADADO',
        hb: sincronizador.ultimoHeartbeat,
        rechazado: !!sincronizador.resumen().credencialesRechazadas,
      };
    },
    sondear: () => sondearServidor(db, fetchFn, reloj),
    alOk() {
      // Looked up when the moment comes, not at mounting, and optional: without an update gate
      // nothing is started.
      parteDe(app, 'puertaDeActualizacion')
        ?.iniciarComprobacionDeArranque()
        .catch((error) => console.error('[actualizaciones]', error));
    },
    alAbrirActivado: () => marcarAbiertoSinConexion(db),
    sigueSinConexion: () => abiertoSinConexion(db),
    reintentarConexion: tunel.reintentarAhora,
    enAlta: () => enrolador.progreso().activo,
    dudar: (duda) => fijarDudaDePrincipal(db, duda),
    emitir: (estado) => io.emit('arranque:master', estado),
    log,
    reloj,
  });
  compartir(app, { arranque });
  enrolador.alTerminar((fin) => {
    arranque.altaTerminada(fin);
    void parteDe(app, 'anuncioPrincipal')?.revisar();
  });
  // A refusal can show in either source that `hechos` reads, so a change in either one has it
  // checked again.
  supervisor.on('estado', arranque.revisarRechazo);
  sincronizador.on('cambio', arranque.revisarRechazo);
  // Started last, once the sequence is shared and its listeners are attached, so that no event
  // falls in between. It is not awaited: mounting goes on while it runs.
  arranque.iniciar().catch(log.error);
  return arranque.detener;
};
