// Words of an enrolment that both the server and the screens act on.

export const PREFIJO_ENLACE = 'TAVOL-ENLACE-1.';

/** Ends the message of an enrolment that failed and could not be undone either. */
export const SIN_RECUPERAR = 'No se ha podido recuperar la configuración anterior.';

/** Anything else that is pasted is read as a package. */
export const esEnlaceV2 = (texto: unknown): texto is string =>
  typeof texto === 'string' && texto.trim().startsWith(PREFIJO_ENLACE);
