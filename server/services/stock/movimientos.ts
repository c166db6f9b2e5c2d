// Changes of quantity: each leaves one movement, which the management web reads, and may sell the article out.
import { randomUUID } from 'node:crypto';
import type { ArticuloStock } from '../../../comun/tipos/stock.ts';
import { type Base, transaccion, type Valor } from '../../db/sqlite.ts';
import { sinValor } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';
import { evaluarAuto, ponerAgotado } from './agotados.ts';
import {
  ahoraIso,
  escribirArticulo,
  guardarStock,
  leerArticulo,
  leerUnidad,
  numeroValido,
  redondear,
} from './articulos.ts';

/**
 * Registers stock movements and runs the stock rule after them. Quantities arrive in two ways:
 * actualizarArticulo writes the quantity itself, while the functions for orders, waste, product
 * sheets and supplies are told about one that is already stored. Those must be called after that
 * write, since they read the article back and the rule judges the stored stock.
 * registrarMovimiento only inserts the row and never touches the quantity.
 */
const TIPOS_MOVIMIENTO = ['venta', 'entrada', 'ajuste', 'merma', 'recuento'] as const;
type TipoMovimiento = (typeof TIPOS_MOVIMIENTO)[number];

/**
 * What the inventory screen may choose for an added amount. Sales and counts are left out because
 * the code assigns those types itself.
 */
const TIPOS_DE_AJUSTE: readonly unknown[] = ['entrada', 'ajuste', 'merma'];

interface Movimiento {
  articulo: string;
  tipo: TipoMovimiento;
  /** Signed; 0 leaves no movement. */
  cantidad: number;
  stockDespues?: number | null;
  unidad?: string | null;
  motivo?: unknown;
  fecha?: string;
  /** "gestion": the management web sent it, so it skips it when it reads. */
  origen?: 'tavol' | 'gestion';
}

/** What the inventory screen sends, as it comes. */
interface CambiosDeArticulo {
  unidad?: unknown;
  minimo?: unknown;
  categoria?: unknown;
  gestionar_stock?: unknown;
  /** A count. */
  stock?: unknown;
  /** An amount to add; ignored beside a count. */
  ajuste?: unknown;
  tipo?: unknown;
  motivo?: unknown;
  agotado?: unknown;
}

export function registrarMovimiento(db: Base, movimiento: Movimiento): string | null {
  const { articulo, tipo, cantidad, stockDespues = null, unidad = null, motivo } = movimiento;
  // A zero, infinite or NaN amount is dropped with null instead of an error, so callers need not
  // test for an unchanged quantity.
  if (!TIPOS_MOVIMIENTO.includes(tipo) || !Number.isFinite(cantidad) || cantidad === 0) return null;
  const id = `m${randomUUID().replaceAll('-', '')}`;
  db.sql.run`INSERT INTO stock_movimientos
      (id, articulo, tipo, cantidad, stock_despues, unidad, motivo, fecha_hora, origen)
    VALUES (${id}, ${articulo}, ${tipo}, ${cantidad}, ${stockDespues}, ${unidad},
      ${String(motivo ?? '').slice(0, 200) || null}, ${movimiento.fecha ?? ahoraIso()},
      ${movimiento.origen ?? 'tavol'})`;
  return id;
}

/** The owner's changes from the inventory screen, all or none. */
export function actualizarArticulo(db: Base, ref: unknown, cambios: CambiosDeArticulo = {}): ArticuloStock {
  return transaccion(db, () => {
    const previo = leerArticulo(db, ref);
    if (!previo) throw fallo('Artículo no encontrado.', 404);
    escribirArticulo(db, ref, columnasDe(previo, cambios));
    // Read again because the columns just written may include the unit, which the movement
    // carries.
    cambiarCantidad(db, leerArticulo(db, ref) as ArticuloStock, cambios);
    // An explicit state replaces the rule for this call and is stored as set by hand. Otherwise
    // the rule runs even if no quantity came, since switching the control off must bring back an
    // article that the rule had sold out.
    if (cambios.agotado === undefined) evaluarAuto(db, ref);
    else ponerAgotado(db, ref, Boolean(cambios.agotado), false);
    return leerArticulo(db, ref) as ArticuloStock;
  });
}

function columnasDe({ tipo }: ArticuloStock, cambios: CambiosDeArticulo): Record<string, Valor> {
  const { unidad, minimo, categoria, gestionar_stock } = cambios;
  const columnas: Record<string, Valor> = {};
  // A product's unit is always "ud", so one sent for it is ignored, as is a category for anything
  // but an ingredient.
  if (unidad !== undefined && tipo !== 'producto') columnas.unidad = leerUnidad(unidad);
  if (minimo !== undefined) columnas.minimo = sinValor(minimo) ? null : numeroValido(minimo, 'El mínimo');
  if (categoria !== undefined && tipo === 'ingrediente') {
    if (categoria !== 'ingrediente' && categoria !== 'producto')
      throw fallo('La categoría debe ser «ingrediente» o «producto».', 400);
    columnas.clase = categoria === 'producto' ? 'producto' : null;
  }
  // The products table has its own name for this column.
  if (gestionar_stock !== undefined)
    columnas[tipo === 'producto' ? 'stock_gestionado' : 'gestionar_stock'] = gestionar_stock ? 1 : 0;
  return columnas;
}

