const PENDIENTES_PARA_1H = 6;
const PENDIENTES_PARA_1H30 = 10;

/** The minutes that the web promises with so many orders waiting; null is the shop's usual time. */
export function tiempoPorCarga(pendientes: number): number | null {
  if (pendientes >= PENDIENTES_PARA_1H30) return 90;
  return pendientes >= PENDIENTES_PARA_1H ? 60 : null;
}
