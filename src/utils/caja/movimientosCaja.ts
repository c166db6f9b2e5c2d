// Cash that goes in or out of a drawer without a sale: what can be done, with whom, and how it reads.
import { formatoEuros } from '../../../comun/dinero.ts';
import type { AperturaCajon, MotivoCaja, NuevaApertura, TipoApertura } from '../../../comun/tipos/caja.ts';
import type { OpcionDeSelector } from '../../components/SelectorTactil.tsx';

export const TIPOS_APERTURA_CAJON: readonly { value: TipoApertura; titulo: string; ayuda: string }[] = [
  {
    value: 'sin_movimiento',
    titulo: 'Solo abrir',
    ayuda: 'No entra ni sale dinero (dar cambio, revisar la caja…).',
  },
  {
    value: 'entrada',
    titulo: 'Entrada de efectivo',
    ayuda: 'Se mete dinero en la caja sin ser una venta (cambio, aportación…). Suma al efectivo esperado.',
  },
  {
    value: 'salida',
    titulo: 'Salida de efectivo',
    ayuda: 'Sale dinero de la caja (compra, pago…). Resta del efectivo esperado.',
  },
];

/**
 * Built from the table above, so the dialog and the log cannot name a type differently. The cast
 * is needed because Object.fromEntries gives plain string keys.
 */
export const NOMBRES_MOVIMIENTO_CAJA = Object.fromEntries(
  TIPOS_APERTURA_CAJON.map(({ value, titulo }) => [value, titulo]),
) as Readonly<Record<TipoApertura, string>>;

export const CATEGORIAS_DESTINO = [
  { value: 'repartidor', label: 'Repartidor' },
  { value: 'proveedor', label: 'Proveedor' },
  { value: 'motivo', label: 'Motivo' },
] as const;

export type CategoriaDestino = (typeof CATEGORIAS_DESTINO)[number]['value'];

/** Whom or what the money of a movement is for. */
export interface Destino {
  /**
   * Empty until a category is touched; the options then show a hint in place of a list.
   */
  categoria: CategoriaDestino | '';
  /** `r:`, `p:` or `m:` and the id of a driver, supplier or saved reason; `nuevo` supplier or `otro` reason. */
  valor: string;
  /** The name or reason typed for `nuevo` and `otro`. */
  texto: string;
}

/**
 * Also the base of destinoDeCategoria, so a change of category drops the value and text of the one
 * before.
 */
export const DESTINO_VACIO: Destino = { categoria: '', valor: '', texto: '' };

interface ConNombre {
  id: number;
  nombre: string;
}

export interface ListasDeDestinos {
  repartidores: readonly ConNombre[];
  proveedores: readonly ConNombre[];
  motivos: readonly MotivoCaja[];
}

/**
 * Null means that the value is of another kind: «p:2» gives 2 after «p:» and null after «r:».
 * Options are built with the same prefixes in opcionesDestinoMovimiento, so both places have to
 * change together.
 */
const idTras = (prefijo: string, valor: string): number | null =>
  valor.startsWith(prefijo) ? Number(valor.slice(prefijo.length)) : null;

export const repartidorDeDestino = ({ valor }: Destino): number | null => idTras('r:', valor);
export const motivoDeDestino = ({ valor }: Destino): number | null => idTras('m:', valor);
/**
 * A supplier is recognised by the value and not by the category, so a category with nothing chosen
 * yet does not count.
 */
const esDestinoProveedor = ({ valor }: Destino): boolean => valor === 'nuevo' || valor.startsWith('p:');
export const seEscribe = ({ valor }: Destino): boolean => valor === 'nuevo' || valor === 'otro';

/**
 * A listed choice is complete by its value alone; a typed one also needs text that is more than
 * blanks.
 */
export const destinoCompleto = (destino: Destino): boolean =>
  destino.valor !== '' && (!seEscribe(destino) || destino.texto.trim() !== '');

/**
 * Reasons belong to one type of movement, so those saved for «salida» are not offered for
 * «entrada».
 */
export const motivosDeTipo = (motivos: readonly MotivoCaja[], tipo: TipoApertura): MotivoCaja[] =>
  motivos.filter((motivo) => motivo.tipo === tipo);

/** With no reason saved there is nothing to choose from: a new one is typed at once. */
export const destinoDeCategoria = (
  categoria: CategoriaDestino,
  tipo: TipoApertura,
  motivos: readonly MotivoCaja[],
): Destino => ({
  ...DESTINO_VACIO,
  categoria,
  valor: categoria === 'motivo' && motivosDeTipo(motivos, tipo).length === 0 ? 'otro' : '',
});

/**
 * The first option has an empty value, the same as a target without a choice, so the selector has
 * something to show before anything is picked. The values made here are the ones
 * destinoMovimientoACampos reads back.
 */
