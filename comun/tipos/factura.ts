// The restaurant's own invoices. Money is whole cents with VAT included; flags are 0 or 1.

export type TipoFactura = 'simplificada' | 'completa' | 'rectificativa';
/** In force, cancelled (amounts 0), or replaced by another invoice. */
export type EstadoFactura = 'emitida' | 'anulada' | 'modificada';
export type OrigenFactura = 'tpv' | 'oficina' | 'diferida';

export const FORMAS_PAGO_FACTURA = ['efectivo', 'tarjeta', 'datafono', 'mixto', 'otro'] as const;
export type FormaPagoFactura = (typeof FORMAS_PAGO_FACTURA)[number];

/** Cash handed back from the till, or a card refund that is made elsewhere and only noted here. */
export const DEVOLUCIONES = ['salida_caja', 'registrada'] as const;
export type Devolucion = (typeof DEVOLUCIONES)[number];

/** What decides the amounts of a line. */
export interface ImportesDeLinea {
  cantidad: number;
  precio_unitario: number;
  /** Of the whole line, not of a unit. */
  descuento: number;
  iva_porcentaje: number;
}

export interface LineaFactura extends ImportesDeLinea {
  descripcion: string;
  base: number;
  cuota: number;
  total: number;
}

export interface FilaLineaFactura extends LineaFactura {
  id: number;
  factura_id: number;
  orden: number;
}

/** The lines of one VAT rate. */
export interface DesgloseIva {
  tipo: number;
  base: number;
  cuota: number;
  total: number;
}

/** The invoice's own row. */
export interface FilaFactura {
  id: number;
  serie: string;
  anio: number;
  numero: number;
  /** As shown and printed: "A-2026-00012". */
  numero_texto: string;
  tipo: TipoFactura;
  estado: EstadoFactura;
  pedido_id: number | null;
  /** Local day, YYYY-MM-DD. */
  fecha: string;
  emitida_at: string;
  cliente_id: number | null;
  cliente_nif: string | null;
  cliente_nombre: string | null;
  cliente_direccion: string | null;
  cliente_cp: string | null;
  cliente_localidad: string | null;
  cliente_provincia: string | null;
  cliente_email: string | null;
  forma_pago: FormaPagoFactura | null;
  base: number;
  iva: number;
  total: number;
  /** What it was worth when it was cancelled. */
  total_original: number | null;
  rectifica_id: number | null;
  reemplazada_por_id: number | null;
  rehecha_de_id: number | null;
  importe_rectificado: number | null;
  motivo: string | null;
  nota: string | null;
  origen: OrigenFactura;
  editada_veces: number;
  usuario_id: number | null;
  usuario_nombre: string | null;
  anulada_at: string | null;
  devolucion: Devolucion | null;
  desglose_json: string | null;
  updated_at: string;
}

/** The invoice as answers and screens carry it. */
export interface FacturaCompleta extends FilaFactura {
  desglose: DesgloseIva[];
  lineas: FilaLineaFactura[];
  pedido_numero: number | null;
  rectifica_numero: string | null;
  reemplazada_por_numero: string | null;
  /** A till close-out has ended since it was issued. */
  dia_cerrado: boolean;
  modo_verifactu: boolean;
  /** What an edit would do; null when it is no longer in force. */
  edicion: 'directo' | 'rectificativa' | null;
}

/** The customer on an invoice. */
export interface ClienteFactura {
  cliente_id: number | null;
  nif: string | null;
  nombre: string | null;
  direccion: string | null;
  cp: string | null;
  localidad: string | null;
  provincia: string | null;
  email: string | null;
}

/** An edit answers the same invoice, or the rectifying one that took the place of `original_id`. */
export type FacturaEditada = FacturaCompleta & { rectificativa: boolean; original_id?: number };

/** The customer as a form sends it. */
export type DatosDeCliente = { cliente_id?: number } & Partial<
  Record<'nif' | 'razon_social' | 'nombre' | 'direccion' | 'cp' | 'localidad' | 'provincia' | 'email', string>
>;

export type LineaEscrita = ImportesDeLinea & { descripcion: string };

/** What is absent keeps the invoice's value. */
export interface CambiosDeFactura {
  lineas?: LineaEscrita[];
  forma_pago?: FormaPagoFactura;
  cliente?: DatosDeCliente;
  nota?: string;
  fecha?: string;
  motivo?: string;
}

/** What the trail keeps of an invoice. */
export interface FotoDeFactura
  extends Pick<FilaFactura, 'fecha' | 'tipo' | 'estado' | 'total' | 'forma_pago'> {
  numero: string;
  cliente: Omit<ClienteFactura, 'cliente_id'>;
  lineas: (LineaEscrita & { total: number })[];
}

/** A side of an entry of the trail: a snapshot, or the few facts that its action notes. */
export interface DatosAuditados extends Partial<Omit<FotoDeFactura, 'tipo'>> {
  tipo?: TipoFactura | Devolucion;
  devolucion?: Devolucion | null;
  total_anulado?: number;
  importe?: number;
  pedido?: number;
  nota?: string;
  destino?: string | null;
}

export interface RegistroAuditoria {
  id: number;
  factura_id: number | null;
  numero_texto: string | null;
  accion: string;
  usuario_id: number | null;
  usuario_nombre: string | null;
  motivo: string | null;
  antes: DatosAuditados | null;
  despues: DatosAuditados | null;
  created_at: string;
}

export type DatoDelEmisor = 'nombre' | 'nif';

/** The invoicing settings in force. */
export interface AjustesFactura {
  nombre: string;
  nif: string;
  direccion: string;
  telefono: string;
  email: string;
  serieSimplificada: string;
  serieCompleta: string;
  serieRectificativa: string;
  ivaDefecto: number;
  ivaEnvio: number;
  ivaBolsa: number;
  modoVerifactu: boolean;
  pie: string;
}

export interface ComprobacionFactura {
  clave: string;
  etiqueta: string;
  ok: boolean;
  detalle: string;
}

export interface RespuestaAjustesFactura {
  /** Stored texts; empty means that the usual value applies. */
  valores: Record<string, string>;
  efectivos: AjustesFactura;
  comprobaciones: ComprobacionFactura[];
}
