// The copy of the restaurant that the central server keeps.
import type { RestauracionPreparada } from './copias.ts';

export const ORIGENES = ['diaria', 'manual', 'cierre', 'periodica'] as const;
export type OrigenDeCopia = (typeof ORIGENES)[number];

export type CualCopia = 'latest' | 'previous';

/** A copy as the central server describes it. */
export interface CopiaEnLaNube {
  received_at: string | null;
  taken_at: string | null;
  origin: string | null;
  bytes: number | null;
  sha256: string | null;
  /** «ok» when its own check of the file passed. */
  integrity: string | null;
}

export type UltimaCopiaNube = { en: string; origen: OrigenDeCopia; intentos: number } & (
  | { ok: true; bytes: number; sha256: string; omitida: boolean; noIncluido?: string[] }
  | { ok: false; error: string; codigo: string }
);

export interface MarchaDeCopiaNube {
  enCurso: boolean;
  fase: 'preparando' | 'subiendo' | 'esperando' | null;
  intento: number;
  origen: OrigenDeCopia | null;
  proximoIntentoEn: string | null;
  bytes: number | null;
  fallosPeriodicas: number;
  /** Absent until the first run starts. */
  error?: string | null;
}

export interface EstadoCopiaNube extends MarchaDeCopiaNube {
  configurado: boolean;
  maxIntentos: number;
  avisoCopias: boolean;
  /** The last copy was too large, whatever set it going. */
  noCabe: boolean;
  ultimo: UltimaCopiaNube | null;
  ultimoOk: string | null;
  nube: CopiaEnLaNube | null;
  pendiente: boolean;
  trasCierre: boolean;
}

export interface RestauracionDeLaNube extends RestauracionPreparada {
  descargada: {
    cual: CualCopia;
    bytes: number;
    sha256: string;
    tomadaEn: string | null;
    origen: string | null;
    recibidaEn: string | null;
  };
}
