/** How one plain configuration key is shown and edited. What an empty key means is up to whoever reads it. */
export interface CampoDeAjuste {
  clave: string;
  label: string;
  /** For a time, also the value shown while none is stored. */
  placeholder?: string;
  ayuda?: string;
  /** Absent for a line of text. */
  tipo?: 'hora' | 'select';
  opciones?: readonly { value: string; label: string }[];
  teclado?: 'numeric' | 'decimal';
  /** It is stored encrypted, comes back masked, and is written only when it is not blank. */
  secret?: boolean;
  generable?: boolean;
  /** The central server delivers it: it is read-only while this PC is enrolled. */
  delMaster?: boolean;
}

export interface GrupoDeAjustes {
  id: string;
  titulo: string;
  campos: readonly CampoDeAjuste[];
}
