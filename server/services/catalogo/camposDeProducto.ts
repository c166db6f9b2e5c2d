// How each field of a product sent by a screen is read: the refusals, and what is quietly put right.
import { MAX_PRECIO } from '../../../comun/dinero.ts';
import { colapsar } from '../../../comun/nombres.ts';
import type { Producto } from '../../../comun/tipos/producto.ts';
import type { Base } from '../../db/sqlite.ts';
import { numeroDe, sinValor, textoOpcional } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';
import { numeroValido } from '../stock/stockService.ts';

export type Cuerpo = Record<string, unknown>;

/** The columns that a save writes. */
export const COLUMNAS = [
  'categoria_id',
  'nombre',
  'descripcion',
  'precio',
  'coste',
  'iva_porcentaje',
  'foto_path',
  'disponible',
  'orden',
  'stock_gestionado',
  'stock_actual',
  'cocina',
  'sin_cocina',
  'precio_libre',
  'grupo_barra',
  'descuenta_de',
  'visible_web',
  'canal_barra',
  'canal_kiosco',
  'canal_telefono',
  'canal_domicilio',
  'alergenos_revisados',
] as const;

export type ValoresDeProducto = Pick<Producto, (typeof COLUMNAS)[number]>;

const IVA_DE_UN_PRODUCTO_NUEVO = 10;

const PREDETERMINADOS: Omit<ValoresDeProducto, 'categoria_id' | 'nombre' | 'precio'> = {
  descripcion: null,
  coste: null,
  iva_porcentaje: IVA_DE_UN_PRODUCTO_NUEVO,
  foto_path: null,
  disponible: 1,
  orden: 0,
  stock_gestionado: 0,
  stock_actual: null,
  cocina: null,
  sin_cocina: 0,
  precio_libre: 0,
  grupo_barra: null,
  descuenta_de: null,
  visible_web: 0,
  canal_barra: 1,
  canal_kiosco: 1,
  canal_telefono: 1,
  canal_domicilio: 1,
  alergenos_revisados: 0,
};

/** Any JSON value counts as on but false, 0, "" and null: the text "0" is on. */
export const bandera = (valor: unknown): 0 | 1 => (valor ? 1 : 0);

export function exigirObligatorios({ categoria_id, nombre, precio }: Cuerpo): void {
  if (!categoria_id || !nombre || precio === undefined || precio === null) {
    throw fallo('categoria_id, nombre y precio son obligatorios', 400);
  }
}

export function valoresDeNuevo(db: Base, cuerpo: Cuerpo): ValoresDeProducto {
  const { disponible: _, ...sinDisponible } = cuerpo;
  const valores = leerCampos(db, sinDisponible, {
    ...PREDETERMINADOS,
    categoria_id: 0,
    nombre: '',
    precio: 0,
  });
  return {
    ...valores,
    iva_porcentaje: valores.iva_porcentaje ?? IVA_DE_UN_PRODUCTO_NUEVO,
    stock_actual: contarStock(valores, cuerpo, null),
  };
}

/**
 * While no stock is managed at all, the stored count stays whatever the body says. So does the count of a product
 * that was not managed before either: the inventory keeps it, and a new price is no reason to lose it.
 */
export function valoresDeCambio(
  db: Base,
  cuerpo: Cuerpo,
  actual: Producto,
  sinGestion: boolean,
): ValoresDeProducto {
  const valores = leerCampos(db, cuerpo, actual, actual.id);
  const conserva = sinGestion || !(actual.stock_gestionado || valores.stock_gestionado);
  return {
    ...valores,
    stock_actual: conserva ? actual.stock_actual : contarStock(valores, cuerpo, actual.stock_actual),
    // An eliminated product is offered nowhere, whatever is written on its sheet.
    ...(actual.eliminado ? { disponible: 0, visible_web: 0 } : {}),
  };
}

