// Waste: it is no sale, but it leaves the stock and shows in the reports.
import { MAX_PRECIO } from '../../../comun/dinero.ts';
import type { Merma } from '../../../comun/tipos/merma.ts';
import type { Producto } from '../../../comun/tipos/producto.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { numeroDe, textoRecortado } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';
import { MAX_UNIDADES } from '../pedidos/lineas/lineaNueva.ts';
import { alRegistrarMerma, redondear } from '../stock/stockService.ts';

/**
 * Every field is unknown because it comes from outside; crearMerma checks and converts each one
 * before use.
 */
interface DatosDeMerma {
  producto_id?: unknown;
  /** For what is no product of the menu. */
  concepto?: unknown;
  cantidad?: unknown;
  motivo?: unknown;
  /** Cents for each unit; what the product costs when absent. */
  valor?: unknown;
  nota?: unknown;
}

export function crearMerma(db: Base, datos: DatosDeMerma): Merma {
  const cantidad = numeroDe(datos.cantidad);
  // Written as a negated condition so that NaN is refused too; a test for zero or less would let
  // it through.
  if (!(cantidad > 0 && Number.isFinite(cantidad))) throw fallo('La cantidad debe ser mayor que cero', 400);
  if (cantidad > MAX_UNIDADES) throw fallo(`La cantidad no puede pasar de ${MAX_UNIDADES}`, 400);
  const valor = numeroDe(datos.valor);
  // An absent value arrives as NaN, for which both comparisons are false, so it passes here and is
  // replaced by the cost further down.
  if (valor < 0 || valor > MAX_PRECIO) throw fallo('El valor debe estar entre 0 y un millón de euros', 400);
  const motivo = textoRecortado(datos.motivo, 'motivo');
  if (!motivo) throw fallo('Indica el motivo', 400);
  if (motivo.length > 60) throw fallo('El motivo admite hasta 60 caracteres', 400);
  const nota = textoRecortado(datos.nota, 'nota');
  if (nota && nota.length > 300) throw fallo('La nota admite hasta 300 caracteres', 400);
  // Reading the stock, moving it and inserting the record happen as one, so an error halfway
  // leaves no stock taken without its record.
  return transaccion(db, () => {
    const producto = leerProducto(db, datos.producto_id);
    // The name is copied into the record, so renaming the product later does not change old waste.
    const concepto = producto?.nombre ?? textoRecortado(datos.concepto, 'concepto');
    if (!concepto) throw fallo('Indica el producto o el concepto', 400);
    if (concepto.length > 120) throw fallo('El concepto admite hasta 120 caracteres', 400);
    // A product whose stock is not managed is still recorded, but nothing is taken off, and
    // descontado_stock keeps that for the day it is deleted.
    const conStock = producto?.stock_gestionado === 1;
    if (conStock) {
      moverStock(db, producto, -cantidad);
      alRegistrarMerma(db, producto.id, cantidad, motivo);
    }
    // The unit is rounded before multiplying: 250.4 for 3 units is stored as 750, not 751. A value
    // of 0 is respected, and without value or cost the waste is worth 0.
    const unidad = Number.isFinite(valor) ? Math.round(valor) : (producto?.coste ?? 0);
    const { lastInsertRowid: id } = db.sql.run`INSERT INTO mermas
        (producto_id, concepto, cantidad, motivo, valor, nota, descontado_stock)
      VALUES (${producto?.id ?? null}, ${concepto}, ${cantidad}, ${motivo}, ${Math.round(unidad * cantidad)}, ${nota},
        ${conStock ? 1 : 0})`;
    return leerMerma(db, id) as Merma;
  });
}

/** The stock comes back; a copy stays for the management web. */
export function eliminarMerma(db: Base, mermaId: number): Merma {
  return transaccion(db, () => {
    const merma = leerMerma(db, mermaId);
    if (!merma) throw fallo('La merma no existe', 404);
    const { id, cantidad, motivo } = merma;
    // What counts is whether this record took stock, not how the product is set up now, so units
    // that were not taken are not given back.
    const producto = merma.descontado_stock ? leerProducto(db, merma.producto_id) : null;
    if (producto) {
      moverStock(db, producto, cantidad);
      alRegistrarMerma(db, producto.id, cantidad, motivo, { deshacer: true });
    }
    // The copy is the whole row as it was read, stored in the same transaction as the deletion, so
    // one cannot happen without the other.
    db.sql
      .run`INSERT OR REPLACE INTO mermas_eliminadas (id, datos_json) VALUES (${id}, ${JSON.stringify(merma)})`;
    db.sql.run`DELETE FROM mermas WHERE id = ${id}`;
    return merma;
  });
}

const leerMerma = (db: Base, id: number): Merma | undefined =>
  db.sql.get<Merma>`SELECT * FROM mermas WHERE id = ${id}`;

/**
 * No id gives null, which lets crearMerma go on with a free concept, but an id that matches
 * nothing is an error and is not taken for absent.
 */
function leerProducto(db: Base, id: unknown): Producto | null {
  if (id === undefined || id === null || id === '') return null;
  const producto = db.sql.get<Producto>`SELECT * FROM productos WHERE id = ${numeroDe(id)}`;
  if (!producto) throw fallo('El producto no existe', 404);
  return producto;
}

/**
 * Writes a finished figure worked out from the product passed in, so that product must have been
 * read in the same transaction. The caller gives the sign: 10 with -2 writes 8. A null stock
 * starts from 0.
 */
const moverStock = (db: Base, { id, stock_actual }: Producto, unidades: number): unknown =>
  db.sql.run`UPDATE productos
    SET stock_actual = ${redondear((stock_actual ?? 0) + unidades)}, updated_at = datetime('now')
    WHERE id = ${id}`;
