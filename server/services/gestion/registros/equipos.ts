import type { Base } from '../../../db/sqlite.ts';
import { recortar } from '../../../utils/recortar.ts';
import { nombreDeEquipo } from '../../equipos/equiposService.ts';

/** The name under which a device or till travels; empty when none is recorded. */
export const rotuloDe = (db: Base, equipo: string | null | undefined): string =>
  equipo ? recortar(nombreDeEquipo(db, equipo), 60) : '';
