/** What was lost: broken, expired, badly made or sent back. */
export interface Merma {
  id: number;
  producto_id: number | null;
  concepto: string;
  cantidad: number;
  motivo: string;
  /** Cents, of all the units. */
  valor: number;
  nota: string | null;
  /** 1 when the units were taken off the product's stock. */
  descontado_stock: number;
  created_at: string;
}

/** The reasons offered; another text is taken as well. */
export const MOTIVOS_MERMA = ['Rotura', 'Caducidad', 'Error de cocina', 'Devolución', 'Otro'] as const;

/** Body of POST /api/informes/mermas: a product of the menu, or else a concept. */
export interface NuevaMerma {
  producto_id?: number;
  concepto?: string;
  cantidad: number;
  motivo: string;
  /** Cents for each unit; what the product costs when absent. */
  valor?: number;
  nota?: string;
}
