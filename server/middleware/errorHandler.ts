/*
 * Turns a failed request into one JSON answer. The status is taken from the error, and
 * `cuerpoDeFallo` picks the text and the extra fields that the screens may receive.
 */
import type { ErrorRequestHandler } from 'express';
import { motivoDeFallo } from '../db/sqlite.ts';
import { motivoDeArchivo } from '../utils/disco.ts';
import type { Fallo } from '../utils/fallo.ts';

/** The one place that turns a failure into an answer. Refusals below 500 are expected and not logged. */
export const errorHandler: ErrorRequestHandler = (error: Partial<Fallo>, _req, res, next) => {
  const status = error?.status || 500;
  // Logged before the check below, so a failure halfway through an answer leaves a trace too.
  if (status >= 500) console.error(error);
  // The status can no longer change, so Express's own handler cuts the connection.
  if (res.headersSent) return next(error);
  res.status(status).json(cuerpoDeFallo(error));
};

function cuerpoDeFallo(error: Partial<Fallo>): Record<string, unknown> {
  const { message, codigo, segundos, intentos_restantes, pin, errores, advertencias } = error ?? {};
  const deLaBase = motivoDeFallo(error);
  const deArchivo = motivoDeArchivo(error);
  // A database cause goes before a file cause, and both before the error's own message. The counts
  // are tested by type so that a 0, such as no attempts left, is still sent.
  return {
    error: deLaBase
      ? `La base de datos ${deLaBase}.`
      : deArchivo
        ? `Hay un problema con un archivo: ${deArchivo}.`
        : message || 'Error interno',
    ...(codigo ? { codigo } : {}),
    ...(typeof segundos === 'number' ? { segundos } : {}),
    ...(typeof intentos_restantes === 'number' ? { intentos_restantes } : {}),
    ...(typeof pin === 'string' ? { pin } : {}),
    ...(errores ? { errores, advertencias } : {}),
  };
}
