// Reads the file of one menu: every error and warning in one pass, or the menu in cents. It needs no base.
// In what it gives, an undefined member is one that the file does not give: an import leaves that as it is.
import { clave } from '../../../comun/nombres.ts';
import { pluralizar } from '../../../comun/textos.ts';
import { CANALES, type Canal } from '../../../comun/tipos/canales.ts';
import type { MensajeDeArchivo } from '../../../comun/tipos/cartaArchivo.ts';
import type { TablaExtras } from '../../../comun/tipos/extras.ts';
import { type Fallo, fallo } from '../../utils/fallo.ts';
import { aCentimos, Campo, MAX_ID, MAX_NOMBRE, noDado, repetidos } from './formato/campo.ts';
import { extrasFamilia } from './formato/extras.ts';
import { type GrupoDeArchivo, gruposProducto } from './formato/grupos.ts';
import { type ListasDeProducto, listasProducto } from './formato/listas.ts';

export const FORMATO = 'tavol-carta';
export const VERSION = 1;
export const CANALES_FAMILIA = CANALES;
/** A product has no web flag here: `carta_web` decides. */
export const CANALES_PRODUCTO = CANALES.filter((canal) => canal !== 'web');

const MAX_CATEGORIAS = 200;
const MAX_PRODUCTOS = 5000;
const MAX_DESCRIPCION = 1000;
const MAX_PRECIO_EUROS = 100_000;
/**
 * Shared by families and products: a whole number from 0 to 1,000,000, so 2.5 is refused.
 */
const ORDEN = { min: 0, max: 1_000_000, entero: true };

/**
 * The names known at each level. Any other name gives a warning and not an error, so a new field
 * must be added to its list as well as read below.
 */
const CAMPOS_RAIZ = 'formato version exportado_en instalacion categorias'.split(' ');
const CAMPOS_CATEGORIA = 'id nombre orden activa cocina canales extras productos'.split(' ');
const CAMPOS_PRODUCTO = (
  'id nombre precio descripcion iva cocina carta_web disponible canales orden ingredientes ingredientes_ids ' +
  'alergenos alergenos_revisados opciones grupos pasos'
).split(' ');

export interface FilaDeArchivo {
  idArchivo?: string;
  nombre: string;
  /**
   * The name as clave gives it, for comparing: 'Pizzas' and ' PIZZÁS' share one.
   */
  clave: string;
  orden?: number;
  canales?: Partial<Record<Canal, boolean>>;
}

export interface ProductoDeArchivo extends FilaDeArchivo, ListasDeProducto {
  /**
   * In cents, though the file gives euros: 9.5 there is 950 here.
   */
  precio: number;
  descripcion?: string;
  iva?: number | null;
  /**
   * A null in the file becomes undefined here, so it leaves the product's kitchen as it is;
   * 'ninguna' is the way to say that there is none.
   */
  cocina?: 'familia' | 'ninguna' | 1 | 2;
  web?: boolean;
  disponible?: boolean;
  alergenosRevisados?: boolean;
  grupos?: GrupoDeArchivo[];
}

export interface FamiliaDeArchivo extends FilaDeArchivo {
  activa?: boolean;
  /**
   * Unlike in a product, null is an answer here, meaning no kitchen, and undefined means that the
   * file does not say.
   */
  cocina?: 1 | 2 | null;
  extras?: TablaExtras;
  productos: ProductoDeArchivo[];
}

interface CartaNormalizada {
  categorias: FamiliaDeArchivo[];
  /**
   * Undefined both when the file has none and when its value was refused.
   */
  instalacion?: string;
}

interface Veredicto {
  ok: boolean;
  errores: MensajeDeArchivo[];
  advertencias: MensajeDeArchivo[];
  carta: CartaNormalizada | null;
}

/** Never throws, and never changes the document. */
export function normalizarCarta(documento: unknown): Veredicto {
  const raiz = new Campo(documento);
  const carta = leerCarta(raiz);
  const { errores, advertencias } = raiz;
  return { ok: !errores.length, errores, advertencias, carta: errores.length ? null : carta };
}

/**
 * Builds the failure without throwing it; that is left to the caller. The lists travel with it, so
 * the reader of the answer can see each path.
 */
export const archivoNoValido = (errores: MensajeDeArchivo[], advertencias: MensajeDeArchivo[] = []): Fallo =>
  fallo(
    `El archivo no es válido (${pluralizar(errores.length, 'error', 'errores')})`,
    400,
    'CARTA_NO_VALIDA',
    { errores, advertencias },
  );

/**
 * Null only when the document is no object. A wrong format or version is noted and the rest is
 * read all the same, to give all the messages at once.
 */
