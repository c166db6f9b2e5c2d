// What the routes of menu files answer.
import type { CartaDeCanal } from '../cartas.ts';

/** An error or a warning about one place of a file; the whole file has the empty path. */
export interface MensajeDeArchivo {
  ruta: string;
  mensaje: string;
}

export type ModoDeImportacion = 'anadir' | 'sustituir';

export interface CuentaDeCarta {
  familias: number;
  productos: number;
}

export type CuentasDeCartas = Record<CartaDeCanal, CuentaDeCarta>;

interface Recuento {
  cambian: number;
  ocultar: number;
  sin_cambios: number;
  /** Only for an import into one menu, which hides nothing. */
  quitar?: number;
}

export interface ResumenDeImportacion {
  categorias: Recuento & { nuevas: number };
  productos: Recuento & { nuevos: number };
  /** A sum of several menus lacks it. */
  en_archivo?: { categorias: number; productos: number };
}

interface FamiliaNombrada {
  nombre: string;
}

export interface ProductoNombrado {
  categoria: string;
  nombre: string;
}

/** Each list stops at 200 entries; the summary counts them all. */
interface DetalleDeImportacion {
  categorias_nuevas: FamiliaNombrada[];
  categorias_cambian: (FamiliaNombrada & { campos: string[] })[];
  categorias_ocultar: FamiliaNombrada[];
  categorias_quitar?: FamiliaNombrada[];
  productos_nuevos: ProductoNombrado[];
  productos_cambian: (ProductoNombrado & { campos: string[] })[];
  productos_ocultar: ProductoNombrado[];
  productos_quitar?: ProductoNombrado[];
}

/** What importing the file of one menu would do. */
export interface VistaDeImportacion {
  modo: ModoDeImportacion;
  canal?: CartaDeCanal;
  resumen: ResumenDeImportacion;
  detalle: DetalleDeImportacion;
  advertencias: MensajeDeArchivo[];
  hayCambios: boolean;
}

export interface CartaImportada extends VistaDeImportacion {
  aplicada: boolean;
  /** File name of the copy of the base taken before. */
  copia: string | null;
}

/** What importing a file of all menus would do. */
export interface VistaDeCartas {
  formato: 'tavol-cartas';
  hayCambios: boolean;
  resumen: ResumenDeImportacion;
  cartas: Partial<Record<CartaDeCanal, VistaDeImportacion>>;
  advertencias: MensajeDeArchivo[];
}

export interface CartasImportadas {
  formato: 'tavol-cartas';
  aplicada: boolean;
  hayCambios: boolean;
  resumen: ResumenDeImportacion;
  cartas: Partial<Record<CartaDeCanal, CartaImportada>>;
  copia: string | null;
}

/** One menu emptied (`canal`, `quitados`), or the whole catalogue deleted. */
export interface CartaBorrada {
  canal?: CartaDeCanal;
  total: number;
  borrados: number;
  marcados: number;
  quitados?: number;
  categorias: number;
  copia: string | null;
}

export interface CartaActualizada {
  origen: string;
  /** Of a menu that came from the central server. */
  version?: number;
  canal?: CartaDeCanal;
  resumen?:
    | ResumenDeImportacion
    | { productos: Pick<CartaBorrada, 'borrados' | 'marcados' | 'quitados'>; categorias: number };
}
