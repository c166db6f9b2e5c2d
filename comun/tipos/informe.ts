// Every report has this one shape, so that one sheet, one PDF and one CSV serve them all.
import type { TipoPedido } from './pedido.ts';

/**
 * `euro` is cents, `fecha` a local day and `fechahora` an instant of the base. A `mixto` column takes the type
 * that each row names in its own `tipo`.
 */
export type TipoDeValor = 'texto' | 'num' | 'euro' | 'pct' | 'fecha' | 'fechahora' | 'min' | 'mixto';

export type ValorDeInforme = string | number | null | undefined;

export type FilaDeInforme = Readonly<Record<string, ValorDeInforme>>;

export interface DatoDeResumen {
  etiqueta: string;
  valor: string | number;
  tipo: TipoDeValor;
  /** It deserves the owner's attention. */
  aviso: boolean;
}

export interface ColumnaDeInforme<Clave extends string = string> {
  clave: Clave;
  titulo: string;
  tipo: TipoDeValor;
}

/** The keys of the columns that name and measure each bar. */
export interface GraficoDeInforme {
  etiqueta: string;
  valor: string;
  tipo: TipoDeValor;
}

export interface TablaDeInforme {
  titulo: string;
  columnas: readonly ColumnaDeInforme[];
  filas: readonly FilaDeInforme[];
  totales: Readonly<Record<string, number>> | null;
  grafico: GraficoDeInforme | null;
}

export interface CuerpoDeInforme {
  acciones?: { registrarMerma: true; motivos: readonly string[] } | null;
  /** What a reader of the sheet or its PDF has to know before the figures. */
  nota?: string | null;
  resumen: DatoDeResumen[];
  tablas: TablaDeInforme[];
}

export interface Informe extends Required<CuerpoDeInforme> {
  id: string;
  titulo: string;
  ayuda: string;
  periodo: { desde: string; hasta: string; dias: number };
  /** Those that were applied. */
  filtros: { tipo: TipoPedido | null; caja: string | null; cajaNombre: string | null };
  generado: string;
}

/** The query of a report; what is empty is not asked. */
export interface FiltrosInforme {
  desde?: string;
  hasta?: string;
  tipo?: string;
  caja?: string;
}

export interface EntradaDeCatalogo {
  id: string;
  titulo: string;
  descripcion: string;
  filtroTipo: boolean;
  filtroCaja: boolean;
}

export interface CatalogoDeInformes {
  grupos: { id: string; titulo: string; informes: EntradaDeCatalogo[] }[];
}
