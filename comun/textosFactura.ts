// What the documents and the screens both say of an invoice.
import { pluralizar } from './textos.ts';
import type { EstadoFactura, FilaFactura, FormaPagoFactura, TipoFactura } from './tipos/factura.ts';

const FORMAS_DE_PAGO: Readonly<Record<FormaPagoFactura, string>> = {
  efectivo: 'Efectivo',
  tarjeta: 'Tarjeta',
  datafono: 'Datáfono',
  mixto: 'Efectivo y tarjeta',
  otro: 'Otro',
};

/** Empty for none, and for one that is not known. */
export const etiquetaFormaPago = (forma: FormaPagoFactura | null | undefined): string =>
  (forma && FORMAS_DE_PAGO[forma]) || '';

export const TIPOS_TEXTO: Readonly<Record<TipoFactura, string>> = {
  simplificada: 'Simplificada',
  completa: 'Completa',
  rectificativa: 'Rectificativa',
};

/** The heading of the document. */
export const TITULOS_DE_FACTURA: Readonly<Record<TipoFactura, string>> = {
  simplificada: 'FACTURA SIMPLIFICADA',
  completa: 'FACTURA',
  rectificativa: 'FACTURA RECTIFICATIVA',
};

/** What an invoice is, in one word: its state once it no longer counts, else its type. */
export function claseDeFactura({ estado, tipo }: { estado: EstadoFactura; tipo: TipoFactura }): string {
  if (estado === 'emitida') return TIPOS_TEXTO[tipo];
  return estado === 'anulada' ? 'Anulada' : 'Modificada';
}

/** A full invoice or the correction of one: it is made out to its customer, and only an edit changes that. */
export const esConDatos = ({ tipo, cliente_nif }: Pick<FilaFactura, 'tipo' | 'cliente_nif'>): boolean =>
  tipo === 'completa' || (tipo === 'rectificativa' && Boolean(cliente_nif));

/** "1,5": a quantity or a rate with all its decimals. */
export const conComa = (numero: number): string => String(numero).replace('.', ',');

export const cuantasFacturas = (n: number): string => pluralizar(n, 'factura', 'facturas');

/** Cancelled and replaced invoices add nothing. */
export const totalEnVigor = (facturas: readonly { estado: EstadoFactura; total: number }[]): number =>
  facturas.reduce((suma, { estado, total }) => (estado === 'emitida' ? suma + total : suma), 0);

export const nombreSeguro = (texto: string): string => texto.replace(/[^A-Za-z0-9._-]+/g, '_');

export const nombreDeExcel = ({ desde, hasta }: { desde?: string; hasta?: string }): string =>
  nombreSeguro(`facturas_${desde || hasta ? `${desde || 'inicio'}_a_${hasta || 'hoy'}` : 'todas'}.xlsx`);