export function opcionesDestinoMovimiento(
  categoria: Destino['categoria'],
  tipo: TipoApertura,
  { repartidores, proveedores, motivos }: ListasDeDestinos,
): OpcionDeSelector<string>[] {
  const vacia = (label: string) => ({ value: '', label });
  const conNombre = (prefijo: string, lista: readonly ConNombre[]) =>
    lista.map(({ id, nombre }) => ({ value: `${prefijo}${id}`, label: nombre }));
  switch (categoria) {
    case 'repartidor':
      return [
        vacia(repartidores.length ? 'Elige el repartidor…' : 'No hay repartidores dados de alta'),
        ...conNombre('r:', repartidores),
      ];
    case 'proveedor':
      return [
        vacia('Elige el proveedor…'),
        { value: 'nuevo', label: '+ Proveedor nuevo' },
        ...conNombre('p:', proveedores),
      ];
    case 'motivo':
      return [
        vacia('Elige el motivo…'),
        { value: 'otro', label: '+ Escribir un motivo nuevo' },
        ...motivosDeTipo(motivos, tipo).map(({ id, texto }) => ({ value: `m:${id}`, label: texto })),
      ];
    default:
      return [vacia('Toca Repartidor, Proveedor o Motivo')];
  }
}

/**
 * Characters of a supplier summary, its opening words included: «Pago a proveedor: » takes 18 and
 * leaves 102 for the name.
 */
const MAX_RESUMEN = 120;

type CamposDeDestino = Pick<
  NuevaApertura,
  'proveedor_id' | 'proveedor_nombre' | 'repartidor_id' | 'guardar_motivo'
> & { concepto?: string };

/** The target as the server takes it, and in words. */
export function destinoMovimientoACampos(
  destino: Destino,
  { tipo, proveedores, motivos }: Pick<ListasDeDestinos, 'proveedores' | 'motivos'> & { tipo: TipoApertura },
): { campos: CamposDeDestino; resumen: string } {
  const entra = tipo === 'entrada';
  const texto = destino.texto.trim();
  // The cut touches the summary alone; a new supplier's name travels whole in its field.
  const deProveedor = (nombre: string) =>
    `${entra ? 'Entrada de proveedor' : 'Pago a proveedor'}: ${nombre}`.slice(0, MAX_RESUMEN);

  // The two typed values carry no id, so they are settled before the prefixes are read.
  if (destino.valor === 'nuevo') return { campos: { proveedor_nombre: texto }, resumen: deProveedor(texto) };
  if (destino.valor === 'otro') return { campos: { concepto: texto, guardar_motivo: true }, resumen: texto };

  const proveedor = idTras('p:', destino.valor);
  if (proveedor !== null) {
    // The list serves just for the words: a supplier that is not in it leaves the name blank,
    // while the id still travels.
    const nombre = proveedores.find(({ id }) => id === proveedor)?.nombre ?? '';
    return { campos: { proveedor_id: proveedor }, resumen: deProveedor(nombre) };
  }
  const repartidor = repartidorDeDestino(destino);
  if (repartidor !== null) {
    // The same driver reads as handing money in or being paid, depending on the direction of the
    // movement.
    const concepto = entra ? 'Entrega de efectivo de repartidor' : 'Pago a repartidor';
    return { campos: { repartidor_id: repartidor, concepto }, resumen: concepto };
  }
  // A saved reason travels as its text, not its id. An empty value ends here too and gives an
  // empty concept, so destinoCompleto has to be asked beforehand.
  const motivo = motivos.find(({ id }) => id === motivoDeDestino(destino))?.texto ?? '';
  return { campos: { concepto: motivo }, resumen: motivo };
}

/** Cents. From here on a company or a professional may not be paid in cash. */
const LIMITE_EFECTIVO = 100_000;

export const LEY_DEL_EFECTIVO =
  'Con una empresa o profesional no se puede pagar en efectivo 1.000 € o más (Ley 7/2012): paga por el banco.';

export const PAGO_A_EMPRESA = {
  titulo: 'Pago en efectivo a una empresa',
  texto:
    'La ley no permite pagar en efectivo 1.000 € o más a una empresa o profesional (tampoco en varios pagos). ¿Anotar esta salida de todos modos?',
  seguir: 'Anotar de todos modos',
};

/**
 * An amount not yet readable counts as 0 and gives no warning. The type of movement is not looked
 * at, so a caller that means payments alone has to test it as well.
 */
export const avisoEfectivoProveedor = (destino: Destino, importe: number | null): boolean =>
  esDestinoProveedor(destino) && (importe ?? 0) >= LIMITE_EFECTIVO;

interface PartesDelEfectivo {
  fondoInicial?: number | null;
  ventasEfectivo?: number | null;
  totalEntradas?: number | null;
  totalSalidas?: number | null;
}

/**
 * Cents that should be in the drawer, with missing parts as 0. Money taken out is passed as a
 * positive number: 10000 + 25000 + 2000 − 3550 gives 33450.
 */
export const efectivoEsperado = (partes: PartesDelEfectivo): number =>
  (partes.fondoInicial ?? 0) +
  (partes.ventasEfectivo ?? 0) +
  (partes.totalEntradas ?? 0) -
  (partes.totalSalidas ?? 0);

/** A drawer opening as the log shows it. */
export function textoMovimientoCaja({
  origen,
  tipo,
  importe,
}: Pick<AperturaCajon, 'origen' | 'tipo' | 'importe'>): string {
  // Tested before the type, because a charge can come with «sin_movimiento» and would then read as
  // a mere opening, without its amount.
  if (origen === 'cobro') return `Cobro en efectivo · ${formatoEuros(importe)}`;
  const nombre = NOMBRES_MOVIMIENTO_CAJA[tipo] ?? tipo;
  if (tipo === 'sin_movimiento') return nombre;
  // The sign comes from the type, so the amount is expected without one.
  return `${nombre} · ${tipo === 'entrada' ? '+' : '−'}${formatoEuros(importe)}`;
}
