import { useEffect, useRef } from 'react';
import type { NombreDeEvento } from '../../../comun/eventos.ts';
import type { FiltrosInforme } from '../../../comun/tipos/informe.ts';
import { usarConsulta } from '../../utils/servidor/usarConsulta.ts';
import { usarEvento } from '../../utils/servidor/usarEvento.ts';

const CALMA_MS = 600;

const EVENTOS: readonly NombreDeEvento[] = [
  'factura:cambiada',
  'factura:actualizada',
  'factura:lote',
  'factura:oficina',
  'pedido:nuevo',
  'pedido:actualizado',
  'pedido:eliminado',
  'caja:cerrada',
  'pago:confirmado',
];

/** An open report, computed again in silence after each burst of what may have changed it. */
export function usarInforme(id: string, filtros: FiltrosInforme) {
  const consulta = usarConsulta((api) => api.getInforme(id, filtros), { id, ...filtros });
  const espera = useRef<ReturnType<typeof setTimeout>>(undefined);
  for (const evento of EVENTOS) {
    usarEvento(evento, () => {
      clearTimeout(espera.current);
      espera.current = setTimeout(() => consulta.cargar('callada'), CALMA_MS);
    });
  }
  useEffect(() => () => clearTimeout(espera.current), []);
  return consulta;
}
