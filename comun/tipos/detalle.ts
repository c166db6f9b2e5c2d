// What a sale line holds besides its product, in ids that never change their meaning. Amounts in euros.

export interface OpcionDeDetalle {
  grupo_id: string;
  opcion_id: string;
  texto: string;
  suplemento: number;
  /** Only when the option is a product of the menu. */
  producto_id?: string;
}

export interface ExtraDeDetalle {
  texto: string;
  /** Of one unit. */
  precio: number;
  cantidad: number;
  /** Only when the extra is one of the product's ingredients. */
  ingrediente_id?: string;
}

/** As stored with the line. Removals are not in it: they are read from the note, which staff edit by hand. */
export interface DetalleGuardado {
  /** One entry per unit chosen. */
  opciones?: OpcionDeDetalle[];
  extras?: ExtraDeDetalle[];
}

export interface DetalleLinea extends DetalleGuardado {
  sin?: string[];
}