function cambiarCantidad(db: Base, articulo: ArticuloStock, cambios: CambiosDeArticulo): void {
  const esRecuento = !sinValor(cambios.stock);
  // Blank fields mean that the quantity was not touched; a 0 typed as a count must still get
  // through.
  if (!esRecuento && sinValor(cambios.ajuste)) return;
  const antes = articulo.stock ?? 0;
  const dada = esRecuento
    ? redondear(numeroValido(cambios.stock, 'La cantidad'))
    : redondear(numeroValido(cambios.ajuste, 'El ajuste'));
  const nueva = esRecuento ? dada : redondear(antes + dada);
  // With 5 in store, a count of 3 registers -2 and leaves 3, while an adjustment of 2.5 registers
  // 2.5 and leaves 7.5. A count equal to the stock gives 0 and so no movement, but its time is
  // still saved.
  const cantidad = esRecuento ? redondear(nueva - antes) : dada;
  // A type outside the list, such as "venta", falls back to the sign: above 0 is an entry, below
  // it an adjustment. A count ignores the choice.
  const elegido = TIPOS_DE_AJUSTE.includes(cambios.tipo) ? (cambios.tipo as TipoMovimiento) : null;
  // Adjustments set the count time too, so levels calculated before this moment will be ignored as
  // recuento_posterior.
  guardarStock(db, articulo.ref, nueva, { recuento: true });
  registrarMovimiento(db, {
    articulo: articulo.ref,
    tipo: esRecuento ? 'recuento' : (elegido ?? (cantidad > 0 ? 'entrada' : 'ajuste')),
    cantidad,
    stockDespues: nueva,
    unidad: articulo.unidad,
    motivo: cambios.motivo || (esRecuento ? 'Recuento' : null),
  });
}

/** After an order took units of a product (below 0) or gave them back. */
export const alAjustarProducto = (db: Base, productoId: number, delta: number): void =>
  registrarVenta(db, `p${productoId}`, delta);

/**
 * Taking 2 units registers a sale of -2; giving them back registers an adjustment of 2, not a
 * negative sale.
 */
export function registrarVenta(db: Base, ref: string, delta: number): void {
  if (delta < 0) registrarUnidades(db, ref, delta, 'venta', null);
  else registrarUnidades(db, ref, delta, 'ajuste', 'Pedido modificado o borrado');
}

/** After a waste record took units of the product, or gave them back when it was deleted. */
export function alRegistrarMerma(
  db: Base,
  productoId: number,
  cantidad: number,
  motivo?: string | null,
  { deshacer = false }: { deshacer?: boolean } = {},
): void {
  // The sign given does not matter: 3 and -3 both register -3 as waste, or 3 when it is undone.
  const [ref, unidades] = [`p${productoId}`, Math.abs(cantidad)];
  if (deshacer) registrarUnidades(db, ref, unidades, 'ajuste', 'Merma eliminada');
  else registrarUnidades(db, ref, -unidades, 'merma', `Merma: ${motivo || 'sin motivo'}`);
}

/** For a change of a controlled article's quantity that is already written. */
function registrarUnidades(
  db: Base,
  ref: string,
  cantidad: number,
  tipo: TipoMovimiento,
  motivo: string | null,
): void {
  const articulo = leerArticulo(db, ref);
  // Without stock control there is neither a movement nor a run of the rule.
  if (!articulo?.gestionar_stock || !cantidad) return;
  registrarMovimiento(db, {
    articulo: articulo.ref,
    tipo,
    cantidad,
    stockDespues: articulo.stock,
    unidad: 'ud',
    motivo,
  });
  evaluarAuto(db, ref);
}

/** After the product sheet or its stock route wrote a quantity. */
export const alCambiarStockProducto = (db: Base, id: number, antes: Cantidad, despues: Cantidad): void =>
  alCambiarStock(db, `p${id}`, antes, despues);

/** After the supplies routes wrote a quantity. */
export const alCambiarStockInsumo = (db: Base, id: number, antes: Cantidad, despues: Cantidad): void =>
  alCambiarStock(db, `s${id}`, antes, despues);

type Cantidad = number | null | undefined;

function alCambiarStock(db: Base, ref: string, antes: Cantidad, despues: Cantidad): void {
  const articulo = leerArticulo(db, ref);
  if (!articulo) return;
  const previa = antes ?? 0;
  // Going from 5 to 8 registers a count of 3. A missing earlier quantity is taken as 0, so going
  // from none to 0 registers nothing.
  if (articulo.gestionar_stock && typeof despues === 'number' && despues !== previa) {
    escribirArticulo(db, ref, { recuento_at: ahoraIso() });
    registrarMovimiento(db, {
      articulo: articulo.ref,
      tipo: 'recuento',
      cantidad: redondear(despues - previa),
      stockDespues: despues,
      unidad: articulo.unidad,
      motivo: 'Cambio de stock en la ficha',
    });
  }
  // Runs even when no movement was registered, because emptying the quantity or changing the
  // control can also change the sold-out state.
  evaluarAuto(db, ref);
}
