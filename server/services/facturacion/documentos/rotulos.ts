// What the A4 invoice and its ticket both say.
import { eurosTexto } from '../../../../comun/dinero.ts';
import type {
  AjustesFactura,
  DesgloseIva,
  FacturaCompleta,
  LineaFactura,
} from '../../../../comun/tipos/factura.ts';

export type Emisor = Pick<AjustesFactura, 'nombre' | 'nif' | 'direccion' | 'telefono' | 'email' | 'pie'>;

/** What a ticket tells of an invoice, which a record for the tax agency has too. */
export type FacturaEnTicket = Pick<
  FacturaCompleta,
  | 'tipo'
  | 'estado'
  | 'numero_texto'
  | 'fecha'
  | 'emitida_at'
  | 'pedido_id'
  | 'pedido_numero'
  | 'rectifica_numero'
  | 'cliente_nif'
  | 'cliente_nombre'
  | 'cliente_direccion'
  | 'total'
  | 'forma_pago'
> &
  Partial<
    Pick<
      FacturaCompleta,
      | 'cliente_cp'
      | 'cliente_localidad'
      | 'cliente_provincia'
      | 'reemplazada_por_numero'
      | 'motivo'
      | 'importe_rectificado'
      | 'total_original'
      | 'nota'
    >
  > & {
    lineas: Pick<LineaFactura, 'descripcion' | 'cantidad' | 'precio_unitario' | 'descuento' | 'total'>[];
    desglose: Omit<DesgloseIva, 'total'>[];
  };

export interface AvisoDeFactura {
  texto: string;
  /** It says that the invoice no longer counts. */
  critico?: boolean;
}

export function avisosDeFactura(factura: FacturaEnTicket): AvisoDeFactura[] {
  const {
    tipo,
    estado,
    motivo,
    rectifica_numero: anterior,
    importe_rectificado: diferencia = null,
  } = factura;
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

/** The note for the foot, unless one of the notices at the head already says the same. */
export const notaAlPie = (factura: FacturaEnTicket) =>
  avisosDeFactura(factura).some(({ texto }) => texto === factura.nota) ? null : factura.nota;

/** The bare name on a simplified invoice is no tax data. */
export const llevaCliente = ({ cliente_nif, cliente_nombre, tipo }: FacturaEnTicket): boolean =>
  Boolean(cliente_nif || (tipo !== 'simplificada' && cliente_nombre));
