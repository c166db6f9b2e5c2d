// What every outside way of invoicing offers. A failure is always a rejection; one with status 400 is a fault
// of the settings, which trying again does not mend.
import type { LineaPedido, MetodoPago, PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import type { RegistroVerifactu } from '../../../comun/tipos/verifactu.ts';
import type { Base } from '../../db/sqlite.ts';

export interface Destinatario {
  nif: string;
  razonSocial: string;
  direccion: string;
}

export interface FacturaEntregada {
  referencia: string | null;
  urlPdf: string | null;
  /** Only from the provider, with the rates that it was given: they are kept together with the reference. */
  lineas?: LineaPedido[];
  /** Only on the direct path: the record is stored and signed, and still has to reach the agency. */
  registro?: RegistroVerifactu;
}

export interface Proveedor {
  submitInvoice(db: Base, pedido: PedidoCompleto, metodoPago: MetodoPago): Promise<FacturaEntregada>;
  submitInvoiceCompleta(
    db: Base,
    pedido: PedidoCompleto,
    destinatario: Destinatario,
  ): Promise<FacturaEntregada>;
}
