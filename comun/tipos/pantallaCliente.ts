// What the customer display is told. Money is whole cents.
import type { MetodoPago } from './pedido.ts';

export interface LineaDeVenta {
  nombre: string;
  cantidad: number;
  precio: number;
  importe: number;
  detalles?: string[];
}

/** A sale as it is being composed at a till. */
export interface VentaPantalla {
  tipo: 'local' | 'llevar' | 'domicilio';
  mesa: string | null;
  numero?: string | number | null;
  lineas: LineaDeVenta[];
  descuentos?: { concepto: string; importe: number }[];
  subtotal: number;
  iva: number;
  total: number;
}

/** A payment under way: of an order, or of the sale on show while it has no order yet. */
export interface PeticionDeCobro {
  pedido_id?: number;
  total?: number | null;
  metodo?: MetodoPago | null;
  entregado?: number | null;
}

interface QrPantalla {
  url: string;
  /** A data URL. */
  imagen: string;
}

export interface CobroPantalla {
  pedido_id: number | null;
  /** What is still to pay. */
  total: number;
  metodo: MetodoPago | null;
  entregado: number | null;
  cambio: number | null;
  falta: number | null;
  qr: QrPantalla | null;
}

/** What the displays of one till show. */
export interface EstadoPantalla {
  fase: 'espera' | 'venta' | 'cobro' | 'gracias';
  venta: VentaPantalla | null;
  cobro: CobroPantalla | null;
  gracias: { pedido_id: number; cambio: number | null; qr: QrPantalla | null } | null;
}

export type TextoDeEspera = 'nombre' | 'bienvenida' | 'hora';

/** Percentages. */
export type EscalasDeVenta = Record<'general' | 'lineas' | 'detalles' | 'total' | 'cabecera', number>;

interface FondoPantalla {
  color: string;
  acento: string;
  /** Opacity of the black layer over the photo, in percent. */
  oscurecer: number;
}

export interface EsperaPantalla {
  escalas: Record<TextoDeEspera, number>;
  /** A null colour follows the background; the record is null when all of them do. */
  colores: Record<TextoDeEspera, string | null> | null;
  fuente: string;
  fuente_todo: boolean;
  negrita_nombre: boolean;
}

/** What the owner sets, for the whole premises. */
export interface AjustesGuardados {
  activa: boolean;
  /** Empty stands for the premises' name. */
  nombre: string;
  bienvenida: string;
  segundos_carrusel: number;
  mostrar_hora: boolean;
  mostrar_desglose: boolean;
  mostrar_qr_pago: boolean;
  escalas: EscalasDeVenta;
  fondo: FondoPantalla;
  espera: EsperaPantalla;
}

/** Only what is present changes; an empty colour goes back to its default. */
export interface CambiosDePantalla extends Partial<Omit<AjustesGuardados, 'fondo'>> {
  fondo?: Partial<FondoPantalla>;
}

export interface FuentePantalla {
  clave: string;
  nombre: string;
  css: string;
}

/** The settings with the images and names, as a display gets them. */
export interface AspectoPantalla extends AjustesGuardados {
  nombre_del_local: string;
  /** The name that the display shows. */
  nombre_local: string;
  logo: string | null;
  promos: { archivo: string; url: string }[];
  fondo: FondoPantalla & { foto: string | null };
  fuentes: readonly FuentePantalla[];
}

export interface RespuestaAPantalla {
  version: string;
  activa: boolean;
  caja: string;
  estado: EstadoPantalla;
  ajustes: AspectoPantalla;
}

export interface PantallaEmparejada {
  id: number;
  nombre: string;
  caja: string;
  ultimo_visto: string | null;
  ultima_ip: string | null;
  created_at: string;
}

/** What reading or changing the settings answers. */
export interface AjustesDePantalla {
  ajustes: AspectoPantalla & { carpeta_promos: string };
  cajas: { id: string; nombre: string }[];
  pantallas: PantallaEmparejada[];
  url_red: string;
  caja_de_este_equipo: string;
}

export type TipoDeImagen = 'logo' | 'fondo' | 'promo';

export interface CodigoDePantalla {
  codigo: string;
  caja: string;
  /** An ISO instant. */
  caduca: string;
  minutos: number;
}
