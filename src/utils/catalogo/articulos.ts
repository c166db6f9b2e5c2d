// Stock articles as the inventory lists them and as the options of a step find them.
import { claveDeOpcion } from '../../../comun/extras.ts';
import { clave } from '../../../comun/nombres.ts';
import { numeroDeTexto } from '../../../comun/numeros.ts';
import { compararNombres } from '../../../comun/orden.ts';
import { type ArticuloDeInventario, type ArticuloStock, NINGUNO } from '../../../comun/tipos/stock.ts';
import type { OpcionEnEditor } from './editorCarta.ts';

type TipoDeArticulo = ArticuloStock['tipo'];

/** What an article is, without what sales change. */
export type NombreDeArticulo = Pick<
  ArticuloDeInventario,
  'ref' | 'id' | 'tipo' | 'categoria' | 'nombre' | 'simple'
>;

export const TIPOS_DE_ARTICULO = [
  { tipo: 'ingrediente', titulo: 'Ingredientes' },
  { tipo: 'insumo', titulo: 'Productos de inventario' },
  { tipo: 'producto', titulo: 'Productos' },
] as const;

export const ETIQUETAS_TIPO_ARTICULO: Readonly<Record<TipoDeArticulo, string>> = {
  ingrediente: 'Ingrediente',
  insumo: 'Inventario',
  producto: 'Producto',
};

/** An ingredient that is served as it comes counts as a product. */
export const tipoArticulo = ({ categoria }: NombreDeArticulo): TipoDeArticulo =>
  categoria === 'inventario' ? 'insumo' : categoria;

export const agruparArticulos = (articulos: Articulos) =>
  TIPOS_DE_ARTICULO.map(({ tipo, titulo }) => ({
    titulo,
    lista: articulos
      .filter((articulo) => tipoArticulo(articulo) === tipo)
      .sort((a, b) => compararNombres(a.nombre, b.nombre)),
  }));

const claves = new WeakMap<object, string>();

/** Every option line of a product searches the same long lists: each name key is worked out once. */
function claveDe(registro: { nombre: string }): string {
  const suya = claves.get(registro) ?? clave(registro.nombre);
  claves.set(registro, suya);
  return suya;
}

export function conNombre<E extends { nombre: string }>(lista: readonly E[], texto: string): E[] {
  const buscado = clave(texto);
  return lista.filter((registro) => claveDe(registro).includes(buscado));
}

export function deMismoNombre<E extends { nombre: string }>(lista: readonly E[], texto: string): E[] {
  const buscado = clave(texto);
  return lista.filter((registro) => claveDe(registro) === buscado);
}

/** What holds every word of an option's text, «extra de» and single letters aside. */
export function buscarArticulos<E extends { nombre: string }>(lista: readonly E[], texto: string): E[] {
  const palabras = claveDeOpcion(texto)
    .split(' ')
    .filter((palabra) => palabra.length >= 2);
  return palabras.length ? palabras.reduce(conNombre, [...lista]) : [];
}

export const reemplazarArticulo = (lista: ArticuloDeInventario[] | undefined, nuevo: ArticuloStock) =>
  lista?.map((articulo) => (articulo.ref === nuevo.ref ? { ...articulo, ...nuevo } : articulo));

export const textoCantidad = (cantidad: number, decimales = 3): string =>
  String(Number(cantidad.toFixed(decimales))).replace('.', ',');

/** In the inventory: «3 ud». */
export const textoEstadoStock = ({ stock, unidad }: Pick<ArticuloStock, 'stock' | 'unidad'>): string =>
  stock === null ? 'sin contar' : `${textoCantidad(stock)} ${unidad || 'ud'}`;

/** Beside an option: «3 uds.». */
export const textoStock = ({ stock, unidad }: Pick<ArticuloStock, 'stock' | 'unidad'>): string =>
  stock === null ? 'sin contar' : `${textoCantidad(stock, 2)} ${unidad && unidad !== 'ud' ? unidad : 'uds.'}`;

const MAX_CANTIDAD = 1_000_000_000;

/** What to say of one that cannot be read. */
export const COMO_CANTIDAD = 'Escribe un número como 1200 o 1,25';

/** A typed quantity of what is counted in `unidad`, which may stand behind it as the list shows it: «12 kg». */
export function cantidadDeTexto(
  texto: string,
  unidad: string | null | undefined,
  conNegativos = false,
): number | null {
  const [escrito, suya] = [texto.trim(), unidad?.trim() || 'ud'];
  const conUnidad = /^\D/.test(suya) && escrito.toLowerCase().endsWith(suya.toLowerCase());
  return numeroDeTexto(conUnidad ? escrito.slice(0, -suya.length) : escrito, {
    min: conNegativos ? -MAX_CANTIDAD : 0,
    max: MAX_CANTIDAD,
  });
}

type Articulos = readonly NombreDeArticulo[];

export const articuloDeIngrediente = (articulos: Articulos, nombre: string) =>
  deMismoNombre(articulos, nombre).find(({ tipo }) => tipo === 'ingrediente');

/** What an option takes its stock from by its name alone. While its text is the saved one, the server knows. */
export function articuloPorNombre(articulos: Articulos, { texto, sugerido }: OpcionEnEditor) {
  if (sugerido?.texto === texto) return articulos.find(({ ref }) => ref === sugerido.ref);
  const [base, escrito] = [claveDeOpcion(texto), texto.trim().toLowerCase()];
  if (!base) return undefined;
  return (
    articulos.find(
      ({ tipo, simple, nombre }) =>
        tipo === 'producto' && simple !== false && nombre.trim().toLowerCase() === escrito,
    ) ?? articuloDeIngrediente(articulos, base)
  );
}

export const articuloEnlazado = (articulos: Articulos, opcion: OpcionEnEditor) =>
  opcion.articulo === NINGUNO
    ? undefined
    : (articulos.find(({ ref }) => ref === opcion.articulo) ?? articuloPorNombre(articulos, opcion));
