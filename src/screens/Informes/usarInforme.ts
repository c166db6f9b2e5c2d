/*
 * Joins the query for one report with a listener for order, till, payment and invoice events,
 * which loads it again as 'callada' instead of the 'pedida' of the user's button.
 */
import type { NombreDeEvento } from '../../../comun/eventos.ts';
import type { FiltrosInforme } from '../../../comun/tipos/informe.ts';
import { EVENTOS_DE_FACTURAS } from '../../utils/facturas/usarRefrescoFacturas.ts';
import { usarConsulta } from '../../utils/servidor/usarConsulta.ts';
import { usarRafaga } from '../../utils/servidor/usarRafaga.ts';

const CALMA_MS = 600;

const EVENTOS: readonly NombreDeEvento[] = [
  ...EVENTOS_DE_FACTURAS,
  'pedido:nuevo',
  'pedido:actualizado',
  'pedido:eliminado',
  'caja:cerrada',
  'pago:confirmado',
];

/** An open report, computed again in silence after each burst of what may have changed it. */
export function usarInforme(id: string, filtros: FiltrosInforme) {
  // The id and the filters go in twice: inside the request, and beside it as plain values for
  // usarConsulta.
  const consulta = usarConsulta((api) => api.getInforme(id, filtros), { id, ...filtros });
  usarRafaga(EVENTOS, CALMA_MS, () => consulta.cargar('callada'));
  return consulta;
}
