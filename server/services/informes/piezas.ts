// What every report is built from: its range, its filters, its tables and the labels that they share.
import { contarDias, type Dias, sumarDias } from '../../../comun/dias.ts';
import type {
  ColumnaDeInforme,
  CuerpoDeInforme,
  DatoDeResumen,
  FilaDeInforme,
  GraficoDeInforme,
  TablaDeInforme,
  TipoDeValor,
} from '../../../comun/tipos/informe.ts';
import type { TipoPedido } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';
import { limiteDiaUtc } from '../../utils/fechas.ts';
import { totalesDe } from './cuentas.ts';

/** An instant belongs to it from `inicio` on, and before `fin`. */
export interface Rango extends Dias {
  inicio: string;
  fin: string;
  dias: number;
}

/** Only those that the report accepts. */
export interface Filtros {
  tipo?: TipoPedido;
  caja?: string;
}

export type Generador = (db: Base, r: Rango, filtros: Filtros) => CuerpoDeInforme;

export const rangoDe = ({ desde, hasta }: Dias): Rango => ({
  desde,
  hasta,
  inicio: limiteDiaUtc(desde, false),
  fin: limiteDiaUtc(sumarDias(hasta, 1), false),
  dias: contarDias({ desde, hasta }),
});

export const valor = (
  etiqueta: string,
  valor: DatoDeResumen['valor'],
  tipo: TipoDeValor = 'euro',
  aviso = false,
): DatoDeResumen => ({ etiqueta, valor, tipo, aviso });

/** A count that deserves attention as soon as it is above 0. */
export const alerta = (etiqueta: string, cuantos: number): DatoDeResumen =>
  valor(etiqueta, cuantos, 'num', cuantos > 0);

export const col = <Clave extends string>(
  clave: Clave,
  titulo: string,
  tipo: TipoDeValor = 'texto',
): ColumnaDeInforme<Clave> => ({ clave, titulo, tipo });

type ClaveDeCifra<Fila> = { [C in keyof Fila]: Fila[C] extends number | null ? C : never }[keyof Fila] &
  string;

/** `sumadas` are the columns that get a total. */
export const tabla = <Fila extends FilaDeInforme>(
  titulo: string,
  columnas: readonly ColumnaDeInforme<NoInfer<keyof Fila & string>>[],
  filas: readonly Fila[],
  sumadas: readonly NoInfer<ClaveDeCifra<Fila>>[] | null = null,
  grafico: GraficoDeInforme | null = null,
): TablaDeInforme => ({
  titulo,
  columnas,
  filas,
  totales: sumadas && totalesDe<string>(filas as readonly Record<string, number | null>[], sumadas),
  grafico,
});

/** Bars as long as the column `total`. */
export const graficoDeVentas = (etiqueta: string): GraficoDeInforme => ({
  etiqueta,
  valor: 'total',
  tipo: 'euro',
});

/** In the order in which the reports list them. */
export const TIPO_LABEL: Readonly<Record<TipoPedido, string>> = {
  mesa: 'Mesa (local)',
  delivery: 'Domicilio',
  recogida: 'Recogida',
};

export const etiquetaTipo = (tipo: TipoPedido | null, mesa: string | null): string => {
  if (tipo === 'mesa' && mesa) return `Mesa ${mesa}`;
  return tipo ? (TIPO_LABEL[tipo] ?? tipo) : '—';
};

/** "#0007"; empty for an order that is gone. */
export const numeroPedido = (numero: number | null): string =>
  numero === null ? '' : `#${String(numero).padStart(4, '0')}`;

export const siONo = (cierto: boolean | number): string => (cierto ? 'Sí' : 'No');
