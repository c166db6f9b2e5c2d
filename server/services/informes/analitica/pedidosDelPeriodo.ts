// What the analytics counts: every order made in the period and not cancelled, paid or not, with its costs.
import type { Dias } from '../../../../comun/dias.ts';
import type { EstadoPedido, OrigenPedido, TipoPedido } from '../../../../comun/tipos/pedido.ts';
import { type Base, lista } from '../../../db/sqlite.ts';
import { fechaDeUtc, rangoUtc, ymdLocal } from '../../../utils/fechas.ts';
import { ivaLocal } from '../../config/datosLocal.ts';
import { crearCalculadorDeCostes } from '../../gestion/costeLinea.ts';
import { suma } from '../cuentas.ts';
import { leerProductos, type ProductoDeHoy } from '../productosDeHoy.ts';

/**
 * Share of the unit price taken as cost when nothing better is known: a price of 1250 gives 375.
 */
const FOOD_COST_ESTIMADO = 0.3;

interface FilaPedido {
  id: number;
  tipo: TipoPedido;
  cliente_id: number | null;
  estado: EstadoPedido;
  total: number;
  origen: OrigenPedido;
  created_at: string;
  /** From its creation to its last change. */
  minutos: number;
}

interface FilaLinea {
  pedido_id: number;
  producto_id: number;
  cantidad: number;
  precio_unitario: number;
  detalle_json: string | null;
}

export interface Linea {
  pedido_id: number;
  producto: ProductoDeHoy;
  unidades: number;
  ventas: number;
  ventasSinIva: number;
  coste: number;
  /**
   * Which of the three sources gave the cost, so that an estimate can be told from a known figure.
   */
  origenCoste: 'gestion' | 'producto' | 'estimado';
}

/** Its day and hour are local. */
export interface Pedido extends FilaPedido {
  dia: string;
  hora: number;
  coste: number;
}

export interface Seleccion {
  /** In the order in which they were made. */
  pedidos: Pedido[];
  lineas: Linea[];
}

/**
 * Reads the orders first, then their lines in one go, and joins both in memory; an order's cost is
 * the sum of its lines' costs.
 */
export function seleccionar(db: Base, { desde, hasta }: Dias): Seleccion {
  const { desdeUtc, hastaUtc } = rangoUtc(desde, hasta);
  // BETWEEN takes in both bounds. Dividing by 60.0 and not 60 keeps the fraction: 90 seconds give
  // 1.5 minutes.
  const filas = db.sql.all<FilaPedido>`SELECT id, tipo, cliente_id, estado, total, origen, created_at,
      (unixepoch(updated_at) - unixepoch(created_at)) / 60.0 AS minutos
    FROM pedidos WHERE created_at BETWEEN ${desdeUtc} AND ${hastaUtc} AND estado <> 'cancelado'
    ORDER BY created_at, id`;
  const porPedido = Map.groupBy(leerLineas(db, filas), ({ pedido_id }) => pedido_id);
  // An order without lines gets an empty list, so it stays in the selection and adds nothing to
  // `lineas`.
  const lineasDe = ({ id }: FilaPedido) => porPedido.get(id) ?? [];
  return {
    pedidos: filas.map((fila) => {
      // `created_at` is in UTC; `getHours` reads the hour in the server's time zone, so an order
      // made near midnight can fall on another day than its stored text says.
      const hecho = fechaDeUtc(fila.created_at);
      // Adds the fields to the row itself instead of copying it, so `filas` and `pedidos` share
      // their objects.
      return Object.assign(fila, {
        dia: ymdLocal(hecho),
        hora: hecho.getHours(),
        coste: suma(lineasDe(fila), 'coste'),
      });
    }),
    lineas: filas.flatMap(lineasDe),
  };
}

/**
 * Products, cost calculator and general VAT are prepared once here and reused for each line.
 */
function leerLineas(db: Base, pedidos: FilaPedido[]): Linea[] {
  const productoDe = leerProductos(db);
  const { costeUnitario } = crearCalculadorDeCostes(db);
  const ivaGeneral = ivaLocal(db);

  /** The management web's cost, else the product's own, even 0, else a share of the price. */
  function costeDe(fila: FilaLinea, { coste }: ProductoDeHoy): [unitario: number, Linea['origenCoste']] {
    const calculado = costeUnitario(fila);
    // Multiplied by 100 to bring it to the scale of the other two sources: 1.25 becomes 125. It is
    // not rounded, whereas the estimate is.
    if (calculado.origen === 'gestion') return [calculado.coste * 100, 'gestion'];
    if (coste !== null) return [coste, 'producto'];
    return [Math.round(fila.precio_unitario * FOOD_COST_ESTIMADO), 'estimado'];
  }

  // The ids travel as one JSON list, so a single query with one parameter serves however many
  // orders there are.
  return db.sql.all<FilaLinea>`SELECT pedido_id, producto_id, cantidad, precio_unitario, detalle_json
    FROM items_pedido WHERE pedido_id IN (SELECT value FROM json_each(${lista(pedidos.map(({ id }) => id))}))
    ORDER BY pedido_id, id`.map((fila) => {
    const producto = productoDe(fila.producto_id);
    const [unitario, origenCoste] = costeDe(fila, producto);
    const ventas = fila.precio_unitario * fila.cantidad;
    // Prices include VAT, so it is divided out: at 10%, sales of 1100 leave 1000. A product's own
    // rate of 0 is respected; only a missing one falls back to the general rate.
    return {
      pedido_id: fila.pedido_id,
      producto,
      unidades: fila.cantidad,
      ventas,
      ventasSinIva: ventas / (1 + (producto.iva ?? ivaGeneral) / 100),
      coste: unitario * fila.cantidad,
      origenCoste,
    };
  });
}
