// What the staff pay for what they take themselves.

/** Percent taken off every unit of an order with the staff discount. */
export const PORCENTAJE_CONSUMO = 40;

export const precioConDescuento = (precio: number, porcentaje: number): number =>
  Math.round((precio * (100 - porcentaje)) / 100);
