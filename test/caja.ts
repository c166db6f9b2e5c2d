// What people do at the till.
import type { CierreCaja, MovimientoCaja, NuevoCierre, ResultadoCajon } from '../comun/tipos/caja.ts';
import type { Persona } from './restaurante.ts';

type Anotado = MovimientoCaja & { cajon: ResultadoCajon };

export interface ConCaja {
  /**
   * Amounts are in whole cents: 700 is 7 €.
   */
  meter(importe: number, concepto?: string): Promise<Anotado>;
  sacar(importe: number, concepto?: string): Promise<Anotado>;
  /** It takes until the running second is over. */
  cerrarCaja(cierre?: NuevoCierre): Promise<CierreCaja>;
}

/**
 * The methods are added to the very object passed in, which is also what comes back.
 */
export function conCaja<P extends Persona>(persona: P): P & ConCaja {
  const anotar = (tipo: string, importe: number, concepto: string): Promise<Anotado> =>
    persona.lograr('POST', '/api/caja/movimientos', { tipo, importe, concepto });
  return Object.assign(persona, {
    // The default replaces only a missing concept; an empty string goes out as it is.
    meter: (importe, concepto = 'Cambio del banco') => anotar('entrada', importe, concepto),
    sacar: (importe, concepto = 'Hielo') => anotar('salida', importe, concepto),
    // Spread last, so an amount in `cierre` replaces the 0; with no argument the count sent is
    // zero.
    cerrarCaja: (cierre) => persona.lograr('POST', '/api/caja/cerrar', { efectivo_contado: 0, ...cierre }),
  } satisfies ConCaja);
}
