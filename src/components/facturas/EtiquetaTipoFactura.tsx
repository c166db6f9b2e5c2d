/*
 * Turns the class that `etiquetaFactura` gives an invoice into the tone of a badge, with its text
 * inside and its help as the title.
 */
import { type Etiquetable, etiquetaFactura } from '../../utils/facturas/textos.ts';
import { Insignia } from '../Insignia.tsx';

const TONOS = {
  anulada: 'mal',
  modificada: 'retenido',
  rectificativa: 'ojo',
  completa: 'acento',
  simplificada: undefined,
} as const;

export function EtiquetaTipoFactura({ factura }: { factura: Etiquetable }) {
  const { texto, clase, ayuda } = etiquetaFactura(factura);
  return (
    <Insignia tono={TONOS[clase]} title={ayuda}>
      {texto}
    </Insignia>
  );
}
