// One reading of the whole catalogue, deleted and system rows too, for everything that works on all of it.
import { CARTAS, type CartaDeCanal, COLUMNAS_CARTA } from '../../../comun/cartas.ts';
import { esCategoriaDeSistema, esProductoDeSistema } from '../../../comun/filasDeSistema.ts';
import { clave, colapsar } from '../../../comun/nombres.ts';
import type { CuentaDeCarta, CuentasDeCartas } from '../../../comun/tipos/cartaArchivo.ts';
import type { Familia } from '../../../comun/tipos/familia.ts';
import type { Producto } from '../../../comun/tipos/producto.ts';
import type { Base } from '../../db/sqlite.ts';
import { alergenosDeProductos } from '../catalogo/alergenosService.ts';
import { extrasDeFamilias, tablaVacia } from '../catalogo/extrasDeFamilia.ts';
import { gruposDeProductos } from '../catalogo/gruposService.ts';
import { ingredientesDeProductos } from '../catalogo/ingredientesService.ts';
import { opcionesDeProductos } from '../catalogo/productoCompleto.ts';
import type { Vinculo } from './formato/grupos.ts';

interface Leida<F> {
  fila: F;
  id: number;
  /** With its white space cleaned. */
  nombre: string;
  clave: string;
  /** Also true for every product of a system family. */
  deSistema: boolean;
}

export interface FamiliaLeida extends Leida<Familia> {
  productos: ProductoLeido[];
}

export interface ProductoLeido extends Leida<Producto> {
  familia: FamiliaLeida | undefined;
}

export type Estado = ReturnType<typeof leerEstado>;

/** The rows, each list in its order, with all that hangs on them. */
export function leerEstado(db: Base) {
  const { categorias, productos } = leerFilas(db);
  const porId = new Map(productos.map((producto) => [producto.id, producto]));
  const ids = [...porId.keys()];
  const de =
    <V>(listas: Map<number, V[]>) =>
    (id: number): V[] =>
      listas.get(id) ?? [];
  const extras = extrasDeFamilias(
    db,
    categorias.map(({ id }) => id),
  );
  return {
    categorias,
    productos,
    opcionesDe: de(opcionesDeProductos(db, ids)),
    ingredientesDe: de(ingredientesDeProductos(db, ids)),
    alergenosDe: de(alergenosDeProductos(db, ids)),
    gruposDe: de(gruposDeProductos(db, ids)),
    extrasDe: (familiaId: number) => extras.get(familiaId)?.extras_ingredientes ?? tablaVacia(),
    /** The names by which a file links an option to that product, deleted or not. */
    vinculoA(productoId: number | null): Vinculo | null {
      const producto = porId.get(productoId ?? 0);
      return producto ? { categoria: producto.familia?.nombre ?? '', nombre: producto.nombre } : null;
    },
  };
}

export function leerFilas(db: Base): { categorias: FamiliaLeida[]; productos: ProductoLeido[] } {
  const categorias = db.sql.all<Familia>`SELECT * FROM categorias ORDER BY orden, id`.map(
    (fila): FamiliaLeida => ({ ...leida(fila, esCategoriaDeSistema(fila.nombre)), productos: [] }),
  );
  const porId = new Map(categorias.map((familia) => [familia.id, familia]));
  const productos = db.sql.all<Producto>`SELECT * FROM productos ORDER BY orden, id`.map((fila) => {
    const familia = porId.get(fila.categoria_id);
    const producto = { ...leida(fila, familia?.deSistema || esProductoDeSistema(fila.nombre)), familia };
    familia?.productos.push(producto);
    return producto;
  });
  return { categorias, productos };
}

const leida = <F extends Familia | Producto>(fila: F, deSistema: boolean): Leida<F> => ({
  fila,
  id: fila.id,
  nombre: colapsar(fila.nombre),
  clave: clave(fila.nombre),
  deSistema,
});

/** The owner's rows that are not deleted and, given a menu, carry its flag themselves. */
export const familiasDe = (familias: FamiliaLeida[], carta: CartaDeCanal | null): FamiliaLeida[] =>
  familias.filter((f) => !f.deSistema && !f.fila.eliminado && (!carta || f.fila[COLUMNAS_CARTA[carta].fam]));

export const productosDe = (productos: ProductoLeido[], carta: CartaDeCanal | null): ProductoLeido[] =>
  productos.filter(
    (p) => !p.deSistema && !p.fila.eliminado && (!carta || p.fila[COLUMNAS_CARTA[carta].prod]),
  );

/** What each menu shows: a product counts only while its family is in it too, a family only with products. */
export function contarCartas(db: Base): CuentasDeCartas {
  const { categorias } = leerFilas(db);
  const contar = (carta: CartaDeCanal): CuentaDeCarta => {
    const cuantos = familiasDe(categorias, carta).map(
      ({ productos }) => productosDe(productos, carta).length,
    );
    return { familias: cuantos.filter(Boolean).length, productos: cuantos.reduce((a, b) => a + b, 0) };
  };
  return Object.fromEntries(CARTAS.map((carta) => [carta, contar(carta)])) as CuentasDeCartas;
}
