// Changes of quantity: each leaves one movement, which the management web reads, and may sell the article out.
import { randomUUID } from 'node:crypto';
import type { ArticuloStock } from '../../../comun/tipos/stock.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { sinValor } from '../pedidos/entradas.ts';
import { evaluarAuto, ponerAgotado } from './agotados.ts';
import {
  ahoraIso,
  escribirArticulo,
  guardarStock,
  leerArticulo,
  numeroValido,
  partirRef,
  redondear,
} from './articulos.ts';

export const TIPOS_MOVIMIENTO = ['venta', 'entrada', 'ajuste', 'merma', 'recuento'] as const;
export type TipoMovimiento = (typeof TIPOS_MOVIMIENTO)[number];

export const MOTIVO_DEVOLUCION = 'Pedido modificado o borrado';
const MOTIVO_FICHA = 'Cambio de stock en la ficha';
const TIPOS_DE_AJUSTE: readonly unknown[] = ['entrada', 'ajuste', 'merma'];

export interface Movimiento {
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
export interface CambiosDeArticulo {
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
  const [partes, previo] = [partirRef(ref), leerArticulo(db, ref)];
  if (!partes || !previo) throw fallo('Artículo no encontrado.', 404);
  return transaccion(db, () => {
    const { tipo } = partes;
    if (cambios.unidad !== undefined && tipo !== 'p') {
      const unidad = String(cambios.unidad ?? '')
        .trim()
        .slice(0, 12);
      escribirArticulo(db, partes, { unidad: unidad || null });
    }
    if (cambios.minimo !== undefined) {
      const minimo = sinValor(cambios.minimo) ? null : numeroValido(cambios.minimo, 'El mínimo');
      escribirArticulo(db, partes, { minimo });
    }
    if (cambios.categoria !== undefined && tipo === 'i') {
      if (cambios.categoria !== 'ingrediente' && cambios.categoria !== 'producto')
        throw fallo('La categoría debe ser «ingrediente» o «producto».', 400);
      escribirArticulo(db, partes, { clase: cambios.categoria === 'producto' ? 'producto' : null });
    }
    if (cambios.gestionar_stock !== undefined) {
      const control = cambios.gestionar_stock ? 1 : 0;
      escribirArticulo(
        db,
        partes,
        tipo === 'p' ? { stock_gestionado: control } : { gestionar_stock: control },
      );
    }
    cambiarCantidad(db, previo, cambios);
    if (cambios.agotado === undefined) evaluarAuto(db, ref);
    else ponerAgotado(db, ref, Boolean(cambios.agotado), false);
    return leerArticulo(db, ref) as ArticuloStock;
  });
}

function cambiarCantidad(db: Base, previo: ArticuloStock, cambios: CambiosDeArticulo): void {
  const esRecuento = !sinValor(cambios.stock);
  if (!esRecuento && sinValor(cambios.ajuste)) return;
  const antes = previo.stock ?? 0;
  const dada = esRecuento
    ? redondear(numeroValido(cambios.stock, 'La cantidad'))
    : redondear(numeroValido(cambios.ajuste, 'El ajuste'));
  const nueva = esRecuento ? dada : redondear(antes + dada);
  const cantidad = esRecuento ? redondear(nueva - antes) : dada;
  const elegido = TIPOS_DE_AJUSTE.includes(cambios.tipo) ? (cambios.tipo as TipoMovimiento) : null;
  const partes = partirRef(previo.ref);
  if (partes) guardarStock(db, partes, nueva, { recuento: true });
  registrarMovimiento(db, {
    articulo: previo.ref,
    tipo: esRecuento ? 'recuento' : (elegido ?? (cantidad > 0 ? 'entrada' : 'ajuste')),
    cantidad,
    stockDespues: nueva,
    unidad: leerArticulo(db, previo.ref)?.unidad,
    motivo: cambios.motivo || (esRecuento ? 'Recuento' : null),
  });
}

/** After an order took units of a managed product (below 0) or gave them back. */
export function alAjustarProducto(db: Base, productoId: number, delta: number): void {
  registrarDeProducto(
    db,
    productoId,
    delta,
    delta < 0 ? 'venta' : 'ajuste',
    delta < 0 ? null : MOTIVO_DEVOLUCION,
  );
}

/** After a waste record took units of the product, or gave them back when it was deleted. */
export function alRegistrarMerma(
  db: Base,
  productoId: number,
  cantidad: number,
  motivo?: string | null,
  { deshacer = false }: { deshacer?: boolean } = {},
): void {
  const unidades = Math.abs(cantidad);
  if (deshacer) registrarDeProducto(db, productoId, unidades, 'ajuste', 'Merma eliminada');
  else registrarDeProducto(db, productoId, -unidades, 'merma', `Merma: ${motivo || 'sin motivo'}`);
}

function registrarDeProducto(
  db: Base,
  productoId: number,
  cantidad: number,
  tipo: TipoMovimiento,
  motivo: string | null,
): void {
  const articulo = leerArticulo(db, `p${productoId}`);
  if (!articulo?.gestionar_stock || !Number.isFinite(cantidad) || cantidad === 0) return;
  const { ref, stock } = articulo;
  registrarMovimiento(db, { articulo: ref, tipo, cantidad, stockDespues: stock, unidad: 'ud', motivo });
  evaluarAuto(db, ref);
}

/** After the product sheet or its stock route wrote a quantity. */
export const alCambiarStockProducto = (
  db: Base,
  productoId: number,
  antes: number | null | undefined,
  despues: number | null | undefined,
): void => alCambiarStock(db, `p${productoId}`, antes, despues);

/** After the supplies routes wrote a quantity. */
export const alCambiarStockInsumo = (
  db: Base,
  insumoId: number,
  antes: number | null | undefined,
  despues: number | null | undefined,
): void => alCambiarStock(db, `s${insumoId}`, antes, despues);

function alCambiarStock(
  db: Base,
  ref: string,
  antes: number | null | undefined,
  despues: number | null | undefined,
): void {
  const [partes, articulo] = [partirRef(ref), leerArticulo(db, ref)];
  if (!partes || !articulo) return;
  const previa = Number(antes ?? 0);
  if (articulo.gestionar_stock && typeof despues === 'number' && despues !== previa) {
    escribirArticulo(db, partes, { recuento_at: ahoraIso() });
    registrarMovimiento(db, {
      articulo: articulo.ref,
      tipo: 'recuento',
      cantidad: redondear(despues - previa),
      stockDespues: despues,
      unidad: articulo.unidad,
      motivo: MOTIVO_FICHA,
    });
  }
  evaluarAuto(db, ref);
}
