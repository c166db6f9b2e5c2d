import { usarRafaga } from '../servidor/usarRafaga.ts';

const PLIEGUE_MS = 250;

export const EVENTOS_DE_FACTURAS = [
  'factura:cambiada',
  'factura:lote',
  'factura:actualizada',
  'factura:oficina',
] as const;

/** Runs once after each burst of invoice events, and never by the clock: a long list keeps its pages. */
export function usarRefrescoFacturas(refrescar: () => void): void {
  usarRafaga(EVENTOS_DE_FACTURAS, PLIEGUE_MS, refrescar);
}
