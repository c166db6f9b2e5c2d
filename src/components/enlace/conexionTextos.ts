// The link with the central server in words without jargon. The server's own technical messages are never shown.
import { SIN_RECUPERAR } from '../../../comun/alta.ts';
import type { AltaRechazada, OperacionAlta, ResumenTunel } from '../../../comun/tipos/tunel.ts';
import { haceEnUnaUnidad } from '../../utils/fechas.ts';

/**
 * mensajeErrorEnlace shows this instead of the table's text for host_key_no_coincide. The table's
 * version leaves out the promise that nothing was changed, because textoCausa also serves the
 * status view and operations that failed later.
 */
export const MENSAJE_HUELLA_DISTINTA = 'El servidor no es el que esperábamos. No se ha cambiado nada.';
/**
 * Only valorar uses this, for rejected credentials and for a clave_rechazada tunnel. During
 * enrolment the same cause gives MENSAJE_CLAVE_RECHAZADA, since a PC that is still being enrolled
 * was not the principal before.
 */
export const MENSAJE_YA_NO_PRINCIPAL =
  'Este equipo ya no es el principal de este local. Si has cambiado de PC, trabaja desde el nuevo; si no, pide un enlace nuevo al panel.';
const MENSAJE_NO_SE_LLEGA = 'No se llega al servidor. Comprueba internet y vuelve a intentarlo.';
const MENSAJE_ENLACE_INVALIDO = 'El enlace no es válido. Cópialo entero, tal como te lo dio el panel.';
const MENSAJE_GENERICO = 'No se ha podido completar. Inténtalo de nuevo; si sigue, avisa a soporte.';
const MENSAJE_SIN_SSH = 'A este equipo le falta un programa necesario (OpenSSH). Avisa a soporte.';
const MENSAJE_CLAVE_RECHAZADA = 'El panel no ha aceptado este equipo. Pide un enlace nuevo al panel.';
const MENSAJE_NO_RESPONDE = 'El panel no responde en este momento.';
const MENSAJE_PEGA_EL_ENLACE = 'Pega el enlace del panel para conectar este equipo.';

/**
 * Several causes share one sentence when the user can do the same thing about them. The string key
 * type means the compiler does not report a cause that has no entry; textoCausa gives such a cause
 * a general sentence.
 */
const TEXTOS_CAUSA: Record<string, string> = {
  sin_internet: 'No hay conexión a internet en este equipo.',
  dns: MENSAJE_NO_SE_LLEGA,
  master_inaccesible: MENSAJE_NO_SE_LLEGA,
  no_alcanzable: MENSAJE_NO_SE_LLEGA,
  sin_respuesta: MENSAJE_NO_SE_LLEGA,
  host_key_no_coincide: 'El servidor no es el que esperábamos.',
  clave_rechazada: MENSAJE_CLAVE_RECHAZADA,
  credenciales_rechazadas: MENSAJE_CLAVE_RECHAZADA,
  api_master_caida: MENSAJE_NO_RESPONDE,
  sin_heartbeat: MENSAJE_NO_RESPONDE,
  fallo_reenvio: 'Reconectando…',
  webhook_no_permitido:
    'El servidor no permite el túnel de webhooks de este equipo. En el panel, desactiva y vuelve a activar los webhooks de este local, o pide un enlace nuevo.',
  sin_ssh: MENSAJE_SIN_SSH,
  sin_configurar: MENSAJE_PEGA_EL_ENLACE,
  sin_clave: MENSAJE_PEGA_EL_ENLACE,
  enlace_invalido: MENSAJE_ENLACE_INVALIDO,
  config_invalida: MENSAJE_ENLACE_INVALIDO,
  no_se_pudo_guardar: 'No se ha podido guardar la configuración. No se ha cambiado nada.',
};

/** For a failure that names its step but no cause. */
const TEXTOS_PASO: Record<string, string> = { enlace: MENSAJE_ENLACE_INVALIDO, huella: MENSAJE_NO_SE_LLEGA };

/**
 * A step id without an entry keeps the title it came with, through tituloPaso.
 */
const TITULOS_PASO: Record<string, string> = {
  enlace: 'Comprobando el enlace',
  huella: 'Comprobando que el servidor es el correcto',
  aplicado: 'Guardando la configuración',
  tunel: 'Conectando con el servidor',
  heartbeat: 'Comprobando que el panel responde',
};

