// The link with the management web, as its settings section shows it.

/** The length of a link key. */
export const MIN_CLAVE = 16;
export const MAX_CLAVE = 128;

export interface ProductoNombrado {
  id: number;
  nombre: string;
}

/** It never holds a key. Instants are ISO 8601. */
export interface EstadoGestion {
  activo: boolean;
  /** The owner's own key; the one granted by the central server does not count. */
  tiene_clave: boolean;
  por_administrador: boolean;
  tavol_id: string;
  puerto_tunel: number | null;
  ultima_consulta: string | null;
  ultima_consulta_ruta: string | null;
  ultima_recepcion_costes: string | null;
  costes_version: number;
  costes_productos: number;
  costes_opciones: number;
  agotados: ProductoNombrado[];
  stock: {
    controlados: number;
    niveles_en: string | null;
    niveles_aplicados: number;
    entradas_en: string | null;
    entradas_aplicadas: number;
  };
}

export interface CambioDeGestion {
  activo?: boolean;
  clave?: string;
}

export interface ClaveDeGestion {
  clave: string;
}

/** The web's whole sold-out list, with what has just entered and left it. */
export type CambioDeAgotados = Record<'agotados' | 'nuevos' | 'quitados', ProductoNombrado[]>;
