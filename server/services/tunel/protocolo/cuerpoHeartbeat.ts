// What a heartbeat says of this PC. One malformed field makes the central server refuse all of it, so an
// optional field is left out when it is empty or its source fails.
import type { EstadoImpresoraVigilada } from '../../../../comun/tipos/enlace.ts';
import type { Base } from '../../../db/sqlite.ts';
import { mensajeDe } from '../../../utils/fallo.ts';
import type { Registro } from '../../../utils/json.ts';
import { versionDeLaApp } from '../../../utils/version.ts';
import { type UsoDeTerminal, usoParaHeartbeat } from '../../red/revocarTerminales.ts';
import type { Log } from '../logger.ts';
import type { BuscarServicio, OtrasCartas } from '../serviciosDelEnlace.ts';
import type { EstadoConfig } from './configRemota.ts';
import { aIsoZ } from './protocolo.ts';
import { puestaEnMarcha, ultimoPedido } from './puestaEnMarcha.ts';
import { conUltimoConocido } from './ultimoConocido.ts';
import type { UrlPublica } from './urlPublica.ts';

const CAPACIDADES = ['cobro_datafono', 'copia_nube', 'gestion_enlace'];
/**
 * Entries beyond this number are left out of the body, so they are not among those confirmed after
 * a successful heartbeat.
 */
const MAX_USOS = 50;

export interface FuentesDelHeartbeat {
  db: Base;
  log: Log;
  servicio: BuscarServicio;
  /** The monitor's kept state: a heartbeat never lists printers. */
  impresora(): EstadoImpresoraVigilada;
  urlPublica(): Promise<UrlPublica>;
  red(): { ips: string[]; puerto: number };
}

/** The menus of the last successful answer. */
export interface CartasAnunciadas {
  local: Registro | null;
  otras: OtrasCartas | null;
}

interface CuerpoHeartbeat extends Registro {
  status: 'ok' | 'degradado' | 'error';
  /**
   * Declared apart because the sender reads it back from the body to confirm exactly the uses that
   * went out.
   */
  terminales_uso?: UsoDeTerminal[];
}

/**
 * Called once per synchroniser, so all its heartbeats share the two readers made below.
 */
export function crearCuerpoHeartbeat(fuentes: FuentesDelHeartbeat, estadoConfig: () => EstadoConfig) {
  const { db, log, servicio } = fuentes;
  // The service is looked up at each reading, not once, and 0 stands for its absence; the body
  // then omits carta_version.
  const versionCarta = conUltimoConocido(() => servicio('cartaMaster')?.versionProcesada() ?? 0, 0);
  const creacionDelUltimo = conUltimoConocido(() => ultimoPedido(db), null);

  // An empty list, an empty object and a failure all end as undefined. The reader has to be
  // synchronous: a promise that fails later would escape this try.
  function opcional<T extends object>(campo: string, leer: () => T | null | undefined): T | undefined {
    try {
      const valor = leer();
      return valor && Object.keys(valor).length ? valor : undefined;
    } catch (error) {
      // Failures of the menu fields are dropped without a log line.
      if (!campo.startsWith('carta')) log.warn(`${campo}: ${mensajeDe(error)}`);
      return undefined;
    }
  }

  /** A field that is undefined does not reach the JSON text. */
  return async ({ local, otras }: CartasAnunciadas): Promise<CuerpoHeartbeat> => {
    // These two fields are sent in any case, so a failure needs a replacement value. This is the
    // only wait: everything after it is read in one go, without other work in between.
    const publica = await fuentes.urlPublica().catch(() => ({ url: null, activa: false }));
    // Read once, so that the version, the hash and the error of one heartbeat describe the same
    // state.
    const config = estadoConfig();
    const impresora = fuentes.impresora();
    const { status, error } = estadoGeneral(db, impresora, config);
    const cartas = servicio('cartaMaster');
    return {
      config_version: config.versionParaMaster,
      printer_ok: impresora.ok,
      status,
      app_version: versionDeLaApp(),
      last_order_at: aIsoZ(creacionDelUltimo()),
      config_hash: config.hash ?? undefined,
      error,
      public_url: publica.url,
      public_url_active: publica.activa,
      red: opcional('red', () => {
        // Without addresses the object would still hold the port and pass as not empty, so the
        // field is dropped here by hand.
        const red = fuentes.red();
        return red.ips.length ? red : null;
      }),
      carta_version: versionCarta() || undefined,
      carta_aplicada: opcional('carta_aplicada', () => local && cartas?.cartaAplicada(local)),
      cartas_aplicadas: opcional('cartas_aplicadas', () => otras && cartas?.cartasAplicadas(otras)),
      cartas_version: opcional('cartas_version', () => cartas?.versionesProcesadas()),
      capacidades: CAPACIDADES,
      puesta_en_marcha: opcional('puesta_en_marcha', () => puestaEnMarcha(db)),
      terminales_uso: opcional('terminales_uso', () =>
        usoParaHeartbeat(db)
          .filter(({ id }) => id.length <= 40)
          .slice(0, MAX_USOS),
      ),
    };
  };
}

/**
 * A database that fails outranks the rest and gives 'error'; a printer or configuration problem
 * only degrades the state, and both are told when both are present.
 */
function estadoGeneral(
  db: Base,
  impresora: EstadoImpresoraVigilada,
  config: EstadoConfig,
): { status: CuerpoHeartbeat['status']; error: string | null } {
  try {
    // Only an exception counts as failure: a table without rows passes.
    db.sql.get`SELECT 1 FROM configuracion LIMIT 1`;
  } catch {
    return { status: 'error', error: 'La base de datos no responde' };
  }
  // The stored configuration error already starts with its version, so the text reads like
  // "Configuración v2: ...".
  const motivos = [
    ...(impresora.ok ? [] : [impresora.error || 'La impresora no responde']),
    ...(config.error ? [`Configuración ${config.error}`] : []),
  ];
  // The joined reasons are cut at 1000 characters, so with a very long printer error the
  // configuration one may be lost.
  return motivos.length
    ? { status: 'degradado', error: motivos.join('; ').slice(0, 1000) }
    : { status: 'ok', error: null };
}
