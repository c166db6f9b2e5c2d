// The voice card that the central server sends with its heartbeats. It is changed there and only shown here.
import type { VozRecibida } from '../../../comun/tipos/tunel.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { esRegistro, leerJson } from '../../utils/json.ts';
import { getConfig, setConfig } from '../config/configService.ts';

const K_VOZ = 'voz_local';
const K_RECIBIDA = 'voz_local_recibida_en';
const MAX_BYTES = 64 * 1024;

/** Null takes the card away; what is no card, or too large for one, leaves the last one in place. */
export function guardarVoz(db: Base, voz: unknown): void {
  if (voz !== null && !esRegistro(voz)) return;
  const texto = voz ? JSON.stringify(voz) : '';
  if (Buffer.byteLength(texto) > MAX_BYTES) return;
  transaccion(db, () => {
    if (texto !== (getConfig(db, K_VOZ) ?? '')) setConfig(db, K_VOZ, texto);
    setConfig(db, K_RECIBIDA, new Date().toISOString());
  });
}

export function leerVoz(db: Base): VozRecibida {
  const voz = leerJson(getConfig(db, K_VOZ));
  return { voz: esRegistro(voz) ? voz : null, recibida_en: getConfig(db, K_RECIBIDA) || null };
}
