// The program sends nothing itself: it hands over a PDF and a link that opens a message already written.

export const CANALES_DE_ENVIO = ['email', 'whatsapp'] as const;
export type CanalDeEnvio = (typeof CANALES_DE_ENVIO)[number];

export const AGRUPACIONES = ['factura', 'dia', 'mes'] as const;
export type Agrupacion = (typeof AGRUPACIONES)[number];

/** The whole invoices one after another, or a list of them for the accountant. */
export type FormatoDePaquete = 'facturas' | 'resumen';

export interface PdfPreparado {
  nombre: string;
  pdf_base64: string;
  destino: string;
  texto: string;
  /** Null when only the PDF was asked for. */
  enlace: string | null;
}

export interface EnvioDeFactura extends PdfPreparado {
  canal: CanalDeEnvio;
  /** The copy that the principal PC keeps. */
  ruta_pdf: string;
  asunto?: string;
}

export interface OpcionesDePaquete {
  formato: FormatoDePaquete;
  agrupar: Agrupacion;
  canal: CanalDeEnvio | null;
  destino?: string;
}

export interface PaqueteDeFacturas extends PdfPreparado {
  canal: CanalDeEnvio | null;
  asunto: string;
  cuantas: number;
}

export interface DestinoDeEnvio {
  id: number;
  destino: string;
  veces: number;
}
