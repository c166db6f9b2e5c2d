// The record that the owner's office gets for a marked row. The same rows always give the same text, fields in
// the same order: that is how an unchanged record is told from a new version.
import type { Base } from '../../db/sqlite.ts';
import type { Registro } from '../../utils/json.ts';
import { accion, anulacion, cierre, descuento } from './registros/caja.ts';
import { factura } from './registros/factura.ts';
import { venta } from './registros/venta.ts';

/** In the order in which they are sent. */
export const TIPOS = ['ventas', 'facturas', 'cierres', 'anulaciones', 'descuentos'] as const;
export type TipoDeRegistro = (typeof TIPOS)[number];

export interface RegistroDeOficina {
  tipo: TipoDeRegistro;
  /** The same for every version of a row. */
  id: string;
  item: Registro;
}

/** What is known of a record's past, so that what it told of can be taken back. */
export interface PasadoDeRegistro {
  /** Its last stored version. */
  anterior?: Registro | null;
  /** The office has that sale, though no version may be stored here any more. */
  enviada?: boolean;
}

type Constructor = (db: Base, ref: string, pasado: PasadoDeRegistro) => Registro | null;

const POR_MARCA = new Map<string, [TipoDeRegistro, Constructor]>([
  ['venta', ['ventas', venta]],
  ['factura', ['facturas', factura]],
  ['cierre_caja', ['cierres', cierre]],
  ['anulacion', ['anulaciones', anulacion]],
  ['accion', ['anulaciones', accion]],
  ['descuento', ['descuentos', descuento]],
]);

/** The kinds of mark whose records are built from their past, with the type and the id of each. */
export const idConPasado = (marca: string, ref: string): [TipoDeRegistro, string] | null =>
  marca === 'venta' ? ['ventas', `T-${ref}`] : marca === 'descuento' ? ['descuentos', `D-${ref}`] : null;

/** It only reads and never waits, so an invoice comes without its PDF: that is `pdfDeRegistro`. */
export function construirRegistro(
  db: Base,
  marca: string,
  ref: string,
  pasado: PasadoDeRegistro = {},
): RegistroDeOficina | null {
  const [tipo, construir] = POR_MARCA.get(marca) ?? [];
  const item = construir?.(db, ref, pasado);
  return tipo && item ? { tipo, id: String(item.id), item } : null;
}
