// The voice card that the central server sends with its heartbeats. It is changed there and only shown here.
import type { VozRecibida } from '../../../comun/tipos/tunel.ts';
import type { Base } from '../../db/sqlite.ts';
import { esRegistro, leerJson } from '../../utils/json.ts';
import { getConfig } from '../config/configService.ts';

export function leerVoz(db: Base): VozRecibida {
  const voz = leerJson(getConfig(db, 'voz_local'));
  return { voz: esRegistro(voz) ? voz : null, recibida_en: getConfig(db, 'voz_local_recibida_en') || null };
}
