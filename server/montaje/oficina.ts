/*
 * Builds four services on one base of database, sockets, central client and clock, and shares them
 * together. The client, the log and the synchroniser come from `tunel`, which must be shared
 * first.
 */
import { compartir } from '../compartidos.ts';
import { marcarCartaCambiada } from '../middleware/cartaCambiada.ts';
import { exigirParte } from '../partes.ts';
import { crearCartaMaster } from '../services/cartas/cartaMaster.ts';
import { crearOficinaSync } from '../services/oficina/oficinaSync.ts';
import { crearSupervisorMaster } from '../services/oficina/supervisorMaster.ts';
import { crearUsuariosSync } from '../services/oficina/usuariosSync.ts';
import { logEnConsola } from '../services/tunel/logger.ts';
import { relojDelSistema } from '../utils/reloj.ts';
import type { Iniciador } from './servidor.ts';

/** What the owner sees and orders from the central server: sales, users, menus and the supervisor's PIN. */
export const montarOficina: Iniciador = ({ app, db, io, lector, dataDir, opciones }) => {
  const { cliente, log, sincronizador } = exigirParte(app, 'tunel');
  // Follows the link's clock, so a test that replaces it moves these services too.
  const comunes = { db, io, cliente, log, reloj: opciones.enlace?.reloj ?? relojDelSistema };
  // `log` has to come after the spread to replace the tunnel's; the supervisor and the menus keep
  // that one.
  const oficina = crearOficinaSync({ ...comunes, lector, log: logEnConsola('oficina') });
  compartir(app, {
    oficina,
    usuariosSync: crearUsuariosSync({ ...comunes, log: logEnConsola('usuarios') }),
    supervisorPines: crearSupervisorMaster({ ...comunes, registrarEvento: sincronizador.registrarEvento }),
    cartaMaster: crearCartaMaster({ ...comunes, dataDir, alAplicar: () => marcarCartaCambiada(app) }),
  });
  // Starts the watch only after sharing, and returns what `vigilar` gives.
  return oficina.vigilar();
};