function leerCampos(db: Base, cuerpo: Cuerpo, base: ValoresDeProducto, id?: number): ValoresDeProducto {
  const campo = <C extends keyof ValoresDeProducto>(
    nombre: C,
    leer: (valor: unknown) => ValoresDeProducto[C],
  ): ValoresDeProducto[C] => (cuerpo[nombre] === undefined ? base[nombre] : leer(cuerpo[nombre]));

  return {
    categoria_id: campo('categoria_id', (valor) => familiaExistente(db, valor, base.categoria_id)),
    nombre: campo('nombre', nombreValido),
    descripcion: campo('descripcion', (valor) => textoOpcional(valor, 'descripcion')),
    precio: campo('precio', precioValido),
    coste: campo('coste', (valor) =>
      sinValor(valor) ? null : Math.round(numero(valor, MAX_PRECIO, 'El coste no es válido.')),
    ),
    iva_porcentaje: campo('iva_porcentaje', (valor) =>
      sinValor(valor) ? null : numero(valor, 100, 'El IVA no es válido.'),
    ),
    foto_path: campo('foto_path', (valor) => textoOpcional(valor, 'foto_path')),
    disponible: campo('disponible', (valor) => {
      if (valor === null) throw fallo('Indica si el producto está disponible.', 400);
      return bandera(valor);
    }),
    orden: campo('orden', ordenValido),
    stock_gestionado: campo('stock_gestionado', bandera),
    stock_actual: base.stock_actual,
    ...(cuerpo.cocina === undefined
      ? { cocina: base.cocina, sin_cocina: base.sin_cocina }
      : cocinaDelCuerpo(cuerpo.cocina)),
    precio_libre: campo('precio_libre', bandera),
    grupo_barra: campo('grupo_barra', normalizarGrupoBarra),
    descuenta_de: campo('descuenta_de', (valor) => normalizarDescuentaDe(db, valor, id)),
    visible_web: campo('visible_web', bandera),
    canal_barra: campo('canal_barra', bandera),
    canal_kiosco: campo('canal_kiosco', bandera),
    canal_telefono: campo('canal_telefono', bandera),
    canal_domicilio: campo('canal_domicilio', bandera),
    alergenos_revisados: campo('alergenos_revisados', bandera),
  };
}

function contarStock(
  { stock_gestionado }: ValoresDeProducto,
  { stock_actual }: Cuerpo,
  actual: number | null,
): number | null {
  if (!stock_gestionado) return null;
  if (stock_actual === undefined) return actual ?? 0;
  return sinValor(stock_actual) ? 0 : numeroValido(stock_actual, 'La cantidad');
}

/** The product's own kitchen, its family's, or none at all. */
function cocinaDelCuerpo(valor: unknown): { cocina: number | null; sin_cocina: 0 | 1 } {
  if (typeof valor === 'string' && valor.trim().toLowerCase() === 'ninguna')
    return { cocina: null, sin_cocina: 1 };
  if (sinValor(valor)) return { cocina: null, sin_cocina: 0 };
  const cocina = Number(valor);
  if (cocina !== 1 && cocina !== 2) throw fallo('La cocina debe ser 1, 2 o ninguna', 400);
  return { cocina, sin_cocina: 0 };
}

/** The folder of the bar's order screen, at most 40 characters. */
const normalizarGrupoBarra = (valor: unknown): string | null => colapsar(valor).slice(0, 40).trim() || null;

/** A product that cannot lend its stock (itself, a mirror, one that is gone) leaves this one with its own. */
function normalizarDescuentaDe(db: Base, valor: unknown, propio?: number): number | null {
  const id = numeroDe(valor);
  if (!Number.isSafeInteger(id) || id <= 0 || id === propio) return null;
  const origen = db.sql
    .get`SELECT 1 FROM productos WHERE id = ${id} AND eliminado = 0 AND descuenta_de IS NULL`;
  return origen ? id : null;
}

/** A family that is gone takes no more products: nobody would see them. */
function familiaExistente(db: Base, valor: unknown, actual: number): number {
  const id = numeroDe(valor);
  const familia = db.sql.get`SELECT 1 FROM categorias WHERE id = ${id} AND (eliminado = 0 OR id = ${actual})`;
  if (!Number.isSafeInteger(id) || !familia) throw fallo('Esa familia no existe.', 400);
  return id;
}

function nombreValido(valor: unknown): string {
  if (typeof valor !== 'string' || !valor.trim()) throw fallo('El producto necesita un nombre.', 400);
  return valor;
}

/** Whole cents. A price below 0 could never be sold. */
function precioValido(valor: unknown): number {
  const precio = numeroDe(valor);
  if (!Number.isSafeInteger(precio)) throw fallo('El precio debe ser un número entero de céntimos.', 400);
  if (precio < 0 || precio > MAX_PRECIO) throw fallo('El precio debe estar entre 0 y 1.000.000 €.', 400);
  return precio;
}

const MAX_ORDEN = 1_000_000;

export function ordenValido(valor: unknown): number {
  const orden = numeroDe(valor);
  if (!Number.isInteger(orden) || Math.abs(orden) > MAX_ORDEN)
    throw fallo('El orden debe ser un número entero.', 400);
  return orden;
}

function numero(valor: unknown, maximo: number, mensaje: string): number {
  const dado = numeroDe(valor);
  if (!(dado >= 0 && dado <= maximo)) throw fallo(mensaje, 400);
  return dado;
}
