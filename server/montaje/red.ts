/*
 * Announces this PC on the local network and shares what a handover uses: the heartbeat's
 * permissions and the redeeming of a pending code. The announcement is reviewed once at mounting,
 * again at each `cambio` of the synchroniser, and every ten seconds. The tunnel has to be shared
 * before this runs, or `exigirParte` throws.
 */
import { compartir } from '../compartidos.ts';
import { exigirParte, parteDe } from '../partes.ts';
import { getConfig } from '../services/config/configService.ts';
import { nombreLocal } from '../services/config/datosLocal.ts';
import { estadoDeAltas } from '../services/equipos/enlaceMaster.ts';
import { crearAnuncioPrincipal } from '../services/red/anuncioPrincipal.ts';
import { huellaCortaEquipo } from '../services/red/huellas.ts';
import { crearMdns } from '../services/red/mdns.ts';
import { canjearPendiente } from '../services/red/relevo/canje.ts';
import { guardarDelHeartbeat } from '../services/red/relevo/permisos.ts';
import { ipsPropias } from '../utils/network.ts';
import { relojDelSistema } from '../utils/reloj.ts';
import { cadaCierto } from '../utils/segundoPlano.ts';
import { versionDeLaApp } from '../utils/version.ts';
import type { Iniciador } from './servidor.ts';

const REVISION_MS = 10_000;

export const montarRed: Iniciador = ({ app, db, port, opciones }) => {
  const tunel = exigirParte(app, 'tunel');
  const { reloj = relojDelSistema, fetchFn = fetch } = opciones.enlace ?? {};

  const anuncioPrincipal = crearAnuncioPrincipal({
    mdns: opciones.mdns ?? crearMdns(),
    admiteAltas: () => estadoDeAltas(db, tunel).alta,
    leerRed: ipsPropias,
    // A function, so that a name or id changed while the program runs is read afresh. An empty
    // name is announced as `principal`, and a missing id as an empty text.
    leerDatos: () => ({
      nombre: nombreLocal(db) || 'principal',
      puerto: port,
      id: getConfig(db, 'slave_id')?.trim() ?? '',
      eq: huellaCortaEquipo(db),
      version: versionDeLaApp(),
    }),
  });
  compartir(app, {
    anuncioPrincipal,
    cederPrimerPlano: opciones.cederPrimerPlano ?? (() => {}),
    permisosDeRelevo: { guardarDelHeartbeat: (bloque) => guardarDelHeartbeat(db, bloque, tunel.log) },
    // Only the state `activado` is passed on to the start, if that part exists; the caller
    // receives the result whatever its state.
    async canjearPendienteAhora() {
      const canje = await canjearPendiente({ db, tunel, fetchFn, reloj });
      if (canje.estado === 'activado') parteDe(app, 'arranque')?.activadoAhora();
      return canje;
    },
  });

  tunel.sincronizador.on('cambio', () => void anuncioPrincipal.revisar());
  void anuncioPrincipal.revisar();
  const parar = cadaCierto('mdns', REVISION_MS, anuncioPrincipal.revisar);
  return () => {
    // The timer goes first, so that no timed review starts once the withdrawal is under way.
    parar();
    void anuncioPrincipal.detener();
  };
};
