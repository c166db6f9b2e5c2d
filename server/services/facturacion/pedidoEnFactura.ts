// An order as content of an invoice: its lines and how it was paid.
import { PRODUCTO_TELEFONO } from '../../../comun/filasDeSistema.ts';
import type { AjustesFactura, FormaPagoFactura, ImportesDeLinea } from '../../../comun/tipos/factura.ts';
import type { LineaPedido, MetodoPago, PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';
import { lineasCobradas } from '../pedidos/lineas/lineasCobradas.ts';
import { NOMBRE_PRODUCTO_COSTE_EXTRA } from '../pedidos/lineas/productosInternos.ts';
import { CARGOS_AUTOMATICOS, type CargoAutomatico } from '../pedidos/precio/cargosAutomaticos.ts';
import { leerAjustes } from './ajustes.ts';
import { limpiar } from './textos.ts';

/** Still to be checked by `normalizarLineas`. */
export function lineasDePedido(
  db: Base,
  pedido: Pick<PedidoCompleto, 'items' | 'total'>,
): (ImportesDeLinea & { descripcion: string })[] {
  const ajustes = leerAjustes(db);
  return lineasCobradas(pedido).map((item) => {
    // A staff discount shows: the menu price in one column, what was taken off it in the next.
    const precio = item.precio_sin_dto ?? item.precio_unitario;
    return {
      descripcion: descripcionDe(item),
      cantidad: item.cantidad,
      precio_unitario: precio,
      descuento: precio * item.cantidad - item.importe,
      iva_porcentaje: ivaDeLinea(item, ajustes),
    };
  });
}

/** The rate of the automatic charge that the line is, else the product's own, else the general one. */
export function ivaDeLinea(
  linea: Pick<LineaPedido, 'producto_nombre' | 'producto_iva_porcentaje' | 'notas'>,
  { ivaDefecto, ivaEnvio, ivaBolsa }: Pick<AjustesFactura, 'ivaDefecto' | 'ivaEnvio' | 'ivaBolsa'>,
): number {
  const cargo = cargoDe(linea);
  if (cargo) return cargo.id === 'bolsa' ? ivaBolsa : ivaEnvio;
  return linea.producto_iva_porcentaje ?? ivaDefecto;
}

/** All charges share one hidden product. A dish whose note asks for a bag is none of them. */
const cargoDe = ({
  producto_nombre,
  notas,
}: Pick<LineaPedido, 'producto_nombre' | 'notas'>): CargoAutomatico | undefined =>
  producto_nombre === NOMBRE_PRODUCTO_COSTE_EXTRA
    ? CARGOS_AUTOMATICOS.find(({ concepto }) => concepto === limpiar(notas, 200))
    : undefined;

function descripcionDe(item: LineaPedido): string {
  const nota = limpiar(item.notas, 200);
  const soloNota = nota && (cargoDe(item) || item.producto_nombre === PRODUCTO_TELEFONO);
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
