// What the customer display is told. Money is whole cents.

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
