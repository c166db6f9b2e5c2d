/*
 * Mounts delivery in two steps. The first ties driver notices to the base and frees idle drivers
 * once a minute. The second needs the tunnel and `avisarDeDinero` to be shared already, and builds
 * on them the delivery feed, the payments and the two kinds of collection by drivers.
 */
import { compartir } from '../compartidos.ts';
import { exigirParte } from '../partes.ts';
import { crearCobrosRepartidor } from '../services/pagos/cobrosRepartidor.ts';
import { DATAFONO, EFECTIVO } from '../services/pagos/formasDeCobro.ts';
import { crearPagosMaster } from '../services/pagos/pagosMaster.ts';
import {
  fijarNotificadorDeRepartidores,
  liberarRepartidoresOciosos,
} from '../services/pedidos/cambios/liberarRepartidor.ts';
import { emitirCambios } from '../services/reparto/emitirReparto.ts';
import { crearRepartoMaster } from '../services/reparto/repartoMaster.ts';
import { crearRepartoPago } from '../services/reparto/repartoPago.ts';
import { relojDelSistema } from '../utils/reloj.ts';
import { cadaCierto } from '../utils/segundoPlano.ts';
import type { Iniciador } from './servidor.ts';

const LIMPIEZA_MS = 60_000;

export const montarRepartidores: Iniciador = ({ db, io }) => {
  // Registered for this base, so that a change to one driver is emitted with that driver's id
  // alone.
  fijarNotificadorDeRepartidores(db, (id) => emitirCambios(io, db, { repartidoresIds: [id] }));
  return cadaCierto('repartidores', LIMPIEZA_MS, () => liberarRepartidoresOciosos(db));
};

/** What delivery has on the central link, which is mounted before it: the feed, the payments and the departure. */
export const montarRepartoEnEnlace: Iniciador = ({ app, db, io, port, opciones }) => {
  const { cliente, log, sincronizador } = exigirParte(app, 'tunel');
  const comunes = { db, io, port, cliente, log, reloj: opciones.enlace?.reloj ?? relojDelSistema };
  const repartoMaster = crearRepartoMaster(comunes);
  const dePagos = { ...comunes, avisarDeDinero: exigirParte(app, 'avisarDeDinero') };
  const pagos = crearPagosMaster({
    ...dePagos,
    sincronizarPedido: repartoMaster.sincronizarPedido,
    // Only a heartbeat that failed counts as no connection: before the first one the value is
    // undefined, and this gives false.
    sinConexion: () => sincronizador.ultimoHeartbeat?.ok === false,
  });
  compartir(app, {
    repartoMaster,
    pagos,
    cobrosEfectivo: crearCobrosRepartidor(EFECTIVO, dePagos),
    cobrosDatafono: crearCobrosRepartidor(DATAFONO, dePagos),
    repartoPago: crearRepartoPago({ db, io, port, pagos, sincronizador }),
  });
  // The watch starts once everything is shared, so that whatever it sets off can find these parts
  // by name.
  repartoMaster.vigilar();
  return repartoMaster.detener;
};
