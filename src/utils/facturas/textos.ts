// How the screens name an invoice and its parts.
import { fechaES } from '../../../comun/dias.ts';
import { formatoEurosAgrupado } from '../../../comun/dinero.ts';
import { claseDeFactura, etiquetaFormaPago } from '../../../comun/textosFactura.ts';
import { FORMAS_PAGO_FACTURA, type FormaPagoFactura } from '../../../comun/tipos/factura.ts';
import type { FacturaDeLista } from '../../../comun/tipos/listasFacturas.ts';
import { fechaIso, fechaServidor, horaDeServidor } from '../fechas.ts';

export type Etiquetable = Pick<
  FacturaDeLista,
  'estado' | 'tipo' | 'rectifica_numero' | 'reemplazada_por_numero'
>;

export function etiquetaFactura(factura: Etiquetable) {
  const { estado, tipo, rectifica_numero: anterior, reemplazada_por_numero: sustituta } = factura;
  // The type counts only for an issued invoice; in any other state the state itself picks the help
  // text.
  const clase = estado === 'emitida' ? tipo : estado;
  // All five texts are built on each call before one is picked, so the numbers that may be missing
  // need their fallbacks: without reemplazada_por_numero the text reads "Sustituida por otra
  // factura".
  const ayuda = {
    anulada: 'Anulada: conserva su número, vale 0 €',
    modificada: `Sustituida por ${sustituta ? `la ${sustituta}` : 'otra factura'}`,
    rectificativa: `Factura que corrige a ${anterior ? `la ${anterior}` : 'otra'}`,
    completa: 'Factura con los datos del cliente',
    simplificada: 'Factura simplificada (el ticket)',
  }[clase];
  return { texto: claseDeFactura(factura), clase, ayuda };
}

/**
 * Built once, when the module loads, in the order of FORMAS_PAGO_FACTURA.
 */
export const FORMAS_PAGO = FORMAS_PAGO_FACTURA.map((value) => ({ value, label: etiquetaFormaPago(value) }));

/**
 * An empty label falls through to the raw value, and an empty or missing value to the dash, so a
 * form without a label still shows something.
 */
export const nombreFormaPago = (forma: FormaPagoFactura | null | undefined): string =>
  etiquetaFormaPago(forma) || forma || '—';

/** "29/10/2026 21:05" of a server time. */
export const fechaHoraFactura = (instante: string): string =>
  `${fechaES(fechaIso(fechaServidor(instante)))} ${horaDeServidor(instante)}`;

/** " (+1,50 €)", " (-1,50 €)", or nothing for no difference. */
export const textoDiferencia = (centimos: number | null): string =>
  centimos ? ` (${centimos > 0 ? '+' : ''}${formatoEurosAgrupado(centimos)})` : '';
