// The desktop program's side of the handover: a terminal's watch over its principal, and what follows the restart
// of one that has taken over.
import type { Base } from '../../server/db/sqlite.ts';
import type { ServidorEnMarcha } from '../../server/index.ts';
import { hashToken } from '../../server/services/equipos/terminalesService.ts';
import { type Busqueda, reencontrarPrincipal } from '../../server/services/red/busqueda.ts';
import { esSuPrincipal } from '../../server/services/red/pruebas.ts';
import {
  crearVigilanteRelevo,
  type VigilanteRelevo,
} from '../../server/services/red/relevo/relevoTerminal.ts';
import { type Reloj, relojDelSistema } from '../../server/utils/reloj.ts';
import type { Contexto } from '../partes.ts';
import { atenderObjeto } from '../puente/atender.ts';
import { crearAlmacenDeRelevo } from './almacenDeRelevo.ts';
import { saludar } from './saludo.ts';
import { crearTomaDeRelevo } from './tomaDeRelevo.ts';

/**
 * Connects the handover to the desktop program. On a terminal, `iniciarTerminal` starts a watcher
 * that greets the principal, searches for it and can turn this PC into the principal; after that
 * restart, `toma` finishes the job once the database and the server are up. Both sides share the
 * device settings through `almacen`, which is how a pending take-over outlives the restart.
 */
export interface Relevo {
  registrarPuente(): void;
  alAbrirBase(db: Base): void;
  /** It does not wait for the take-over, or no window would open until its end. */
  alIniciado(servidor: ServidorEnMarcha | null): void;
  iniciarTerminal(): void;
  detener(): void;
}

/** Tests replace time and the network. */
type CosturasDelRelevo = Pick<Busqueda, 'fetchFn' | 'mdns' | 'redes'> & { reloj?: Reloj };

export function crearRelevoEscritorio(contexto: Contexto, costuras: CosturasDelRelevo = {}): Relevo {
  const { cascaron, ajustes, equipo, equipoPropio, reiniciar } = contexto;
  const { reloj = relojDelSistema, fetchFn = fetch } = costuras;
  const almacen = crearAlmacenDeRelevo(contexto);
  const toma = crearTomaDeRelevo({ ajustes, almacen, reiniciar, reloj, fetchFn });
  let vigilante: VigilanteRelevo | undefined;

  function iniciarTerminal(): void {
    const { ip_servidor: ip, principal_anterior: anterior } = ajustes.leer();
    const token = equipo.leerTokenTerminal();
    // A second call changes nothing, and a PC that is not a client, or lacks the address or the
    // token, gets no watcher.
    if (vigilante || equipo.estadoDelModo().modo !== 'cliente' || !ip || !token) return;
    const actual = { ip, puerto: equipo.puerto() };
    const conocidas = anterior ? [anterior] : [];

    vigilante = crearVigilanteRelevo({
      ...{ fetchFn, reloj, permiso: almacen.permiso, slaveIdPrincipal: almacen.slaveIdPrincipal },
      // `actual` stays as it was when the watcher was created, while the `slaveId` is read again
      // for each greeting.
      contactar: () =>
        saludar(contexto, fetchFn, { guardada: actual, slaveId: almacen.slaveIdPrincipal.leer() }),
      descubrir: (slaveId) =>
        reencontrarPrincipal({
          ...{ ...costuras, slaveId, actual, conocidas, propio: equipoPropio() },
          // Just updated, this terminal may have found no principal yet to give it the secret.
          esElSuyo: (donde) =>
            esSuPrincipal(fetchFn, donde, equipo.leerSecretoTerminal() || hashToken(token)),
        }),
      async reconectar({ ip: ip_servidor, puerto }) {
        // Saved before the restart, because the next start takes the principal's address from the
        // settings.
        ajustes.guardar({ ip_servidor, puerto });
        await reiniciar();
      },
      async convertirEnPrincipal(pendiente) {
        // This write has to come before the restart: it switches the mode and stores the pending
        // take-over that `toma` reads on the next start. The other way round, the PC would come
        // back as a terminal.
        almacen.pasarAPrincipal({ ...pendiente, en: reloj.ahora() });
        await reiniciar();
      },
      emitir: (estado) => cascaron.difundir('posRelevo.alCambiar', estado),
    });
    vigilante.iniciar();
  }

  return {
    registrarPuente: () =>
      atenderObjeto(cascaron, 'posRelevo', {
        // Without a watcher, as on a principal, the page still gets an answer: phase `normal` here
        // and a refusal from `tomar`.
        estado: () => vigilante?.estado() ?? { fase: 'normal' },
        tomar: (_, pin) =>
          vigilante?.tomar(pin) ?? {
            ok: false,
            codigo: 'NO_DISPONIBLE',
            error: 'El relevo no está disponible en este equipo.',
          },
      }),
    alAbrirBase: toma.alAbrirBase,
    alIniciado: toma.alIniciado,
    iniciarTerminal,
    // Stops whichever side is active. `vigilante` keeps its value, so a later `iniciarTerminal`
    // does not start a watcher again. An interrupted take-over stays in the settings for the next
    // start.
    detener() {
      vigilante?.detener();
      toma.detener();
    },
  };
}
