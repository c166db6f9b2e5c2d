// An order as content of an invoice: its lines and how it was paid.
import { PRODUCTO_TELEFONO } from '../../../comun/filasDeSistema.ts';
import type { AjustesFactura, FormaPagoFactura, ImportesDeLinea } from '../../../comun/tipos/factura.ts';
import type { LineaPedido, MetodoPago, PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';
import { CONCEPTOS_AUTOMATICOS } from '../pedidos/cargosAutomaticos.ts';
import { lineasCobradas } from '../pedidos/lineasCobradas.ts';
import { leerAjustes } from './ajustes.ts';
import { limpiar } from './textos.ts';

const BOLSA = 'Bolsa de plástico';

/** Still to be checked by `normalizarLineas`. */
export function lineasDePedido(
  db: Base,
  pedido: Pick<PedidoCompleto, 'items' | 'total'>,
): (ImportesDeLinea & { descripcion: string })[] {
  const ajustes = leerAjustes(db);
  return lineasCobradas(pedido).map((item) => {
    const nota = limpiar(item.notas, 200);
    const esCargo = CONCEPTOS_AUTOMATICOS.includes(nota);
    // A staff discount shows: the menu price in one column, what was taken off it in the next.
    const precio = item.precio_sin_dto ?? item.precio_unitario;
    return {
      descripcion: descripcionDe(item, nota, esCargo),
      cantidad: item.cantidad,
      precio_unitario: precio,
      descuento: precio * item.cantidad - item.importe,
      iva_porcentaje: ivaDeLinea(item, ajustes),
    };
  });
}

/** The product's own rate, else that of the automatic charge that the line is, else the general one. */
export function ivaDeLinea(
  { producto_iva_porcentaje, notas }: Pick<LineaPedido, 'producto_iva_porcentaje' | 'notas'>,
  { ivaDefecto, ivaEnvio, ivaBolsa }: Pick<AjustesFactura, 'ivaDefecto' | 'ivaEnvio' | 'ivaBolsa'>,
): number {
  const nota = limpiar(notas, 200);
  const deCargo = nota === BOLSA ? ivaBolsa : ivaEnvio;
  return producto_iva_porcentaje ?? (CONCEPTOS_AUTOMATICOS.includes(nota) ? deCargo : ivaDefecto);
}

function descripcionDe(item: LineaPedido, nota: string, esCargo: boolean): string {
  const soloNota = nota && (esCargo || item.producto_nombre === PRODUCTO_TELEFONO);
  const texto = soloNota ? nota : item.producto_nombre + (nota && ` (${nota})`);
  return (texto + (item.invitacion_tipo ? ' (invitación)' : '')).trim() || 'Venta';
}

export function formaDePago(
  db: Base,
  pedido: Pick<PedidoCompleto, 'id' | 'cobros' | 'metodo_pago'>,
  metodoPago?: MetodoPago | null,
): FormaPagoFactura {
  const [metodo, otro] = new Set(pedido.cobros.map((cobro) => cobro.metodo));
  if (otro) return 'mixto';
  const conDatafono = db.sql.get`SELECT 1 FROM cobros_datafono_master
    WHERE pedido_id = ${pedido.id} AND estado = 'registrado'`;
  if (conDatafono) return 'datafono';
  return (metodo ?? pedido.metodo_pago ?? metodoPago) === 'tarjeta' ? 'tarjeta' : 'efectivo';
}
