// A terminal that has restarted as the principal enrols, fetches the latest cloud copy and restarts once more.
// The program may end after any step: the next start goes on from what the device settings say.
import type { ProgresoDeRelevo } from '../../comun/tipos/terminal.ts';
import type { Base } from '../../server/db/sqlite.ts';
import type { ServidorEnMarcha } from '../../server/index.ts';
import { parteDe } from '../../server/partes.ts';
import { getConfig, setConfig } from '../../server/services/config/configService.ts';
import { olvidarEnlace, RELEVO_EN_CURSO, relevoEnCurso } from '../../server/services/equipos/enlaceMaster.ts';
import type { Canje } from '../../server/services/red/relevo/canje.ts';
import { solicitar } from '../../server/services/red/relevo/solicitud.ts';
import { retirarPorRelevo } from '../../server/services/red/revocarTerminales.ts';
import { type Fallo, mensajeDe } from '../../server/utils/fallo.ts';
import { leerJson } from '../../server/utils/json.ts';
import { crearAlarma, pausa, type Reloj } from '../../server/utils/reloj.ts';
import { intentar } from '../../server/utils/segundoPlano.ts';
import type { Ajustes } from '../ajustes.ts';
import type { AlmacenDeRelevo, TomaPendiente } from './almacenDeRelevo.ts';

interface Dependencias {
  ajustes: Ajustes;
  almacen: AlmacenDeRelevo;
  reiniciar(): Promise<void>;
  reloj: Reloj;
  fetchFn: typeof fetch;
}

const INTENTOS = 3;
const ESPERA_DEL_CANJE_MS = 5000;
const ESPERA_DE_LA_COPIA_MS = 10_000;
const MAX_ARRANQUES_FALLIDOS = 3;
const REPETIR_AVISO_MS = 2000;

const SIN_ACTIVAR = {
  rechazado: 'El servidor no ha aceptado el código de relevo.',
  sin_red:
    'No se ha podido contactar con el servidor para activar este equipo. Comprueba su conexión a internet.',
  sin_codigo: 'Este equipo no ha podido guardar el código de relevo.',
};

/** The central server will not let this PC take over, however often it asks. */
class RelevoDenegado extends Error {}

