// What people do at the till.
import type { CierreCaja, MovimientoAnotado, NuevoCierre } from '../../comun/tipos/caja.ts';
import type { Lograr } from './restaurante.ts';

export const conCaja = (lograr: Lograr) => ({
  meter: (importe: number, concepto = 'Cambio del banco'): Promise<MovimientoAnotado> =>
    lograr('POST', '/api/caja/movimientos', { tipo: 'entrada', importe, concepto }),
  sacar: (importe: number, concepto = 'Hielo'): Promise<MovimientoAnotado> =>
    lograr('POST', '/api/caja/movimientos', { tipo: 'salida', importe, concepto }),
  /** It takes until the running second is over. */
  cerrarCaja: (cierre?: NuevoCierre): Promise<CierreCaja> =>
    lograr('POST', '/api/caja/cerrar', { efectivo_contado: 0, ...cierre }),
});