function leerCarta(raiz: Campo): CartaNormalizada | null {
  if (!raiz.objeto('el archivo debe ser un objeto JSON', CAMPOS_RAIZ)) return null;
  if (raiz.en('formato').valor !== FORMATO) raiz.en('formato').error(`debe ser "${FORMATO}"`);
  if (raiz.en('version').valor !== VERSION) {
    raiz.en('version').error(`esta versión de Tavol entiende la versión ${VERSION} del formato`);
  }
  const campo = raiz.en('categorias');
  const sinFamilias = 'debe ser una lista con al menos una categoría';
  const familias = campo.lista(sinFamilias, MAX_CATEGORIAS, 'demasiadas');
  // When categorias is no list, familias is not an empty array, so this adds no second message to
  // the one from lista.
  if (familias?.length === 0) campo.error(sinFamilias);

  const yaVista = repetidos();
  let productos = 0;
  // An entry that is no object is left out of the result, but i remains its position in the file,
  // so the paths and the "también en" of later messages stay right.
  const categorias = (familias ?? []).flatMap((familia, i) => {
    if (!familia.objeto('debe ser un objeto', CAMPOS_CATEGORIA)) return [];
    const suyos = familia.en('productos').valor;
    // Counts the raw entries, even those that will be refused, and adds up all the families: two
    // with 2,501 products each exceed the limit together.
    if (Array.isArray(suyos)) productos += suyos.length;
    return [leerFamilia(familia, (nombre) => yaVista(nombre, i))];
  });
  if (productos > MAX_PRODUCTOS) campo.error(`hay demasiados productos (máximo ${MAX_PRODUCTOS})`);
  // A field of its own keeps the refusal of a bad installation id out of the file's errors.
  return { categorias, instalacion: new Campo(raiz.en('instalacion').valor).texto(MAX_ID) };
}

/**
 * Gives the position of the first row with the same key, or undefined if there was none. That
 * position can be 0, so the answer must be compared with undefined and not tested for truth.
 */
type YaVisto = (clave: string) => number | undefined;

function leerNombre(fila: Campo, yaVisto: YaVisto, repetido: (primero: number) => string) {
  const nombre = fila.en('nombre').textoObligatorio(MAX_NOMBRE) ?? '';
  const suClave = clave(nombre);
  // An empty name is not looked up, so two rows without a name get their own errors but are not
  // called repeated.
  const primero = nombre ? yaVisto(suClave) : undefined;
  if (primero !== undefined) fila.en('nombre').error(`«${nombre}» ${repetido(primero)}`);
  return { nombre, clave: suClave };
}

// In both records below, the order of the members is the order of the messages.

function leerFamilia(familia: Campo, yaVista: YaVisto): FamiliaDeArchivo {
  const repetida = (i: number) =>
    `está repetida (también en categorias[${i}]; no se distingue entre mayúsculas, tildes ni espacios)`;
  return {
    ...leerNombre(familia, yaVista, repetida),
    cocina: familia.en('cocina').unoDe([null, 1, 2], 'debe ser 1, 2 o null (ninguna)'),
    idArchivo: familia.en('id').texto(MAX_ID),
    orden: familia.en('orden').numero(ORDEN),
    activa: familia.en('activa').booleano(),
    canales: familia.en('canales').canales(CANALES_FAMILIA),
    extras: extrasFamilia(familia.en('extras')),
    productos: leerProductos(familia.en('productos')),
  };
}

function leerProductos(campo: Campo): ProductoDeArchivo[] {
  // Only a missing list stands for an empty one; null goes on to lista and is an error.
  if (campo.valor === undefined) return [];
  // A new record for each family: the same product name may appear in two families, but not twice
  // in one.
  const yaVisto = repetidos();
  return (campo.lista('debe ser una lista') ?? []).flatMap((producto, i) =>
    producto.objeto('debe ser un objeto', CAMPOS_PRODUCTO)
      ? [leerProducto(producto, (nombre) => yaVisto(nombre, i))]
      : [],
  );
}

function leerProducto(producto: Campo, yaVisto: YaVisto): ProductoDeArchivo {
  // A null rate is a value of its own and is kept, so it must be told apart from a missing one
  // before numero is asked.
  const iva = producto.en('iva');
  const repetido = (i: number) => `está repetido en esta categoría (también en productos[${i}])`;
  // From here on clave is the key of this product and hides the imported function of that name.
  const { nombre, clave } = leerNombre(producto, yaVisto, repetido);
  return {
    nombre,
    clave,
    precio: leerPrecio(producto.en('precio')),
    cocina:
      producto
        .en('cocina')
        .unoDe(
          [null, 'familia', 'ninguna', 1, 2],
          'debe ser "familia" (la de su familia), 1, 2 o "ninguna"',
        ) ?? undefined,
    idArchivo: producto.en('id').texto(MAX_ID),
    descripcion: producto.en('descripcion').texto(MAX_DESCRIPCION),
    iva: iva.valor === null ? null : iva.numero({ min: 0, max: 100 }),
    web: producto.en('carta_web').booleano(),
    disponible: producto.en('disponible').booleano(),
    canales: producto.en('canales').canales(CANALES_PRODUCTO),
    orden: producto.en('orden').numero(ORDEN),
    alergenosRevisados: producto.en('alergenos_revisados').booleano(),
    ...listasProducto(producto),
    grupos: gruposProducto(producto.en('grupos')),
  };
}

/**
 * With the name, the only field that a product must have. The 0 merely fills the type after an
 * error, since then no menu is given.
 */
function leerPrecio(precio: Campo): number {
  if (noDado(precio.valor)) precio.error('es obligatorio');
  return aCentimos(precio.numero({ min: 0, max: MAX_PRECIO_EUROS }) ?? 0);
}
