import type { FilaFactura } from '../../../comun/tipos/factura.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { getPedidoCompleto } from '../pedidos/lectura/pedidoCompleto.ts';
import { anular } from './anular.ts';
import { type CambiosRecibidos, cambiosNormalizados, difiere } from './contenido.ts';
import { editar } from './editar.ts';
import { quitarMarca } from './marcaReabierta.ts';
import { lineasDePedido } from './pedidoEnFactura.ts';
import { vigenteDePedido } from './registroFacturas.ts';

const REABIERTA = 'La cuenta se reabrió y se volvió a cobrar';
const REBAJADA = 'Se quitaron productos del pedido ya cobrado';

/**
 * A bill that was opened again and settled anew may no longer be what its invoice says: then the invoice is
 * corrected. Gives the id of the invoice in force.
 */
export function corregirReabierta(
  db: Base,
  factura: FilaFactura,
  leerContenido: () => CambiosRecibidos,
): number {
  return transaccion(db, () => {
    const reabierta = quitarMarca(db, factura.pedido_id ?? 0);
    return reabierta ? corregir(db, factura, leerContenido(), REABIERTA) : factura.id;
  });
}

/** After something was taken off a paid order. Without any line left its invoice is worth nothing. */
export function corregirRebajada(db: Base, pedidoId: number): void {
  const factura = vigenteDePedido(db, pedidoId);
  const pedido = factura && getPedidoCompleto(db, pedidoId);
  if (!pedido) return;
  if (pedido.items.length) corregir(db, factura, { lineas: lineasDePedido(db, pedido) }, REBAJADA);
  else anular(db, factura.id, { motivo: REBAJADA });
}

function corregir(db: Base, factura: FilaFactura, contenido: CambiosRecibidos, motivo: string): number {
  return difiere(db, factura, cambiosNormalizados(db, factura, contenido))
    ? editar(db, factura.id, contenido, { motivo }).id
    : factura.id;
}
