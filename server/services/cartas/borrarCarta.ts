// Empties one menu, or deletes the whole catalogue but for the system's rows and what past orders name.
import type { CartaDeCanal } from '../../../comun/cartas.ts';
import type { CartaBorrada, CuentaDeCarta } from '../../../comun/tipos/cartaArchivo.ts';
import { copiarYPodar, type OpcionesDeCopia } from '../../db/copiasDeBase.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { eliminarCategoria, eliminarProductos } from '../catalogo/eliminacionService.ts';
import { normalizarCartaCanal } from '../catalogo/menusDeCanal.ts';
import { quitarDeLaCarta } from './ejecutarPlan.ts';
import { familiasDe, leerFilas, productosDe } from './estadoCarta.ts';

const PREFIJO_COPIA_BORRADO = 'pos.db.antes-de-borrar-carta-';

export async function borrarCarta(
  db: Base,
  { canal, ...deLaCopia }: { canal?: unknown } & OpcionesDeCopia = {},
): Promise<CartaBorrada> {
  const carta = normalizarCartaCanal(canal);
  const { productos, familias } = contarParaBorrar(db, { canal: carta });
  const copia = productos + familias ? await copiarYPodar(db, PREFIJO_COPIA_BORRADO, deLaCopia) : null;
  // Both read their rows again: the catalogue may have changed while the copy was written.
  return transaccion(db, () => ({ ...(carta ? vaciarCarta(db, carta) : borrarTodo(db)), copia }));
}

/** Each row counts by its own flag, even a product whose family is out of the menu: all of them would change. */
export function contarParaBorrar(db: Base, { canal }: { canal?: unknown } = {}): CuentaDeCarta {
  const { productos, categorias } = filasDe(db, normalizarCartaCanal(canal));
  return { productos: productos.length, familias: categorias.length };
}

function filasDe(db: Base, carta: CartaDeCanal | null) {
  const { productos, categorias } = leerFilas(db);
  return { productos: productosDe(productos, carta), categorias: familiasDe(categorias, carta) };
}

function vaciarCarta(db: Base, canal: CartaDeCanal): Omit<CartaBorrada, 'copia'> {
  const filas = filasDe(db, canal);
  quitarDeLaCarta(db, canal, filas);
  const quitados = filas.productos.length;
  return { canal, total: quitados, borrados: 0, marcados: 0, quitados, categorias: filas.categorias.length };
}

function borrarTodo(db: Base): Omit<CartaBorrada, 'copia'> {
  const { productos, categorias } = filasDe(db, null);
  const total = productos.length;
  const borrados = eliminarProductos(
    db,
    productos.map(({ id }) => id),
  );
  for (const { id } of categorias) eliminarCategoria(db, id);
  return { total, borrados, marcados: total - borrados, categorias: categorias.length };
}
