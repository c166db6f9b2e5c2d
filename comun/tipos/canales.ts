import type { ExtraOfrecido } from './extras.ts';
import type { TitulosPasos } from './producto.ts';

/** Through what a customer buys. */
export const CANALES = ['barra', 'kiosco', 'web', 'telefono', 'domicilio'] as const;
export type Canal = (typeof CANALES)[number];

export type FlagsDeCanal = Record<Canal, boolean>;

interface ProductoDeMatriz {
  id: number;
  nombre: string;
  canales: FlagsDeCanal;
}

export interface FamiliaDeMatriz extends ProductoDeMatriz {
  productos: ProductoDeMatriz[];
}

/** Every family and product with the channels that it allows. */
export interface MatrizCanales {
  canales: readonly Canal[];
  categorias: FamiliaDeMatriz[];
}

/** Only the flags that are given change. */
export type CambioDeCanales = Partial<
  Record<'categorias' | 'productos', { id: number; canales: Partial<FlagsDeCanal> }[]>
>;

export interface FamiliaDeCumpleanos extends MatrizCanales {
  id: number;
  /** False when it was there already. */
  creada: boolean;
}

interface ProductoDeCarta {
  id: number;
  nombre: string;
  descripcion: string | null;
  /** Cents. */
  precio: number;
  foto_path: string | null;
  disponible: boolean;
  ingredientes: string[];
  extras_disponibles: ExtraOfrecido[];
  titulos_pasos: TitulosPasos;
  alergenos: string[];
  alergenos_nombres: string[];
}

/** What one channel may order, by family. */
export interface CartaDelCanal {
  canal: Canal;
  categorias: { id: number; nombre: string; productos: ProductoDeCarta[] }[];
}
