import type { ImpresionCocina, LineaPedido, PedidoListado } from './tipos/pedido.ts';

type ConImpresiones = Pick<PedidoListado, 'impresiones_cocina'>;

export const impresionEn = (
  { impresiones_cocina }: ConImpresiones,
  id: number | null,
): ImpresionCocina | undefined => impresiones_cocina.find(({ cocina }) => cocina === id);

/** The kitchen's own ticket of the order has come out, now or before another copy of it failed. */
export const tieneComanda = (pedido: ConImpresiones, id: number | null): boolean => {
  const impresion = impresionEn(pedido, id);
  return impresion?.estado === 'enviado' || impresion?.repetida === true;
};

/** Units of a line, or of a voided one, that the kitchen has on paper. */
export function enPapel(
  pedido: ConImpresiones,
  id: number | null,
  {
    cantidad,
    pendiente_cocina,
    adelantado_cocina,
  }: Pick<LineaPedido, 'cantidad' | 'pendiente_cocina' | 'adelantado_cocina'>,
): number {
  const impresas = cantidad - pendiente_cocina;
  return tieneComanda(pedido, id) ? impresas : Math.min(impresas, adelantado_cocina);
}