const TITULOS = {
  cargando: 'Comprobando…',
  conectando: 'Conectando…',
  conectado: 'Conectado',
  sin_conexion: 'Sin conexión',
};

/**
 * Largest age of a successful heartbeat that still counts as connected: two minutes, limit
 * included.
 */
const LATIDO_VIGENTE_MS = 120_000;
/**
 * Grace period counted from tunel.desde. It applies only while there is no heartbeat record at
 * all.
 */
const ESPERA_PRIMER_LATIDO_MS = 90_000;

interface EstadoSimple {
  clave: keyof typeof TITULOS;
  titulo: string;
  detalle: string;
  ultimoAviso: string | null;
  servidor: string;
}

export interface EnlaceActual {
  conectado: boolean;
  servidor: string;
}

/**
 * Narrowed to the fields that are read here, so a caller can pass a partial summary. A new rule in
 * valorar that reads another field has to widen this type too.
 */
type Resumen = Pick<ResumenTunel, 'servidor'> & {
  tunel: Pick<ResumenTunel['tunel'], 'nivel' | 'causa' | 'desde'>;
  sincronizacion: Pick<ResumenTunel['sincronizacion'], 'ultimoHeartbeat' | 'credencialesRechazadas'>;
};

/**
 * The same ahora serves the verdict and the elapsed-time phrase, so the two cannot disagree.
 * ultimoAviso does not depend on clave: a successful heartbeat from ten minutes ago is still told
 * beside «Sin conexión». Without a summary the state is cargando and the texts are empty.
 */
export function estadoSimple(resumen: Resumen | undefined, ahora = Date.now()): EstadoSimple {
  const [clave, detalle] = resumen ? valorar(resumen, ahora) : (['cargando'] as const);
  const latido = resumen?.sincronizacion.ultimoHeartbeat;
  return {
    clave,
    titulo: TITULOS[clave],
    detalle: detalle ?? '',
    ultimoAviso: latido?.ok ? `Último aviso al panel: ${hace(latido.en, ahora)}` : null,
    servidor: resumen?.servidor ?? '',
  };
}

/** An open tunnel is not a connection until the panel has answered through it. */
function valorar(
  { tunel, sincronizacion }: Resumen,
  ahora: number,
): [EstadoSimple['clave'], (string | null)?] {
  const { nivel, causa, desde } = tunel;
  const latido = sincronizacion.ultimoHeartbeat;
  // Tested before the tunnel level, because a green tunnel is of no use once the credentials are
  // refused.
  if (sincronizacion.credencialesRechazadas) return ['sin_conexion', MENSAJE_YA_NO_PRINCIPAL];
  // fallo_reenvio gets an empty detail, otherwise «Reconectando…» would stand right under the
  // title «Conectando…».
  if (nivel === 'ambar') return ['conectando', causa === 'fallo_reenvio' ? '' : textoCausa(causa)];
  // Catches every level other than ambar and verde, so a level added later reads as sin_conexion
  // until it gets a branch of its own.
  if (nivel !== 'verde') {
    return ['sin_conexion', causa === 'clave_rechazada' ? MENSAJE_YA_NO_PRINCIPAL : textoCausa(causa)];
  }
  // A heartbeat 119 s old gives conectado; at 121 s it falls through to the last return. A date
  // that cannot be parsed becomes NaN, the comparison is false, and the result is again
  // sin_conexion.
  if (latido?.ok && ahora - Date.parse(latido.en) <= LATIDO_VIGENTE_MS) return ['conectado'];
  // Green for 60 s with no heartbeat yet is conectando; at 91 s it becomes sin_conexion. A
  // heartbeat that exists but failed or is stale gets no grace and goes straight to the last line.
  if (!latido && ahora - Date.parse(desde) <= ESPERA_PRIMER_LATIDO_MS) return ['conectando'];
  return ['sin_conexion', MENSAJE_NO_RESPONDE];
}

/**
 * Returns null only when there is no cause, so callers can go on with ?? to their next source. An
 * unknown cause gets the general sentence, which ends such a chain.
 */
function textoCausa(causa: string | null | undefined): string | null {
  if (!causa) return null;
  return (
    TEXTOS_CAUSA[causa] ??
    'Hay un problema de conexión. Prueba «Reintentar ahora»; si sigue, avisa a soporte.'
  );
}

export const hace = (momento: string | null | undefined, ahora = Date.now()): string =>
  momento ? haceEnUnaUnidad(momento, ahora) : 'nunca';

