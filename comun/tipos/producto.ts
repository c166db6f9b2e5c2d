// A product as it travels between server and screens. Money is whole cents, VAT included; flags are 0 or 1.
import type { ExtraOfrecido } from './extras.ts';

/** The product's own row. */
export interface Producto {
  id: number;
  categoria_id: number;
  eliminado: number;
  nombre: string;
  descripcion: string | null;
  precio: number;
  coste: number | null;
  /** Null: the general rate applies. */
  iva_porcentaje: number | null;
  foto_path: string | null;
  /** 0: sold out; still listed, refused by orders. */
  disponible: number;
  orden: number;
  stock_gestionado: number;
  stock_actual: number | null;
  /** Null: the family's kitchen, or none at all with `sin_cocina`. */
  cocina: number | null;
  sin_cocina: number;
  /** Free-price item: staff type what it is and what it costs. */
  precio_libre: number;
  grupo_barra: string | null;
  /** Mirror product: the product whose stock and sold-out state this one uses. */
  descuenta_de: number | null;
  /** The product's flag for the web channel. */
  visible_web: number;
  canal_barra: number;
  canal_kiosco: number;
  canal_telefono: number;
  canal_domicilio: number;
  alergenos_revisados: number;
  /** JSON text as stored; `ProductoCompleto` carries the object. */
  titulos_pasos: string | null;
  agotado_auto: number;
  agotado_tavol: number;
  minimo: number | null;
  recuento_at: string | null;
  coste_gestion: number | null;
  created_at: string;
  updated_at: string;
}

export interface OpcionDeGrupo {
  /** Row id: what an order line sends as a choice. It changes at every save; keep `uid` to remember one. */
  id: number;
  uid: number;
  texto: string;
  suplemento: number;
  /** The product of the menu that this option is, if any. */
  producto_id: number | null;
  agotada: boolean;
  /** Stock article chosen by hand, "ninguno", or null. */
  articulo: string | null;
  articulo_sugerido: string | null;
  /** Ingredients and allergens of the linked product, on product records only. */
  ingredientes?: string[];
  alergenos?: string[];
}

/** One step of a product. */
export interface GrupoDeProducto {
  id: number;
  uid: number;
  nombre: string;
  obligatorio: boolean;
  max_selecciones: number;
  /** The step shows only when that option is chosen in that earlier step. */
  solo_si: { grupo: string; opcion: string } | null;
  opciones: OpcionDeGrupo[];
}

export type PasoFijo = 'ingredientes' | 'extras' | 'opciones';

/** Own names of the fixed steps, and the order of all steps: "#" stands for the next step group. */
export interface TitulosPasos {
  ingredientes?: string;
  extras?: string;
  opciones?: string;
  orden?: ('#' | PasoFijo)[];
}

/** What every product route answers. */
export interface ProductoCompleto extends Omit<Producto, 'titulos_pasos'> {
  opciones: string[];
  grupos: GrupoDeProducto[];
  ingredientes: string[];
  alergenos: string[];
  extras_disponibles: ExtraOfrecido[];
  titulos_pasos: TitulosPasos;
}

export interface ProductoCopiado {
  id: number;
  nombre: string;
  producto: ProductoCompleto;
}

export interface ResultadoDeBorradores {
  revisados_ignorados: number;
  con_alergenos_ignorados: number;
  rellenados: { id: number; nombre: string; alergenos: string[] }[];
  sin_sospechas: number;
}

/** A step as it is saved; one that comes with its `uid` keeps it. */
export interface GrupoAGuardar extends Pick<GrupoDeProducto, 'nombre' | 'obligatorio' | 'max_selecciones'> {
  uid?: number;
  solo_si?: GrupoDeProducto['solo_si'];
  opciones: (Pick<OpcionDeGrupo, 'texto' | 'suplemento' | 'producto_id' | 'articulo'> & { uid?: number })[];
}

type Interruptores =
  | 'disponible'
  | 'precio_libre'
  | 'stock_gestionado'
  | 'visible_web'
  | `canal_${'barra' | 'kiosco' | 'telefono' | 'domicilio'}`;

type Propios =
  'categoria_id' | 'nombre' | 'precio' | 'coste' | 'iva_porcentaje' | 'foto_path' | 'grupo_barra';
type Listas = 'opciones' | 'ingredientes' | 'alergenos' | 'titulos_pasos';

/** What a save of the sheet may carry; a field left out keeps its stored value. */
export interface CuerpoDeProducto
  extends Partial<Pick<ProductoCompleto, Propios | Listas | 'stock_actual'>>,
    Partial<Record<Interruptores, boolean | number>> {
  /** Null: its family's. */
  cocina?: number | 'ninguna' | null;
  grupos?: GrupoAGuardar[];
}
