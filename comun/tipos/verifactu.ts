/** The stored certificate, once it could be read; one that cannot is a refusal with its reason. */
export interface ComprobacionDeCertificado {
  ok: true;
  titular: string;
  /** ISO 8601. */
  validoDesde: string;
  validoHasta: string;
  caducado: boolean;
}

/** F2 is a ticket, F1 a full invoice, and F3 a full invoice that replaces a ticket. */
export type TipoDeRegistro = 'F1' | 'F2' | 'F3';

/** A link of the installation's one chain. Only what tells of its sending ever changes. */
export interface RegistroVerifactu {
  id: number;
  /** The order may have been deleted since. */
  pedido_id: number;
  serie: string;
  numero: number;
  num_serie_factura: string;
  /** DD-MM-YYYY. */
  fecha_expedicion: string;
  tipo_factura: TipoDeRegistro;
  cuota_total: number;
  importe_total: number;
  huella_anterior: string | null;
  huella_actual: string;
  fecha_hora_huso_gen_registro: string;
  xml_firmado: string;
  qr_url: string;
  csv_rvs: string | null;
  /** `ERROR` is the agency's refusal, and is final; a send that fails leaves the record pending. */
  estado: 'PENDING' | 'SYNCHRONIZED' | 'ERROR';
  intentos: number;
  ultimo_error: string | null;
  /** 1 from before a send, unless that is known not to have reached the agency. */
  pudo_llegar: number;
  /** How often the agency has answered it with a Fault while it was the first in line. */
  fallos_soap: number;
  origen: 'local' | 'oficina';
  destinatario_nif: string | null;
  destinatario_nombre: string | null;
  /** For the invoice's papers: the agency does not get it. */
  destinatario_direccion: string | null;
  factura_sustituida: string | null;
  created_at: string;
  updated_at: string;
}

/** A full invoice that is a record of the chain, and none of the own ones. */
export interface CompletaRegistrada {
  registro_id: number;
  numero_texto: string;
  cliente_nombre: string | null;
  cliente_nif: string | null;
  total: number;
}

/** How an order stands that is invoiced with the tax agency or the provider. */
export interface FacturacionDeFuera {
  /** The number that it got there. */
  ticket: string | null;
  completa: CompletaRegistrada | null;
  /** Why its full invoice cannot be made at the till. */
  impedimento: string | null;
}

/** How one send ended: `ERROR` stands for a failure as well as for a refusal. */
export type EnvioDeRegistro = Pick<RegistroVerifactu, 'id' | 'pedido_id'> &
  ({ estado: 'SYNCHRONIZED' } | { estado: 'ERROR'; error: string });

/** Whether invoices reach the tax agency. */
export interface SituacionVerifactu {
  activo: boolean;
  /** Who invoices what is sold from now on: the agency's records, the invoicing provider, or the restaurant itself. */
  factura: 'aeat' | 'proveedor' | 'local';
  entorno: 'pruebas' | 'produccion';
  /** What is wrong with the settings, so that no record is made or none leaves. */
  impedimento: string | null;
  /** How many sales wait to reach the agency, since when (UTC), and why the first of them has not. */
  esperan: number;
  desde: string | null;
  ultimo_error: string | null;
  /** What the agency said of the latest record that it has answered. */
  ultima: 'aceptada' | 'rechazada' | null;
}
