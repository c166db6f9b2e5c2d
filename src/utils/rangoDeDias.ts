/** Local days as "YYYY-MM-DD"; either may be empty. */
export interface RangoDeDias {
  desde: string;
  hasta: string;
}

export const RANGO_VACIO: RangoDeDias = { desde: '', hasta: '' };

/** The other end follows a day that would leave the range backwards or open. */
export const conDesde = ({ hasta }: RangoDeDias, desde: string): RangoDeDias =>
  desde ? { desde, hasta: hasta < desde ? desde : hasta } : RANGO_VACIO;

export const conHasta = ({ desde }: RangoDeDias, hasta: string): RangoDeDias =>
  hasta ? { desde: !desde || desde > hasta ? hasta : desde, hasta } : { desde, hasta: desde };
