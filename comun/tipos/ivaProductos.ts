// The review of every product's VAT rate.

export interface ProductoConIva {
  id: number;
  nombre: string;
  categoria: string;
  /** Null: it has no rate of its own. */
  iva_porcentaje: number | null;
  sugerido: number;
}

interface FamiliaConIva {
  id: number | null;
  nombre: string;
  productos: ProductoConIva[];
}

export interface RevisionDeIva {
  categorias: FamiliaConIva[];
  contadores: { total: number; sin_iva: number };
  ivas_validos: readonly number[];
}

export interface CambioDeIva {
  producto_id: number;
  iva: number;
}

export interface IvasGuardados extends RevisionDeIva {
  cambiados: number;
}
