// What the link says of this PC while it starts, and why it fails, in plain words.
import type { UltimoHeartbeat } from '../../../../comun/tipos/enlace.ts';
import type { EstadoTunel } from '../../../../comun/tipos/tunel.ts';
import { pausa, type Reloj } from '../../../utils/reloj.ts';

const ESPERA_VEREDICTO_MS = 20_000;
const PAUSA_MS = 300;

export const TEXTO_RECHAZADO =
  'Este equipo ya no es el principal de este local. Para usarlo, actívalo como terminal con un código nuevo del master.';
export const TEXTO_ENLACE_DE_COPIA =
  'El servidor ya no acepta la conexión que traía la copia: puede que otro PC sea ahora el principal de este local. Si estás seguro de que el principal es este, puedes abrir sin conexión y pedir después un código nuevo.';
export const TEXTO_CLAVE_RECHAZADA =
  'El servidor ha rechazado la clave de este equipo: casi seguro otro PC es ahora el principal de este local. Escribe abajo el código nuevo del master (de terminal o de activación). Si estás seguro de que este es el principal, puedes abrir sin conexión.';

const NO_SE_LLEGA = 'No se llega al servidor. Comprueba la conexión a internet de este equipo.';
const MOTIVOS: Partial<Record<NonNullable<EstadoTunel['causa']>, string>> = {
  sin_internet: 'No hay conexión a internet en este equipo.',
  dns: NO_SE_LLEGA,
  master_inaccesible: NO_SE_LLEGA,
  sin_ssh: 'A este equipo le falta un programa necesario (OpenSSH). Avisa a soporte.',
  host_key_no_coincide: 'El servidor no es el que esperábamos. Avisa a soporte.',
};

export interface HechosDelEnlace {
  causa: EstadoTunel['causa'];
  hb: UltimoHeartbeat | null;
  /** The tunnel is up. */
  conectado: boolean;
  /** The central server refuses this PC's credentials. */
  rechazado: boolean;
}

/** The server is there: this waits a little for the tunnel to tell whether it still accepts this PC. */
export async function esperarVeredicto(
  hechos: () => HechosDelEnlace,
  reloj: Reloj,
  vigente: () => boolean,
): Promise<'ok' | 'rechazado' | 'clave_rechazada' | 'desconocido'> {
  const limite = reloj.ahora() + ESPERA_VEREDICTO_MS;
  while (vigente()) {
    const { rechazado, hb, causa } = hechos();
    if (rechazado) return 'rechazado';
    if (hb?.ok) return 'ok';
    if (causa === 'clave_rechazada') return causa;
    if (reloj.ahora() >= limite) break;
    await pausa(reloj, PAUSA_MS);
  }
  return 'desconocido';
}

export function motivoEspecifico({ causa, hb }: HechosDelEnlace): string | null {
  const delTunel = causa && MOTIVOS[causa];
  return delTunel || (hb?.ok === false ? 'El servidor no responde en este momento.' : null);
}
