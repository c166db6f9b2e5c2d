// What a sale is for every report: a paid order that is not cancelled, dated when it was paid. Names, families,
// costs and VAT rates are today's, unlike those of a till's close-out, which keeps the ones of the sale.
import type { MetodoPago, OrigenPedido, TipoPedido } from '../../../comun/tipos/pedido.ts';
import { type Base, lista } from '../../db/sqlite.ts';
import { type Importes, pagosDePedidos, sumarPagos } from '../caja/importesCobrados.ts';
import { ivaLocal } from '../config/datosLocal.ts';
import type { Filtros, Rango } from './piezas.ts';
import { leerProductos, type ProductoDeHoy } from './productosDeHoy.ts';

const IVA_POR_DEFECTO = 10;

interface FilaVenta {
  id: number;
  /** Of the day, or else the id. */
  numero: number;
  tipo: TipoPedido;
  mesa_numero: string | null;
  cliente_id: number | null;
  total: number;
  origen: OrigenPedido;
  created_at: string;
  metodo_pago: MetodoPago | null;
  cobrado_caja: string | null;
  repartidor_id: number | null;
  /** Between leaving and coming back, when both are known. */
  minutosFuera: number | null;
  cobrado_at: string;
}

interface FilaLinea {
  pedido_id: number;
  producto_id: number;
  cantidad: number;
  precio_unitario: number;
  notas: string | null;
}

export interface LineaVendida {
  pedido_id: number;
  producto: ProductoDeHoy;
  cantidad: number;
  notas: string | null;
  /** Its share of the order's total, not rounded. */
  importe: number;
}

interface ClienteDeVenta {
  id: number;
  nombre: string | null;
  telefono: string | null;
}

interface ParteDeIva {
  porcentaje: number;
  base: number;
  total: number;
}

/** Under a till filter, cash and card are what that till took, and the total is still the whole order's. */
export interface Venta extends FilaVenta, Importes {
  lineas: LineaVendida[];
  cliente: ClienteDeVenta | null;
  porTipoIva: ParteDeIva[];
  base: number;
  iva: number;
}

/** In the order in which they were paid. */
export function cargarVentas(db: Base, r: Rango, { tipo, caja }: Filtros = {}): Venta[] {
  const pagados = db.sql.all<FilaVenta>`SELECT id, coalesce(numero_dia, id) AS numero, tipo, mesa_numero,
      cliente_id, total, origen, created_at, metodo_pago, cobrado_caja, repartidor_id,
      (unixepoch(hora_vuelta) - unixepoch(hora_salida)) / 60.0 AS minutosFuera,
      coalesce(pagado_at, updated_at) AS cobrado_at
    FROM pedidos WHERE estado_pago = 'pagado' AND estado <> 'cancelado'
      AND coalesce(pagado_at, updated_at) >= ${r.inicio} AND coalesce(pagado_at, updated_at) < ${r.fin}
      AND tipo = coalesce(${tipo ?? null}, tipo)
    ORDER BY coalesce(pagado_at, updated_at), id`;
  const pagos = pagosDePedidos(db, pagados);
  const importes = new Map(pagados.map(({ id }) => [id, sumarPagos(pagos.get(id), caja)]));
  const importesDe = ({ id }: FilaVenta) => importes.get(id) as Importes;
  const pedidos = pagados.filter((p) => !caja || importesDe(p).efectivo > 0 || importesDe(p).tarjeta > 0);
  const lineasDe = leerLineas(db, pedidos);
  const clientes = leerClientes(db, pedidos);
  const productoDe = leerProductos(db);
  const general = ivaGeneral(db);
  return pedidos.map((pedido) => {
    const { id, total, cliente_id } = pedido;
    const lineas = repartirTotal(total, lineasDe.get(id) ?? [], productoDe);
    const porTipoIva = repartirIva(total, lineas, general);
    const base = porTipoIva.reduce((bases, parte) => bases + parte.base, 0);
    const { efectivo, tarjeta } = importesDe(pedido);
    const cliente = clientes.get(cliente_id) ?? null;
    return Object.assign(pedido, { efectivo, tarjeta, lineas, cliente, porTipoIva, base, iva: total - base });
  });
}

/** Lines that do not add up to the order's total are scaled to it. */
function repartirTotal(
  total: number,
  filas: FilaLinea[],
  productoDe: (id: number) => ProductoDeHoy,
): LineaVendida[] {
  const valen = filas.reduce((suma, fila) => suma + fila.cantidad * fila.precio_unitario, 0);
  const escala = valen ? total / valen : 1;
  return filas.map(({ pedido_id, producto_id, cantidad, precio_unitario, notas }) => ({
    pedido_id,
    producto: productoDe(producto_id),
    cantidad,
    notas,
    importe: cantidad * precio_unitario * escala,
  }));
}

/**
 * An order is one document: each rate is rounded here, once, and every report adds these cents. A total that no
 * line explains goes to the general rate.
 */
function repartirIva(total: number, lineas: LineaVendida[], general: number): ParteDeIva[] {
  const porTipo = new Map<number, number>();
  for (const { producto, importe } of lineas) {
    const porcentaje = producto.iva ?? general;
    porTipo.set(porcentaje, (porTipo.get(porcentaje) ?? 0) + importe);
  }
  if (!lineas.length || (total && !lineas.some(({ importe }) => importe))) porTipo.set(general, total);
  const partes = Array.from(porTipo, ([porcentaje, importe]) => ({
    porcentaje,
    base: Math.round(importe / (1 + porcentaje / 100)),
    total: Math.round(importe),
  }));
  const mayor = partes.reduce((a, b) => (b.total > a.total ? b : a));
  mayor.total += partes.reduce((resto, parte) => resto - parte.total, total);
  return partes;
}

const leerLineas = (db: Base, pedidos: FilaVenta[]): Map<number, FilaLinea[]> =>
  Map.groupBy(
    db.sql.all<FilaLinea>`SELECT pedido_id, producto_id, cantidad, precio_unitario, notas FROM items_pedido
      WHERE pedido_id IN (SELECT value FROM json_each(${lista(pedidos.map(({ id }) => id))}))
      ORDER BY pedido_id, id`,
    ({ pedido_id }) => pedido_id,
  );

function leerClientes(db: Base, pedidos: FilaVenta[]): Map<number | null, ClienteDeVenta> {
  const ids = pedidos.map(({ cliente_id }) => cliente_id).filter((id) => id !== null);
  const clientes = db.sql.all<ClienteDeVenta>`SELECT id, nombre, telefono FROM clientes
    WHERE id IN (SELECT value FROM json_each(${lista(ids)}))`;
  return new Map(clientes.map((cliente) => [cliente.id, cliente]));
}

/** Not the invoices' general rate, which may have a setting of its own. */
function ivaGeneral(db: Base): number {
  const iva = ivaLocal(db);
  return iva >= 0 ? iva : IVA_POR_DEFECTO;
}