export function crearTomaDeRelevo(dependencias: Dependencias) {
  const { ajustes, almacen, reiniciar, reloj } = dependencias;
  const alarma = crearAlarma(reloj);
  const cierre = new AbortController();
  let copiaSinAplicar = false;

  function alAbrirBase(db: Base): void {
    retomarSiFaltaLaCopia(db);
    const toma = almacen.pendiente.leer();
    const limpiar = ajustes.leer().relevo_limpiar;
    // A local copy made in the middle of a take-over would bring the mark back for good.
    if (!toma && !limpiar && !relevoEnCurso(db)) return;
    setConfig(db, RELEVO_EN_CURSO, toma && JSON.stringify(toma), { secret: true });
    setConfig(db, 'asistente_pendiente', 'no');
    if (toma || !limpiar) return;
    retirarPorRelevo(db, limpiar.terminal_id);
    ajustes.guardar({ relevo_limpiar: undefined, relevo_permiso: undefined });
  }

  /** No cloud copy holds the mark: a base that still has it is the empty or old one, which was not replaced. */
  function retomarSiFaltaLaCopia(db: Base): void {
    const toma =
      ajustes.leer().relevo_limpiar?.con_copia && leerJson<TomaPendiente>(getConfig(db, RELEVO_EN_CURSO));
    if (!toma) return;
    almacen.pendiente.guardar({ ...toma, activado: true });
    ajustes.guardar({ relevo_limpiar: undefined });
    copiaSinAplicar = true;
  }

  function alIniciado(servidor: ServidorEnMarcha | null): void {
    const toma = almacen.pendiente.leer();
    if (servidor && toma) tomar(servidor, toma).catch((error) => fracasar(servidor, error));
  }

  async function tomar(servidor: ServidorEnMarcha, toma: TomaPendiente): Promise<void> {
    // It counts as a failed start: restarting at once could go on for ever.
    if (copiaSinAplicar) throw new Error('No se ha podido poner en su sitio la copia recuperada.');
    if (!toma.activado) {
      avisar(servidor, 'activando', 'Activando este equipo…');
      await activar(servidor, toma);
    }
    avisar(servidor, 'restaurando', 'Recuperando la última copia…');
    const con_copia = await restaurar(servidor);
    avisar(servidor, 'reiniciando', 'Reiniciando…');
    ajustes.guardar({
      relevo_pendiente: undefined,
      relevo_limpiar: { terminal_id: toma.terminal_id, con_copia },
    });
    await reiniciar();
  }

  async function activar(servidor: ServidorEnMarcha, primera: TomaPendiente): Promise<void> {
    let toma = primera;
    let canje = await canjear(servidor);
    if (canje.estado === 'rechazado') {
      toma = { ...toma, ...(await pedirOtroCodigo()) };
      almacen.pendiente.guardar(toma);
      alAbrirBase(servidor.db);
      canje = await canjear(servidor);
    }
    if (canje.estado === 'activado') return almacen.pendiente.guardar({ ...toma, activado: true });
    throw new Error(canje.estado === 'error' ? canje.mensaje : SIN_ACTIVAR[canje.estado]);
  }

  async function canjear({ app }: ServidorEnMarcha): Promise<Canje> {
    for (let intento = 1; ; intento++) {
      const canje = (await sinCerrar(parteDe(app, 'canjearPendienteAhora')?.())) ?? { estado: 'sin_codigo' };
      if (canje.estado !== 'sin_red' || intento === INTENTOS) return canje;
      await sinCerrar(pausa(reloj, ESPERA_DEL_CANJE_MS));
    }
  }

  async function pedirOtroCodigo() {
    const permiso = almacen.permiso.leer();
    if (!permiso) throw new RelevoDenegado(SIN_ACTIVAR.rechazado);
    const solicitud = await sinCerrar(solicitar(dependencias, permiso));
    if (solicitud.ok) return solicitud.pendiente;
    throw [403, 409].includes(solicitud.status)
      ? new RelevoDenegado(solicitud.error)
      : new Error(solicitud.error);
  }

  /** False when the central server holds no copy. */
  async function restaurar({ app }: ServidorEnMarcha): Promise<boolean> {
    const copiaNube = parteDe(app, 'copiaNube');
    if (!copiaNube) throw new Error('Las copias en la nube no están disponibles en este equipo.');
    for (let intento = 1; ; intento++) {
      try {
        await sinCerrar(copiaNube.restaurarDesdeNube({ cual: 'latest' }));
        return true;
      } catch (error) {
        cierre.signal.throwIfAborted();
        if ((error as Fallo).codigo === 'SIN_COPIA') return false;
        if (intento === INTENTOS) throw error;
      }
      await sinCerrar(pausa(reloj, ESPERA_DE_LA_COPIA_MS));
    }
  }

  /** The failure's dialog has no button: a take-over that went on failing would lock this PC for ever. */
  function fracasar(servidor: ServidorEnMarcha, error: unknown): void {
    if (cierre.signal.aborted) return;
    console.error('[relevo]', mensajeDe(error));
    const abandonado = intentar('[relevo] no se pudo anotar el fallo:', () => {
      const toma = almacen.pendiente.leer();
      const fallos = (toma?.fallos ?? 0) + 1;
      const abandonar = error instanceof RelevoDenegado || fallos >= MAX_ARRANQUES_FALLIDOS;
      if (abandonar) {
        olvidarEnlace(servidor.db);
        setConfig(servidor.db, RELEVO_EN_CURSO, '');
        ajustes.guardar({ relevo_pendiente: undefined, relevo_permiso: undefined });
      } else almacen.pendiente.guardar(toma && { ...toma, fallos });
      return abandonar;
    });
    const coletilla = abandonado ? ' Se deja el relevo: este equipo arrancará sin activar.' : '';
    avisar(servidor, 'error', mensajeDe(error) + coletilla);
  }

  /** It is repeated, since no screen is connected yet when the take-over begins. */
  function avisar(servidor: ServidorEnMarcha, fase: ProgresoDeRelevo['fase'], mensaje: string): void {
    servidor.io.emit('relevo:principal', { fase, mensaje });
    alarma.poner(REPETIR_AVISO_MS, () => avisar(servidor, fase, mensaje));
  }

  /** Nothing follows a wait during which the program began to close. */
  async function sinCerrar<T>(espera: T): Promise<Awaited<T>> {
    const valor = await espera;
    cierre.signal.throwIfAborted();
    return valor;
  }

  return {
    alAbrirBase,
    alIniciado,
    detener(): void {
      cierre.abort();
      alarma.quitar();
    },
  };
}
