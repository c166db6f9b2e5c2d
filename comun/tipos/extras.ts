// Paid extras. Every amount is in whole cents.

export interface ExtraDeFamilia {
  texto: string;
  suplemento: number;
}

export interface PrecioDeIngrediente {
  ingrediente: string;
  precio: number;
  /** Price on large products; null: they pay `precio`. */
  precio_grande: number | null;
}

/** What a family charges for its products' ingredients when they are asked as extras. */
export interface TablaExtras {
  precio_defecto: number | null;
  precio_grande: number | null;
  precios: PrecioDeIngrediente[];
}

export interface ExtraOfrecido {
  texto: string;
  suplemento: number;
  /** Only on the product's own ingredients: screens show them beside the ingredient's «sin». */
  ingrediente?: true;
}

/** One extra of a line, already looked up among those that its product offers. */
export interface ParteExtra {
  texto: string;
  veces: number;
  /** Per unit; 0 when not recognised. */
  suplemento: number;
  reconocido: boolean;
  /** One of the product's simple options asked as an extra: written as it is, free. */
  modificacion?: true;
}

/** An extra read back from a note. */
export interface ParteExtraLeida {
  nombre: string;
  veces: number;
  /** Signed, for all its units together. */
  importe: number;
  unidad: number;
}
