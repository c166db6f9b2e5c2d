/** A customer's own row. */
export interface Cliente {
  id: number;
  nombre: string | null;
  /** As typed or received; compare numbers with the phone rule, not as text. */
  telefono: string | null;
  direccion: string | null;
  veces_llamado: number;
  /** 1: corrected by a person, so calls and orders no longer overwrite it. */
  nombre_manual: number;
  direccion_manual: number;
  created_at: string;
  nif: string | null;
  razon_social: string | null;
  direccion_fiscal: string | null;
  cp_fiscal: string | null;
  localidad_fiscal: string | null;
  provincia_fiscal: string | null;
  email: string | null;
  siempre_factura_completa: number;
}

/** What choosing the customer of an invoice needs. */
export type ClienteFiscal = Omit<
  Cliente,
  'veces_llamado' | 'nombre_manual' | 'direccion_manual' | 'created_at'
>;

/** Body of POST and PUT /api/clientes; an empty text clears its field. */
export type DatosDeCliente = Record<
  'nombre' | 'telefono' | 'direccion' | 'nif' | 'razon_social' | 'direccion_fiscal' | 'email',
  string
> & { siempre_factura_completa: boolean };
