// What the A4 invoice and its ticket both say.
import { eurosTexto } from '../../../../comun/dinero.ts';
import type { AjustesFactura, FacturaCompleta } from '../../../../comun/tipos/factura.ts';

export type Emisor = Pick<AjustesFactura, 'nombre' | 'nif' | 'direccion' | 'telefono' | 'email' | 'pie'>;

export const tituloDeFactura = ({ tipo }: FacturaCompleta): string =>
  ({ simplificada: 'FACTURA SIMPLIFICADA', rectificativa: 'FACTURA RECTIFICATIVA', completa: 'FACTURA' })[
    tipo
  ];

export interface AvisoDeFactura {
  texto: string;
  /** It says that the invoice no longer counts. */
  critico?: boolean;
}

export function avisosDeFactura(factura: FacturaCompleta): AvisoDeFactura[] {
  const { tipo, estado, motivo, rectifica_numero: anterior, importe_rectificado: diferencia } = factura;
  const avisos: AvisoDeFactura[] = [];
  if (tipo === 'rectificativa' && anterior) {
    // Cancelling puts its own reason in the place of the correction's.
    const porque = motivo && estado !== 'anulada' ? ` (${motivo})` : '';
    avisos.push({ texto: `Rectifica a la factura ${anterior}${porque}` });
    if (diferencia !== null) {
      avisos.push({
        texto: `Diferencia respecto a la original: ${diferencia > 0 ? '+' : ''}${eurosTexto(diferencia)}`,
      });
    }
  } else if (tipo === 'completa' && anterior) {
    avisos.push({ texto: `Sustituye a la factura simplificada ${anterior}` });
  }
  if (estado === 'modificada') {
    const texto = `MODIFICADA — sustituida por la factura ${factura.reemplazada_por_numero ?? ''}`;
    avisos.push({ texto: texto.trimEnd(), critico: true });
  }
  if (estado === 'anulada') avisos.push({ texto: motivo ? `ANULADA: ${motivo}` : 'ANULADA', critico: true });
  return avisos;
}

/** The bare name on a simplified invoice is no tax data. */
export const llevaCliente = ({ cliente_nif, cliente_nombre, tipo }: FacturaCompleta): boolean =>
  Boolean(cliente_nif || (tipo !== 'simplificada' && cliente_nombre));
