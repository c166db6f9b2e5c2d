import type { TipoPedido } from './pedido.ts';

/** A small charge that some kinds of order carry by themselves, as the settings show it. */
export interface Cargo {
  id: 'bolsa' | 'domicilio';
  concepto: string;
  /** Cents charged now; 0 when it is off. */
  importe: number;
  activo: boolean;
  /** Cents written in the settings, whether it is on or off. */
  importe_guardado: number;
  aplicaA: string;
  tipos: readonly TipoPedido[];
}

/** New amounts in cents by charge, and which charges are on; what is absent stays as it is. */
export type CambioDeCargos = Partial<Record<Cargo['id'], number>> & {
  activos?: Partial<Record<Cargo['id'], boolean>>;
};
