/** The server's whole answer to a refused request. */
export interface DetalleDeError {
  error?: string;
  codigo?: string;
  pin?: string;
  segundos?: number;
  intentos_restantes?: number;
  [campo: string]: unknown;
}

interface DatosDeErrorApi {
  status?: number;
  detalle?: DetalleDeError;
  sinConexion?: boolean;
  cancelado?: boolean;
  cause?: unknown;
}

/** A call that failed: refused by the server, lost on the way, or stopped by the user in a prompt. */
export class ErrorApi extends Error {
  readonly status: number | undefined;
  readonly codigo: string | undefined;
  readonly detalle: DetalleDeError | undefined;
  readonly sinConexion: boolean;
  readonly cancelado: boolean;

  constructor(mensaje: string, datos: DatosDeErrorApi = {}) {
    super(mensaje, { cause: datos.cause });
    this.status = datos.status;
    this.codigo = datos.detalle?.codigo;
    this.detalle = datos.detalle?.codigo ? datos.detalle : undefined;
    this.sinConexion = datos.sinConexion ?? false;
    this.cancelado = datos.cancelado ?? false;
  }
}

/** The server knows nothing of what was asked for. */
export const noExiste = (error: unknown): boolean => error instanceof ErrorApi && error.status === 404;

/** The server refuses a value that it was sent: the message belongs beside its field. */
export const esRechazo = (error: unknown): error is ErrorApi =>
  error instanceof ErrorApi && error.status === 400;

/** What to show for a failure; empty when the user stopped the action. */
export function mensajeDeError(error: unknown): string {
  if (error instanceof ErrorApi && error.cancelado) return '';
  return (error instanceof Error && error.message) || 'No se ha podido completar la operación.';
}
