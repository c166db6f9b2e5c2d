// The customer's address as documents write it.

import { colapsar } from './nombres.ts';
import type { FilaFactura } from './tipos/factura.ts';

/**
 * Every field may be absent, so a partly filled invoice is accepted too.
 */
type ConDireccion = Partial<
  Pick<FilaFactura, 'cliente_direccion' | 'cliente_cp' | 'cliente_localidad' | 'cliente_provincia'>
>;

/** "28001 Madrid (Madrid)" */
function lineaDeLocalidad({ cliente_cp, cliente_localidad, cliente_provincia }: ConDireccion): string {
  const provincia = colapsar(cliente_provincia);
  // An empty province stays empty instead of becoming «()», and the filter keeps missing pieces
  // from leaving stray spaces.
  return [colapsar(cliente_cp), colapsar(cliente_localidad), provincia && `(${provincia})`]
    .filter(Boolean)
    .join(' ');
}

/**
 * Street first, then town; a blank one gives no line, so there are two at most.
 */
export const lineasDeDireccion = (factura: ConDireccion): string[] =>
  [colapsar(factura.cliente_direccion), lineaDeLocalidad(factura)].filter(Boolean);

export const direccionEnUna = (factura: ConDireccion): string => lineasDeDireccion(factura).join(', ');
