// What the restaurant counts and what it has sold out.

/** Link of an option that consumes nothing: a size, how the meat is done. */
export const NINGUNO = 'ninguno';

/** What the inventory shows and changes: an ingredient, a supply, or a product sold as it comes. */
export interface ArticuloStock {
  /** `i<id>` ingredient, `s<id>` supply, `p<id>` product. */
  ref: string;
  tipo: 'ingrediente' | 'insumo' | 'producto';
  /** Where the inventory shows it; an ingredient may be shown among the products. */
  categoria: 'producto' | 'ingrediente' | 'inventario';
  id: number;
  nombre: string;
  unidad: string;
  unidad_guardada: string | null;
  /** Null: not counted, which is not 0. */
  stock: number | null;
  gestionar_stock: boolean;
  /** Cannot be ordered, whoever said so. */
  agotado: boolean;
  /** Sold out by this system, not just by the management web. */
  agotado_propio: boolean;
  /** Set by the stock rule, which also lifts it. */
  agotado_auto: boolean;
  minimo: number | null;
  recuento_at: string | null;
  nivel_at: string | null;
}

export interface ArticuloDeInventario extends ArticuloStock {
  /** Products that carry this ingredient. */
  usos: number;
  /** Only on products: it has neither ingredients nor steps. */
  simple?: boolean;
}

/** A supply: never sold, only counted. */
export interface Insumo {
  id: number;
  nombre: string;
  unidad: string | null;
  stock_actual: number;
  orden: number;
  created_at: string;
  updated_at: string;
  gestionar_stock: number;
  agotado: number;
  agotado_auto: number;
  minimo: number | null;
  nivel_at: string | null;
  recuento_at: string | null;
}

/** Options of one name that take stock off nothing yet. */
export interface OpcionSinArticulo {
  nombre: string;
  veces: number;
  productos: string[];
  grupos: string[];
  sugerencia: 'consumible' | 'modificador';
}

export type CuerpoDeInsumo = Pick<Insumo, 'nombre' | 'unidad' | 'stock_actual'>;

export interface CambioDeArticulo {
  agotado?: boolean;
  gestionar_stock?: boolean;
  categoria?: 'ingrediente' | 'producto';
  unidad?: string;
  /** A count. */
  stock?: number;
  /** An amount to add, and why. */
  ajuste?: number;
  tipo?: 'entrada' | 'ajuste';
}
