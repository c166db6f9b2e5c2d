/** Local days as "YYYY-MM-DD"; either may be empty. */
export interface RangoDeDias {
  desde: string;
  hasta: string;
}

export const RANGO_VACIO: RangoDeDias = { desde: '', hasta: '' };

/** The other end follows a changed day that would leave the range backwards or open. */
export function arrastrando({ desde, hasta }: RangoDeDias, cambiado: keyof RangoDeDias): RangoDeDias {
  if (cambiado === 'desde') return desde ? { desde, hasta: hasta < desde ? desde : hasta } : RANGO_VACIO;
  return hasta ? { desde: !desde || desde > hasta ? hasta : desde, hasta } : { desde, hasta: desde };
}
