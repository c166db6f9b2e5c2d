// A supplier's sheet. Money is whole cents; instants are UTC text.

export const FORMAS_PAGO_PROVEEDOR = [
  { value: '', label: 'Sin indicar' },
  { value: 'efectivo', label: 'Efectivo' },
  { value: 'transferencia', label: 'Transferencia' },
  { value: 'domiciliacion', label: 'Domiciliación (recibo)' },
  { value: 'tarjeta', label: 'Tarjeta' },
  { value: 'pagare', label: 'Pagaré o confirming' },
  { value: 'otro', label: 'Otra' },
] as const;

export interface DatosProveedor {
  nif: string | null;
  razon_social: string | null;
  direccion: string | null;
  codigo_postal: string | null;
  poblacion: string | null;
  provincia: string | null;
  pais: string | null;
  persona_contacto: string | null;
  telefono: string | null;
  movil: string | null;
  email: string | null;
  web: string | null;
  categoria: string | null;
  /** What it supplies. */
  productos: string | null;
  registro_sanitario: string | null;
  dias_pedido: string | null;
  dias_reparto: string | null;
  titular_cuenta: string | null;
  notas: string | null;
  forma_pago: string | null;
  plazo_pago_dias: number | null;
  iban: string | null;
  pedido_minimo: number | null;
}

/** Body of POST /api/proveedores. */
export type NuevoProveedor = DatosProveedor & { nombre: string };

/** With what the tills paid it and got back; payments through the bank are not known here. */
export interface Proveedor extends DatosProveedor {
  id: number;
  nombre: string;
  activo: boolean;
  created_at: string;
  updated_at: string;
  pagado_anio: number;
  devuelto_anio: number;
  /** In the days asked for. */
  pagado: number;
  ultimo_pago: string | null;
  ultima_forma_pago: 'efectivo' | null;
  ultimo_movimiento: string | null;
}

export interface MovimientoDeProveedor {
  id: number;
  tipo: 'salida' | 'entrada';
  importe: number;
  nota: string | null;
  origen: string;
  usuario_nombre: string | null;
  created_at: string;
}

export interface FichaProveedor extends Proveedor {
  movimientos: MovimientoDeProveedor[];
}

/** Answer of DELETE /api/proveedores/:id. */
export type ProveedorDeBaja = Pick<Proveedor, 'id' | 'nombre'>;
