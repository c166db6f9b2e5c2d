// In which fields a row of the base differs from what a file says of it. What the file leaves out never differs.
import { type CartaDeCanal, COLUMNAS_CARTA } from '../../../comun/cartas.ts';
import { clave, colapsar } from '../../../comun/nombres.ts';
import type { Canal } from '../../../comun/tipos/canales.ts';
import type { TablaExtras } from '../../../comun/tipos/extras.ts';
import { leerTitulosPasos } from '../../../comun/titulosPasos.ts';
import {
  CANALES_FAMILIA,
  CANALES_PRODUCTO,
  type FamiliaDeArchivo,
  type FilaDeArchivo,
  type ProductoDeArchivo,
} from './cartaFormato.ts';
import type { Estado, FamiliaLeida, ProductoLeido } from './estadoCarta.ts';
import type { GrupoDeArchivo } from './formato/grupos.ts';

/**
 * Gives the names of the fields to change, so an empty list means that the row already agrees with
 * the file. With carta null, en_esta_carta is null and drops out.
 */
export function camposDeFamilia(
  estado: Estado,
  { fila, nombre }: FamiliaLeida,
  archivo: FamiliaDeArchivo,
  carta: CartaDeCanal | null,
): string[] {
  // A deleted row reports activa and reaparece whatever the file says of activa. The order is
  // compared directly, not through difiere, so an undefined one counts as a difference here.
  return losQueCambian({
    nombre: nombre !== archivo.nombre,
    orden: fila.orden !== archivo.orden,
    activa: fila.eliminado || difiere(archivo.activa, !!fila.activo),
    reaparece: fila.eliminado,
    cocina: difiere(archivo.cocina, fila.cocina),
    en_esta_carta: carta && !fila[COLUMNAS_CARTA[carta].fam],
    ...canalesQueCambian(CANALES_FAMILIA, archivo, fila),
    extras:
      archivo.extras && difiere(huellaDeExtras(archivo.extras), huellaDeExtras(estado.extrasDe(fila.id))),
  });
}

/**
 * The product's counterpart of camposDeFamilia: the same helpers and the same kind of result, with
 * the lists compared as well.
 */
export function camposDeProducto(
  estado: Estado,
  { id, fila, nombre }: ProductoLeido,
  archivo: ProductoDeArchivo,
  carta: CartaDeCanal | null,
): string[] {
  // Undefined when the file names no kitchen, and then the field cannot differ. Otherwise both
  // columns are compared: 'ninguna' against a row with cocina 1 and sin_cocina 0 differs in the
  // two.
  const cocina = cocinaDeArchivo(archivo);
  // A stored option holds the id of its linked product, while the file names a category and a
  // product; vinculoA turns the first into the second so that the prints can match. It is a
  // function so that this is worked out only when the file gives groups.
  const gruposGuardados = () =>
    estado.gruposDe(id).map((grupo) => ({
      ...grupo,
      opciones: grupo.opciones.map((opcion) => ({ ...opcion, vinculo: estado.vinculoA(opcion.producto_id) })),
    }));
  return losQueCambian({
    nombre: nombre !== archivo.nombre,
    precio: fila.precio !== archivo.precio,
    descripcion: difiere(archivo.descripcion, colapsar(fila.descripcion)),
    iva: difiere(archivo.iva, fila.iva_porcentaje),
    cocina: cocina && (cocina.cocina !== fila.cocina || cocina.sin_cocina !== fila.sin_cocina),
    carta_web: difiere(archivo.web, !!fila.visible_web),
    disponible: difiere(archivo.disponible, !!fila.disponible),
    en_esta_carta: carta && !fila[COLUMNAS_CARTA[carta].prod],
    ...canalesQueCambian(CANALES_PRODUCTO, archivo, fila),
    orden: fila.orden !== archivo.orden,
    opciones: difiere(archivo.opciones, estado.opcionesDe(id).map(colapsar)),
    ingredientes: difiere(archivo.ingredientes, estado.ingredientesDe(id).map(colapsar)),
    alergenos: difiere(archivo.alergenos, estado.alergenosDe(id)),
    alergenos_revisados: difiere(archivo.alergenosRevisados, !!fila.alergenos_revisados),
    grupos: archivo.grupos && difiere(huellaDeGrupos(archivo.grupos), huellaDeGrupos(gruposGuardados())),
    pasos: difiere(archivo.pasos, leerTitulosPasos(fila.titulos_pasos)),
    reaparece: fila.eliminado,
  });
}

/** The two columns that the file's word for a kitchen stands for. */
export const cocinaDeArchivo = ({ cocina }: ProductoDeArchivo) =>
  cocina && { cocina: typeof cocina === 'number' ? cocina : null, sin_cocina: cocina === 'ninguna' ? 1 : 0 };

/**
 * Any truthy value counts as a change, which is why the records above may mix booleans with
 * undefined, null and the 0 or 1 of a column.
 */
const losQueCambian = (campos: Record<string, unknown>): string[] =>
  Object.keys(campos).filter((campo) => campos[campo]);

/**
 * Undefined means not given and never differs, but null is a value: null against a stored 21
 * differs. Lists are compared through their JSON, so the order of the elements counts: ['a','b']
 * differs from ['b','a'].
 */
const difiere = <V>(dado: V | undefined, guardado: V): boolean =>
  dado !== undefined && dado !== guardado && JSON.stringify(dado) !== JSON.stringify(guardado);

const canalesQueCambian = <C extends Canal>(
  canales: readonly C[],
  archivo: FilaDeArchivo,
  fila: Record<`canal_${C}`, number>,
): Record<string, boolean> =>
  Object.fromEntries(
    canales.map((canal) => [`canal_${canal}`, difiere(archivo.canales?.[canal], !!fila[`canal_${canal}`])]),
  );

/**
 * Ingredient names go through clave, so a different use of capitals or accents alone is no change.
 * The order of the prices is part of the print.
 */
const huellaDeExtras = ({ precio_defecto, precio_grande, precios }: TablaExtras) => [
  precio_defecto,
  precio_grande,
  precios.map((fila) => [clave(fila.ingrediente), fila.precio, fila.precio_grande]),
];

/**
 * Inside a list JSON writes undefined as null, so a group without solo_si gives the same print
 * whether the member is missing or null; the same holds for vinculo. References go through clave,
 * since they only have to find their target, but a group's own name and texts are compared as
 * colapsar leaves them.
 */
const huellaDeGrupos = (grupos: GrupoDeArchivo[]) =>
  grupos.map(({ nombre, obligatorio, max_selecciones, solo_si, opciones }) => [
    colapsar(nombre),
    obligatorio,
    max_selecciones,
    solo_si && [clave(solo_si.grupo), clave(solo_si.opcion)],
    opciones.map(({ texto, suplemento, vinculo }) => [
      colapsar(texto),
      suplemento,
      vinculo && [clave(vinculo.categoria), clave(vinculo.nombre)],
    ]),
  ]);
