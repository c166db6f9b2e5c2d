// The menus that the central server announces in its heartbeat answers: each new version is applied once.
import { CARTAS, type CartaDeCanal } from '../../../comun/cartas.ts';
import { mensajeDe } from '../../utils/fallo.ts';
import type { ServidorIo } from '../../utils/io.ts';
import { esRegistro, type Registro } from '../../utils/json.ts';
import { getConfig, setConfig } from '../config/configService.ts';
import { masterConfigurado } from '../equipos/enlaceMaster.ts';
import type { ClienteMaster } from '../tunel/protocolo/masterCliente.ts';
import type { OtrasCartas } from '../tunel/serviciosDelEnlace.ts';
import { crearCartaActual, type DependenciasDeActual } from './cartaMasterActual.ts';
import { importarDelMaster } from './cartaMasterImportar.ts';
import {
  anotarEntregado,
  cartaAplicada,
  guardarResultado,
  resultadoDebido,
  versionProcesada,
} from './cartaMasterResultados.ts';

interface Dependencias extends DependenciasDeActual {
  /**
   * Only the calls used here are asked for, so a small object can take the client's place.
   */
  cliente: Pick<ClienteMaster, 'carta' | 'resultadoCarta' | 'cartaActual'>;
  io: Pick<ServidorIo, 'emit'>;
  /** Where the base is copied to before an import. */
  dataDir: string;
  /** Called when a menu has changed the catalogue. */
  alAplicar(): void;
}

export type CartaMaster = ReturnType<typeof crearCartaMaster>;

export function crearCartaMaster(dependencias: Dependencias) {
  const { db, io, cliente, dataDir, log } = dependencias;
  // Shared by all the menus: one announcement is handled at a time, because each import waits for
  // the network and for a copy of the base.
  let enCurso = false;

  /** What is announced while another announcement is being handled comes again with the next heartbeat. */
  async function revisarCartas({
    carta,
    cartas,
  }: Record<'carta' | 'cartas', Registro | null>): Promise<void> {
    if (!masterConfigurado(db)) return;
    // Both marks are noted before enCurso is looked at, so an announcement that is otherwise
    // passed over still leaves them.
    if (cartas) anotar('carta_master_multi');
    if (esRegistro(cartas?.domicilio)) anotar('carta_master_domicilio');
    if (enCurso) return;
    enCurso = true;
    for (const canal of CARTAS) {
      const propio = cartas?.[canal];
      try {
        // A menu's own entry in cartas goes first. The single carta serves only 'local', and only
        // when cartas has no record for it; it is then asked for without a channel.
        if (esRegistro(propio)) await revisar(propio, canal);
        else if (carta && canal === 'local') await revisar(carta);
      } catch (error) {
        // Caught inside the loop, so that the failure of one menu neither stops the next nor
        // leaves enCurso set.
        log.error(`carta: ${mensajeDe(error)}`);
      }
    }
    enCurso = false;
  }

  function anotar(clave: string): void {
    // Writes only the first time, not at every heartbeat.
    if (getConfig(db, clave) !== 'si') setConfig(db, clave, 'si');
  }

  /** Without `destino` it is the one menu of a central server that knows no channels. */
  async function revisar({ version }: Registro, destino?: CartaDeCanal): Promise<void> {
    const canal = destino ?? 'local';
    const procesada = versionProcesada(db, canal);
    // An equal version passes on purpose: there is nothing to import, but a result still owed can
    // be sent. With version 4 processed, 3 is ignored, 4 only sends, and 5 is imported first.
    if (!esEntero(version) || version < Math.max(procesada, 1)) return;
    if (version > procesada) await procesar(version, destino);
    // Runs even if procesar came back without a menu, so an older result does not wait for the
    // download. Only the local menu reports in this way.
    if (canal === 'local') await enviarResultado();
  }

  async function procesar(anunciada: number, destino: CartaDeCanal | undefined): Promise<void> {
    const canal = destino ?? 'local';
    const { ok, status, error, json } = await cliente.carta(destino);
    // An answer that was cut short is no faulty menu: that would count as processed.
    if (!ok || !json) {
      log.warn(
        `carta: no se pudo pedir la carta al master (${error?.code ?? status}); se reintenta con el siguiente heartbeat`,
      );
      return;
    }
    // The answer may carry another version than the announced one, and its own counts. If 5 was
    // announced and 6 arrives, 6 is stored; if 4 arrives and 4 is already processed, it is
    // dropped.
    const version = esEntero(json.version) ? json.version : anunciada;
    if (version <= versionProcesada(db, canal)) return;

    const resultado = await importarDelMaster(db, json, {
      dataDir,
      ...(destino && { canal: destino }),
      alAplicar(resumen) {
        io.emit('carta:actualizada', {
          origen: 'master',
          version,
          resumen,
          ...(canal !== 'local' && { canal }),
        });
        dependencias.alAplicar();
      },
    });
    // Saved for a refused menu too, so that the same faulty version is not fetched again at each
    // heartbeat. If the import throws, this line is not reached and the version is tried again.
    guardarResultado(db, canal, version, resultado);
    const cual = `carta${canal === 'local' ? '' : ` ${canal}`} del master v${version}`;
    if (resultado.resumen) log.info(`${cual} ${resultado.texto}`);
    else log.error(`${cual}: ${resultado.texto}`);
  }

  async function enviarResultado(): Promise<void> {
    // The result is read from the base, not handed over by procesar, so one that could not be
    // delivered remains owed until the central server accepts it.
    const resultado = resultadoDebido(db);
    if (!resultado) return;
    const { ok, status, error } = await cliente.resultadoCarta(resultado);
    if (ok) return anotarEntregado(db);
    log.warn(
      `carta: el master no ha recibido el resultado de la versión ${resultado.version} (${error?.code ?? status}); se reenvía`,
    );
  }

  return {
    ...crearCartaActual(dependencias),
    revisarCartas,
    versionProcesada: (): number => versionProcesada(db, 'local'),
    // porCarta drops falsy values, so a menu whose processed version is 0 does not appear.
    versionesProcesadas: () => porCarta((canal) => versionProcesada(db, canal)),
    cartaAplicada: (anunciada: Registro) => cartaAplicada(db, anunciada, 'local'),
    // The local menu gives null and is thereby left out, as cartaAplicada above answers for it.
    cartasAplicadas: (anunciadas: OtrasCartas) =>
      porCarta((canal) => (canal === 'local' ? null : cartaAplicada(db, anunciadas[canal], canal))),
  };
}

/**
 * Refuses '5', 5.5 and a missing version alike, since the announcement comes from outside as plain
 * JSON.
 */
const esEntero = (valor: unknown): valor is number => Number.isInteger(valor);

/** Only the menus that have something to say. */
const porCarta = <T>(leer: (canal: CartaDeCanal) => T): Partial<Record<CartaDeCanal, T>> =>
  Object.fromEntries(CARTAS.map((canal) => [canal, leer(canal)]).filter(([, valor]) => valor));
