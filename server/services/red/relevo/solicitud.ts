// What a terminal asks the central server's handover endpoint, straight over the internet.
import { textoDe } from '../../../utils/json.ts';
import { pausa, type Reloj } from '../../../utils/reloj.ts';
import { type Contestacion, codigoDe, postJson } from '../peticiones.ts';
import type { Permiso } from './permisos.ts';

/**
 * Callers branch on `codigo`, as the terminal does with PRINCIPAL_ACTIVO to go back to its normal
 * phase; `error` is the text for people. Only the PIN check fills `intentosRestantes`.
 */
export interface NegativaDeRelevo {
  ok: false;
  codigo: string;
  error: string;
  intentosRestantes?: number;
}

/** What a PC needs after its restart to finish taking over. */
export interface RelevoPendiente {
  /** It enrols one PC, once. */
  codigo: string;
  /**
   * Null when the answer carries no expiry.
   */
  caduca: string | null;
  /**
   * The permit's `id`, under the name that the endpoint uses.
   */
  terminal_id: string;
  url: string;
  slave_id: string;
}

/**
 * The first request counts too, so 3 means at most two repeats.
 */
const INTENTOS = 3;
const ESPERA_MS = 2000;

/**
 * The keys double as the refusal codes that `solicitar` gives, and `causaDe` can name only these:
 * a new cause needs its text here first.
 */
const MENSAJES = {
  SIN_RED:
    'No se ha podido contactar con el servidor para pedir el relevo. Inténtalo de nuevo en un momento.',
  RELEVO_EN_CURSO: 'Otro equipo ya está tomando el relevo.',
  PRINCIPAL_ACTIVO: 'El PC principal ha vuelto: no hace falta el relevo.',
  PERMISO_NO_VALIDO: 'Este equipo no tiene un permiso válido para tomar el relevo. Pídelo al administrador.',
  ESPERA: 'Espera un momento y vuelve a intentarlo.',
};

const cuerpoDe = ({ slave_id, id, token }: Permiso) => ({ slave_id, terminal_id: id, token });

export const consultarEstado = (fetchFn: typeof fetch, permiso: Permiso): Promise<Contestacion> =>
  postJson(fetchFn, `${permiso.url}/estado`, cuerpoDe(permiso));

/** Each request voids the code of the one before, so asking again is safe. */
export async function solicitar(
  { fetchFn, reloj }: { fetchFn: typeof fetch; reloj: Reloj },
  permiso: Permiso,
): Promise<{ ok: true; pendiente: RelevoPendiente } | (NegativaDeRelevo & { status: number })> {
  const pedir = () => postJson(fetchFn, `${permiso.url}/solicitar`, cuerpoDe(permiso), { timeoutMs: 15_000 });
  let respuesta = await pedir();
  // Only status 0, no answer at all, is worth repeating; a refusal or a 500 ends the loop at once.
  // If all three requests use up their 15 s, the two pauses of 2 s bring the wait to about 49 s.
  for (let intento = 1; intento < INTENTOS && !respuesta.status; intento++) {
    await pausa(reloj, ESPERA_MS);
    respuesta = await pedir();
  }
  const { ok, status, json } = respuesta;
  const codigo = textoDe(json?.codigo_activacion);
  // A success without a code is still a failure: a 200 that lacks it ends as SOLICITUD_FALLIDA,
  // with 200 in the message.
  if (ok && codigo) {
    const { id: terminal_id, url, slave_id } = permiso;
    return { ok, pendiente: { codigo, caduca: textoDe(json?.caduca) || null, terminal_id, url, slave_id } };
  }
  const causa = causaDe(respuesta);
  const error = causa ? MENSAJES[causa] : `El servidor no ha dado el código de relevo (${status}).`;
  return { ok: false, status, codigo: causa ?? 'SOLICITUD_FALLIDA', error };
}

function causaDe({ status, json }: Contestacion): keyof typeof MENSAJES | undefined {
  const codigo = codigoDe(json);
  // A 409 with any other code finds nothing in the table below either, so it gives undefined and
  // the general message, as a 500 does.
  if (status === 409 && (codigo === 'RELEVO_EN_CURSO' || codigo === 'PRINCIPAL_ACTIVO')) return codigo;
  return ({ 0: 'SIN_RED', 403: 'PERMISO_NO_VALIDO', 429: 'ESPERA' } as const)[status];
}
