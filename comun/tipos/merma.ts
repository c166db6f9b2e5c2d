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
