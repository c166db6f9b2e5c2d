// Removes a family with its products, from one menu or from all of them.

import { CARTAS, type CartaDeCanal, COLUMNAS_CARTA } from '../../../comun/cartas.ts';
import { esCategoriaDeSistema } from '../../../comun/filasDeSistema.ts';
import type { Familia, FamiliaEliminada } from '../../../comun/tipos/familia.ts';
import type { Producto } from '../../../comun/tipos/producto.ts';
import { copiarYPodar, type OpcionesDeCopia } from '../../db/copiasDeBase.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { eliminarCategoria, eliminarProductos } from '../catalogo/eliminacionService.ts';
import { normalizarCartaCanal } from '../catalogo/menusDeCanal.ts';

const PREFIJO_COPIA_CATEGORIA = 'pos.db.antes-de-borrar-categoria-';

/**
 * Without a menu the whole family goes. A family that is absent or already deleted is no error:
 * the counts are zero and there is no copy.
 */
export async function eliminarFamiliaConProductos(
  db: Base,
  categoriaId: number,
  { canal, ...deLaCopia }: { canal?: unknown } & OpcionesDeCopia = {},
): Promise<FamiliaEliminada> {
  const carta = normalizarCartaCanal(canal);
  const familia = familiaViva(db, categoriaId);
  const nada = { eliminados: 0, quitados: 0, categoria: null };
  if (!familia) return { ...nada, copia: null };
  // Checked before the copy, so a refusal writes no file.
  if (esCategoriaDeSistema(familia.nombre)) {
    throw fallo('Esa categoría es del sistema y no se puede eliminar.', 409);
  }
  // The copy is awaited before the transaction, whose callback runs without a pause. A family
  // without products gets none.
  const copia = productosVivos(db, categoriaId).length
    ? await copiarYPodar(db, PREFIJO_COPIA_CATEGORIA, deLaCopia)
    : null;
  return transaccion(db, () => {
    // Read again: the menu may have changed while the copy was written.
    const actual = familiaViva(db, categoriaId);
    if (!actual) return { ...nada, copia };
    // Without a menu nothing is taken out here, and all the products fall to the removal below.
    const { eliminados, quitados } = carta ? quitarDeCarta(db, actual, carta) : nada;
    const restantes = productosVivos(db, categoriaId);
    // The family stays if products remain and another menu has it. Its flags were read before
    // quitarDeCarta cleared this menu's, so this menu must be left out of the test.
    const sigue =
      carta && restantes.length > 0 && CARTAS.some((otra) => otra !== carta && estaEn(actual, otra));
    if (sigue) return { eliminados, quitados, categoria: null, copia };
    eliminarProductos(
      db,
      restantes.map(({ id }) => id),
    );
    // If the family is in this menu alone and 4 of its 5 products carry the flag, quitarDeCarta
    // removes 4, 1 remains, and the count is 5.
    return {
      eliminados: eliminados + restantes.length,
      quitados,
      categoria: eliminarCategoria(db, categoriaId),
      copia,
    };
  });
}

/** Products that are also in another menu only leave this one; the others are removed. */
function quitarDeCarta(
  db: Base,
  familia: Familia,
  carta: CartaDeCanal,
): { eliminados: number; quitados: number } {
  const { fam, prod } = COLUMNAS_CARTA[carta];
  // Leaving the local menu also takes the row off the phone, unlike quitarDeLaCarta in the import.
  const tambienTelefono = carta === 'local' ? 'canal_telefono = 0,' : '';
  const quitar = db.prepare(
    `UPDATE productos SET ${prod} = 0, ${tambienTelefono} updated_at = datetime('now') WHERE id = ?`,
  );
  // Products without this menu's flag are not touched here; they turn up among those that remain.
  const suyos = productosVivos(db, familia.id).filter((producto) => producto[prod] === 1);
  // Another menu counts only if the family is in it too: a product's flag alone does not save it.
  const compartidos = suyos.filter((producto) =>
    CARTAS.some(
      (otra) => otra !== carta && estaEn(familia, otra) && producto[COLUMNAS_CARTA[otra].prod] === 1,
    ),
  );
  for (const { id } of compartidos) quitar.run(id);
  eliminarProductos(
    db,
    suyos.filter((producto) => !compartidos.includes(producto)).map(({ id }) => id),
  );
  db.prepare(
    `UPDATE categorias SET ${fam} = 0, ${tambienTelefono} updated_at = datetime('now') WHERE id = ?`,
  ).run(familia.id);
  return { eliminados: suyos.length - compartidos.length, quitados: compartidos.length };
}

const estaEn = (familia: Familia, carta: CartaDeCanal): boolean => familia[COLUMNAS_CARTA[carta].fam] === 1;

/**
 * Deleted rows stay in the table, so each read has to leave them out.
 */
const familiaViva = (db: Base, id: number): Familia | undefined =>
  db.sql.get<Familia>`SELECT * FROM categorias WHERE id = ${id} AND eliminado = 0`;

const productosVivos = (db: Base, categoriaId: number): Producto[] =>
  db.sql.all<Producto>`SELECT * FROM productos WHERE categoria_id = ${categoriaId} AND eliminado = 0
    ORDER BY orden, id`;
