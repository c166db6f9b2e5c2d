// What is sold out: by hand, by the stock rule, or by the management web's list.
import type { Base } from '../../db/sqlite.ts';
import { escribirArticulo, leerArticulo, partirRef } from './articulos.ts';

export const estaAgotado = (db: Base, ref: unknown): boolean => leerArticulo(db, ref)?.agotado ?? false;

/**
 * Applies the stock rule after a quantity or its control changed: a counted article sells out at 0 and comes
 * back above it. What was sold out by hand stays so. A mirror product only follows its source. True when the
 * state changed.
 */
export function evaluarAuto(db: Base, ref: unknown): boolean {
  const articulo = leerArticulo(db, ref);
  if (!articulo) return false;
  const fuente = articulo.tipo === 'producto' ? fuenteDe(db, articulo.id) : undefined;
  if (fuente) {
    copiarAgotadoAEspejos(db, fuente.id);
    return estaAgotado(db, ref) !== articulo.agotado;
  }
  const { stock, gestionar_stock, agotado, agotado_propio, agotado_auto } = articulo;
  const hay = !gestionar_stock || stock === null || stock > 0;
  const cambia = hay ? agotado && agotado_auto : !(agotado && agotado_propio);
  if (cambia) ponerAgotado(db, ref, !hay, !hay);
  return cambia;
}

/** `auto`: set by the stock rule, which may lift it again. */
export function ponerAgotado(db: Base, ref: unknown, valor: boolean, auto: boolean): void {
  const partes = partirRef(ref);
  const [agotado, agotado_auto] = [valor ? 1 : 0, auto ? 1 : 0];
  if (partes?.tipo === 'p') {
    escribirArticulo(db, ref, { disponible: 1 - agotado, agotado_auto, agotado_tavol: agotado });
    copiarAgotadoAEspejos(db, partes.id);
  } else escribirArticulo(db, ref, { agotado, agotado_auto });
}

/** The menu editor's switch, already written, wins over the automatic state. */
export function alCambiarDisponibleProducto(db: Base, productoId: number): void {
  const articulo = leerArticulo(db, `p${productoId}`);
  if (articulo) ponerAgotado(db, articulo.ref, articulo.agotado, false);
}

const fuenteDe = (db: Base, productoId: number): { id: number } | undefined =>
  db.sql.get<{ id: number }>`SELECT f.id FROM productos p
    JOIN productos f ON f.id = p.descuenta_de AND f.eliminado = 0 WHERE p.id = ${productoId}`;

/** Mirror products have no sold-out state of their own. */
function copiarAgotadoAEspejos(db: Base, productoId: number): void {
  db.sql.run`UPDATE productos SET disponible = f.disponible, agotado_auto = f.agotado_auto,
      agotado_tavol = f.agotado_tavol, updated_at = datetime('now')
    FROM productos f WHERE f.id = ${productoId} AND productos.descuenta_de = f.id AND productos.eliminado = 0
      AND (productos.disponible, productos.agotado_auto, productos.agotado_tavol)
        <> (f.disponible, f.agotado_auto, f.agotado_tavol)`;
}
