// What every outside way of invoicing offers. A failure is always a rejection; one with status 400 is a fault
// of the settings, which trying again does not mend.
import type { LineaPedido, MetodoPago, PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import type { RegistroVerifactu } from '../../../comun/tipos/verifactu.ts';
import type { Base } from '../../db/sqlite.ts';
import type { Fallo } from '../../utils/fallo.ts';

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

/**
 * How many tries have failed after one more. A fault of the settings counts once, however often it is met: no rest
 * follows, and whatever waits for them goes within a minute of their being complete.
 */
export const intentosTras = (error: unknown, intentos: number): number =>
  (error as Partial<Fallo>).status === 400 ? intentos || 1 : intentos + 1;