/**
 * Adds the reminder only when there is a live connection and its server has a name; otherwise the
 * text comes back unchanged.
 */
export const conSigueConectado = (texto: string, actual?: EnlaceActual): string =>
  actual?.conectado && actual.servidor ? `${texto} Sigues conectado a ${actual.servidor}.` : texto;

/** The usual sentences say that nothing was changed, or that what was saved is good; here neither is true. */
const sinRecuperar = (operacion?: Pick<OperacionAlta, 'error'>): string | undefined =>
  operacion?.error?.mensaje.endsWith(SIN_RECUPERAR) ? `${SIN_RECUPERAR} ${MENSAJE_GENERICO}` : undefined;

/** For an enrolment that was refused at once. */
export function mensajeErrorEnlace(
  mensaje: string,
  { codigo, causa, paso, operacion }: AltaRechazada = {},
): string {
  // Goes first because the code settles the matter: an enrolment already under way is not a
  // failure of the link.
  if (codigo === 'ENROLAMIENTO_EN_CURSO') return 'Ya se está conectando. Espera a que termine.';
  // The technical message is only matched here, not shown. Its result counts only when neither
  // cause nor step has given a sentence.
  const paqueteMalo = /falta el campo|no es v[aá]lid|sin rellenar|JSON|debe ser|debe tener|paquete/i.test(
    mensaje,
  );
  // Most specific source first: unrecovered state, cause, step, then the wording of the message.
  // With no cause and paso 'huella' the answer is MENSAJE_NO_SE_LLEGA, even if the message
  // mentions JSON.
  return (
    sinRecuperar(operacion) ??
    (causa === 'host_key_no_coincide' ? MENSAJE_HUELLA_DISTINTA : textoCausa(causa)) ??
    TEXTOS_PASO[paso ?? ''] ??
    (paqueteMalo ? MENSAJE_ENLACE_INVALIDO : MENSAJE_GENERICO)
  );
}

/** For an enrolment that failed while it was being followed. */
export function mensajeFalloOperacion(operacion: Pick<OperacionAlta, 'error' | 'revertido'>): string {
  const { error, revertido } = operacion;
  if (!error) return MENSAJE_GENERICO;
  const base = textoCausa(error.causa) ?? TEXTOS_PASO[error.paso] ?? MENSAJE_GENERICO;
  // Returns before sinRecuperar is consulted, so a reverted operation is always told as restored.
  if (revertido) return `${base} Se ha dejado todo como estaba.`;
  // A failure in one of these two steps is told as coming after the configuration was stored, so
  // the text says that it is kept.
  const guardado = error.paso === 'tunel' || error.paso === 'heartbeat';
  // Paso 'heartbeat' with causa 'sin_heartbeat' gives «El panel no responde en este momento.»
  // followed by the sentence about what was saved. The unrecovered case replaces both, since that
  // promise would be false there.
  return (
    sinRecuperar(operacion) ??
    (guardado ? `${base} Lo guardado se mantiene y se seguirá intentando solo.` : base)
  );
}

export function textoCambioDeServidor({ actual, nuevo }: AltaRechazada): string {
  if (!actual?.host)
    return 'Este equipo ya tiene otra conexión configurada. ¿Quieres cambiarla por la del enlace?';
  // The last sentence covers equal hosts and also a missing new host, so a server name that is not
  // known is never printed.
  return nuevo?.host && nuevo.host !== actual.host
    ? `Este equipo está conectado a ${actual.host}. ¿Quieres pasarlo a ${nuevo.host}?`
    : `Este equipo ya está registrado en ${actual.host} con otro identificador. ¿Quieres cambiarlo por el del enlace?`;
}

export const tituloPaso = ({ id, titulo }: { id: string; titulo: string }): string =>
  TITULOS_PASO[id] ?? titulo;

export function textoEspera(enviando: boolean, enMarcha: boolean): string {
  if (enviando) return 'Conectando con el servidor con el enlace…';
  return enMarcha ? 'Activando este PC: sigue los pasos de abajo…' : '';
}

/**
 * At 19 s only the short text shows; from 20 s on the notice about the delay comes before it.
 */
export const textoContador = (segundos: number): string =>
  `${segundos < 20 ? '' : 'Está tardando más de lo normal, pero se sigue intentando. '}No cierres Tavol. ${segundos} s`;
