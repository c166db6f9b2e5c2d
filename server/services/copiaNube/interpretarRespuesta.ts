// What a refused upload means, and whether it is worth trying again.
import type { ResultadoMaster } from '../tunel/protocolo/peticionMaster.ts';

export interface Fracaso {
  ok: false;
  reintentable: boolean;
  codigo: string;
  mensaje: string;
}

/**
 * The order is the one that `interpretarRespuesta` destructures; `fracaso` takes the same three
 * values with the flag last.
 */
type Motivo = [reintentable: boolean, codigo: string, mensaje: string];

export const DEMASIADO_GRANDE = 'DEMASIADO_GRANDE';
const NO_ADMITIDA = 'PAYLOAD_TOO_LARGE';

const SIN_PERMISO: Motivo = [
  false,
  'AUTH',
  'El master no acepta las credenciales de este equipo. Avisa a soporte.',
];

/**
 * `motivoDe` looks here before it considers `clase`, so a 413 is final and a 507 is retried
 * whatever class the response carries.
 */
const POR_ESTADO: Readonly<Record<number, Motivo>> = {
  401: SIN_PERMISO,
  403: SIN_PERMISO,
  413: [false, NO_ADMITIDA, 'La copia es demasiado grande para el master (máximo 100 MB).'],
  415: [false, 'UNSUPPORTED_MEDIA_TYPE', 'El master no ha aceptado el formato de la copia (415).'],
  422: [
    false,
    'INTEGRITY_FAILED',
    'El master ha comprobado la copia y la base de datos está dañada. Avisa a soporte.',
  ],
  507: [true, 'DISK_FULL', 'El disco del master está lleno (se reintentará más tarde).'],
};

/** The refusals with 400 that the way there may have caused. */
const ESTROPEADA = new Map([
  ['BAD_CHECKSUM', 'La copia llegó dañada al master (no coincide la firma).'],
  ['NOT_SQLITE', 'El master no reconoce el fichero como una base de datos.'],
]);

export const fracaso = (codigo: string, mensaje: string, reintentable = false): Fracaso => ({
  ok: false,
  reintentable,
  codigo,
  mensaje,
});

/** The copy was too large for this PC to send, or for the central server to take. */
export const noCupo = (codigo: string): boolean => [DEMASIADO_GRANDE, NO_ADMITIDA].includes(codigo);

export function interpretarRespuesta(respuesta: ResultadoMaster): Fracaso {
  const propio = codigoPropio(respuesta);
  const [reintentable, codigo, mensaje] = motivoDe(respuesta, propio);
  // A code sent with the response replaces the one from `motivoDe`, while the message and the
  // retry flag stay. A 413 is the exception: it keeps its fixed code, because `noCupo` recognises
  // a refusal for size by it.
  return fracaso(codigo === NO_ADMITIDA ? codigo : propio || codigo, mensaje, reintentable);
}

export const llegoEstropeada = (respuesta: ResultadoMaster): boolean =>
  respuesta.status === 400 && ESTROPEADA.has(codigoPropio(respuesta));

function motivoDe({ status, clase }: ResultadoMaster, propio: string): Motivo {
  // Has to come before the next test, which takes a response without status for a lost connection.
  // A TIMEOUT that does carry a status is judged by that status.
  if (propio === 'TIMEOUT' && !status)
    return [true, propio, 'El master tarda demasiado en contestar (se reintentará).'];
  if (!status) return [true, 'NETWORK', 'No hay conexión con el master: revisa el túnel (se reintentará).'];
  const rechazada = `El master ha rechazado la copia (${status}).`;
  // A 400 is final here even for the codes in `ESTROPEADA`, which only change the message. A
  // caller that wants to treat a damaged arrival differently asks `llegoEstropeada`.
  if (status === 400) return [false, 'BAD_REQUEST', ESTROPEADA.get(propio) ?? rechazada];
  return (
    POR_ESTADO[status] ??
    (clase === 'reintentable'
      ? [true, `HTTP_${status}`, `El master no pudo guardar la copia ahora (${status}); se reintentará.`]
      : [false, `HTTP_${status}`, rechazada])
  );
}

function codigoPropio({ error, json }: ResultadoMaster): string {
  // The first string in this order wins, and values of another type are passed over. With none the
  // result is falsy, so `interpretarRespuesta` falls back on the code from `motivoDe`.
  return [error?.code, json?.error, json?.code].find((codigo) => typeof codigo === 'string') ?? '';
}
