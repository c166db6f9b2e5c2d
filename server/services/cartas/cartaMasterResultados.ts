// What became of the last version of each menu that the central server pushed.
import { CARTAS, type CartaDeCanal } from '../../../comun/cartas.ts';
import type { MensajeDeArchivo } from '../../../comun/tipos/cartaArchivo.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { leerJson, type Registro } from '../../utils/json.ts';
import { getConfig, setConfig } from '../config/configService.ts';
import { FORMATO, MAX_MOTIVO } from './cartaUno.ts';

const MAX_ERRORES = 50;

/** Each menu has its own settings; the local one's carry no suffix. */
export const claveDe = (nombre: string, canal: CartaDeCanal): string =>
  canal === 'local' ? nombre : `${nombre}_${canal}`;

const leer = (db: Base, dato: string, canal: CartaDeCanal) =>
  getConfig(db, claveDe(`carta_master_${dato}`, canal));

export const versionProcesada = (db: Base, canal: CartaDeCanal): number =>
  Number(leer(db, 'version', canal)) || 0;

const DATOS = ['version', 'estado', 'resumen', 'errores', 'enviado', 'formato'];

/** Of the same menus as two bases know them, the higher version is what the central server has already pushed. */
export function conservarVersionesMasAltas(db: Base, anterior: Base): void {
  for (const canal of CARTAS) {
    if (versionProcesada(anterior, canal) <= versionProcesada(db, canal)) continue;
    for (const dato of DATOS)
      setConfig(db, claveDe(`carta_master_${dato}`, canal), leer(anterior, dato, canal));
  }
}

export interface Resultado {
  /** Null when the menu failed. */
  resumen: object | null;
  errores: MensajeDeArchivo[];
  /** The older contract: it is reported by a request of its own, instead of in the heartbeats. */
  legado: boolean;
}

/** A menu that failed counts as processed too: only a newer version is tried. */
export function guardarResultado(db: Base, canal: CartaDeCanal, version: number, resultado: Resultado): void {
  const { resumen, errores, legado } = resultado;
  const datos = {
    version,
    estado: resumen ? 'aplicada' : 'error',
    resumen: JSON.stringify(resumen),
    errores: JSON.stringify(errores.slice(0, MAX_ERRORES)),
    enviado: legado ? 'no' : 'si',
    formato: legado ? 'legado' : FORMATO,
  };
  transaccion(db, () => {
    for (const [dato, valor] of Object.entries(datos))
      setConfig(db, claveDe(`carta_master_${dato}`, canal), valor);
  });
}

const resultadoGuardado = (db: Base, canal: CartaDeCanal) => ({
  version: versionProcesada(db, canal),
  estado: leer(db, 'estado', canal),
  resumen: leerJson<object>(leer(db, 'resumen', canal)),
  errores: leerJson<MensajeDeArchivo[]>(leer(db, 'errores', canal)) ?? [],
});

/** The local menu's result under the older contract, until the central server has taken it. */
export function resultadoDebido(db: Base) {
  if (leer(db, 'enviado', 'local') === 'si' || leer(db, 'formato', 'local') === FORMATO) return null;
  const resultado = resultadoGuardado(db, 'local');
  return resultado.version && resultado.estado ? resultado : null;
}

export const anotarEntregado = (db: Base): void => setConfig(db, 'carta_master_enviado', 'si');

/** What a heartbeat confirms, for as long as the very version that was processed is announced. */
export function cartaAplicada(db: Base, anuncio: Registro | null, canal: CartaDeCanal): object | null {
  const { version, estado, resumen, errores } = resultadoGuardado(db, canal);
  if (!version || Number(anuncio?.version) !== version || leer(db, 'formato', canal) !== FORMATO) return null;
  if (estado === 'aplicada') return { version, ok: true, resumen: resumen ?? {} };
  return { version, ok: false, error: (errores[0]?.mensaje || 'error desconocido').slice(0, MAX_MOTIVO) };
}
