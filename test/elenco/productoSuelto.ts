/*
 * Builds products and their steps in memory, without a server. Defaults come first and the
 * caller's fields last, so a test names just what it cares about. Steps and options draw ids from
 * one counter shared by the whole module, while a product has id 1 unless told otherwise.
 */
import type { GrupoDeProducto, OpcionDeGrupo, ProductoCompleto } from '../../comun/tipos/producto.ts';

type OpcionDePrueba = string | (Partial<OpcionDeGrupo> & { texto: string });

let ultimoId = 1000;

/** A step for tests: options by their text, each with an id of its own. */
export function grupo(
  nombre: string,
  opciones: OpcionDePrueba[],
  resto: Partial<GrupoDeProducto> = {},
): GrupoDeProducto {
  // The step takes its number before its options: a first step with two options gets 1001, and
  // they get 1002 and 1003.
  const id = ++ultimoId;
  return {
    id,
    uid: id,
    nombre,
    obligatorio: true,
    max_selecciones: 1,
    solo_si: null,
    opciones: opciones.map((dada) => {
      const opcion = typeof dada === 'string' ? { texto: dada } : dada;
      const suId = ++ultimoId;
      return {
        id: suId,
        uid: suId,
        suplemento: 0,
        producto_id: null,
        agotada: false,
        articulo: null,
        articulo_sugerido: null,
        ...opcion,
      };
    }),
    ...resto,
  };
}

/** A product for tests: only what the screens read. */
export const producto = (datos: Partial<ProductoCompleto> = {}): ProductoCompleto =>
  ({
    id: 1,
    categoria_id: 1,
    nombre: 'Caña',
    precio: 350,
    precio_libre: 0,
    iva_porcentaje: 10,
    disponible: 1,
    stock_gestionado: 0,
    stock_actual: null,
    foto_path: null,
    grupo_barra: null,
    opciones: [],
    grupos: [],
    ingredientes: [],
    alergenos: [],
    extras_disponibles: [],
    titulos_pasos: {},
    ...datos,
  }) as ProductoCompleto;
