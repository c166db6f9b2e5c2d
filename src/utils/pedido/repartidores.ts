import type { Repartidor } from '../../../comun/tipos/reparto.ts';

/** Only a driver on shift can be given an order, also while he is out with others. */
export const repartidorDisponible = ({ activo, estado_turno }: Repartidor): boolean =>
  activo === 1 && estado_turno !== 'fuera_turno';
