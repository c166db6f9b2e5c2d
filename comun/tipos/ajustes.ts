/** One stored option; an encrypted one travels masked. */
export interface EntradaConfig {
  clave: string;
  valor: string | null;
  cifrado: boolean;
}

/** The clear value of an option, or why this PC cannot read it. */
export interface ValorRevelado {
  valor: string;
  error?: string;
}
