// What each line of an order was charged. An order taken in words costs what was agreed, which its lines may
// miss: whoever works out its VAT goes by these, so that every paper adds up to what the customer paid.
const AJUSTE = 'Ajuste del precio acordado';

interface Linea {
  precio_unitario: number;
  cantidad: number;
}

/** In cents, for all the units. */
export type Cobrada<L> = L & { importe: number };

/** What the lines exceed the total by is taken off each by its worth; what they fall short of is one more line. */
export function lineasCobradas<L extends Linea>({
  items,
  total,
}: {
  items: readonly L[];
  total: number;
}): Cobrada<L>[] {
  const valor = (linea: L): number => linea.precio_unitario * linea.cantidad;
  const suma = items.reduce((acumulado, linea) => acumulado + valor(linea), 0);
  const lineas = items.map((linea) => ({ ...linea, importe: valor(linea) }));
  const [primera] = lineas;
  if (!primera || suma === total) return lineas;
  if (suma < total) return [...lineas, ajuste(primera, total - suma)];
  // Rounded on the running sum, no line gives more than it is worth and all give the whole difference.
  let antes = 0;
  return lineas.map((linea) => {
    const hasta = antes + linea.importe;
    const importe = parteDe(total, hasta, suma) - parteDe(total, antes, suma);
    antes = hasta;
    return { ...linea, importe };
  });
}

const parteDe = (total: number, valor: number, suma: number): number => Math.round((total * valor) / suma);

const ajuste = <L extends Linea>(linea: L, importe: number): Cobrada<L> => ({
  ...linea,
  producto_nombre: AJUSTE,
  notas: null,
  cantidad: 1,
  precio_unitario: importe,
  precio_sin_dto: null,
  invitacion_tipo: null,
  importe,
});
