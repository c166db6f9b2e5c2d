/*
 * Adds up the order with its automatic charges and sends the sale to the customer display whenever
 * its content changes.
 */
import { useEffect, useMemo } from 'react';
import type { Cargo } from '../../../comun/tipos/cargo.ts';
import { usarAjustes } from '../../utils/ajustes/ajustes.ts';
import { enviarVentaPantalla, VENTA_VACIA, ventaParaPantalla } from '../../utils/caja/pantallaCliente.ts';
import { type PedidoEnCurso, pedidoTieneLineas } from '../../utils/pedido/pedidoEnCurso.ts';
import { calcularTotales, type Totales } from '../../utils/pedido/totalesPedido.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';
import { esParaRecoger } from './cuerpoDePedido.ts';

const IVA_POR_DEFECTO = 10;

/** What the order in progress comes to, with the automatic charges that apply; the customer display follows it. */
export function usarTotales(pedido: PedidoEnCurso): { totales: Totales; cargosAuto: readonly Cargo[] } {
  const cargos = usarDatos((api) => api.getCargos(), { ambitos: ['cargos'] }).datos;
  const ivaPorDefecto = leerIva(usarAjustes().iva_porcentaje);
  const paraRecoger = esParaRecoger(pedido);
  const conLineas = pedidoTieneLineas(pedido);
  // Charges need a pick-up order with lines and an amount above 0. Memoised, the list keeps its
  // identity and the totals below are not worked out again for nothing.
  const cargosAuto = useMemo(
    () =>
      paraRecoger && conLineas
        ? (cargos ?? []).filter(({ tipos, importe }) => tipos.includes('recogida') && importe > 0)
        : [],
    [cargos, paraRecoger, conLineas],
  );
  const totales = useMemo(
    () =>
      calcularTotales(
        pedido.items,
        ivaPorDefecto,
        [...pedido.extras, ...cargosAuto],
        pedido.descuentoPersonal,
      ),
    [pedido, ivaPorDefecto, cargosAuto],
  );

  // Charging rewrites the order in progress without changing its sale: sent again, it would cover the thanks.
  const venta = JSON.stringify(ventaParaPantalla(pedido, totales, cargosAuto, paraRecoger));
  // The text is the dependency: an equal sale gives an equal string, so a new `pedido` object
  // alone sends nothing.
  useEffect(() => enviarVentaPantalla(JSON.parse(venta)), [venta]);
  // With no dependencies its cleanup runs on leaving, and empties the display.
  useEffect(() => () => enviarVentaPantalla(VENTA_VACIA), []);

  return { totales, cargosAuto };
}

/**
 * "0" stays 0; a missing, unreadable or negative value gives 10, since NaN fails the comparison
 * too.
 */
function leerIva(valor: string | undefined): number {
  const iva = Number.parseFloat(valor ?? '');
  return iva >= 0 ? iva : IVA_POR_DEFECTO;
}
