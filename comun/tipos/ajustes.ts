/** One stored option; an encrypted one travels masked. */
export interface EntradaConfig {
  clave: string;
  valor: string | null;
  cifrado: boolean;
  /** This PC cannot decrypt it: it came with a copy made on another one. */
  ilegible?: true;
}

/** The clear value of an option, or why this PC cannot read it. */
export interface ValorRevelado {
  valor: string;
  error?: string;
}

/** Up to `n1` pending orders a new one takes `min1` minutes, up to `n2` `min2`, and above that `min3`. */
export interface TramosDeEntrega {
  activo: boolean;
  /** Null for what is no whole number. */
  n1: number | null;
  n2: number | null;
  min1: number | null;
  min2: number | null;
  min3: number | null;
}

/** What GET and PUT /api/telefono/tiempo-entrega answer. */
export interface TiempoDeEntrega extends TramosDeEntrega {
  valida: boolean;
  pendientes: number;
  /** What a new order would be told now; null while it is off or the table is not valid. */
  ahora: { minutos: number; texto: string } | null;
}
