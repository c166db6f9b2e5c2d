// «Factura con datos» at the till. An own invoice beside the one that is issued outside would count the sale twice.
import { direccionEnUna } from '../../../comun/direccionFactura.ts';
import { validarNif } from '../../../comun/nif.ts';
import type { FacturaCompleta } from '../../../comun/tipos/factura.ts';
import type {
  CompletaRegistrada,
  FacturacionDeFuera,
  RegistroVerifactu,
} from '../../../comun/tipos/verifactu.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import {
  clienteFiscal,
  type DatosFiscales,
  emitirCompletaDePedido,
  guardarFichaCliente,
  pedidoCobrado,
} from '../facturacion/facturacionService.ts';
import { facturaEnDuda, SIN_CONFIRMAR } from './facturadoFuera.ts';
import { getFactura, proveedorDePedido, seFacturaAqui } from './facturaService.ts';
import { DirectAeatProvider, emitirRegistro } from './providers/DirectAeatProvider.ts';
import { completaDePedido, registroDePedido } from './registros.ts';

/** An own invoice, or on the direct path a record in the place of the order's ticket. */
export function emitirCompletaEnCaja(
  db: Base,
  pedidoId: number,
  datos: DatosFiscales,
  motivo?: string | null,
): FacturaCompleta | CompletaRegistrada {
  const pedido = pedidoCobrado(db, pedidoId);
  const fuera = facturacionDeFuera(db, pedidoId);
  if (!fuera) return emitirCompletaDePedido(db, pedidoId, datos, { motivo });
  if (fuera.impedimento) throw fallo(fuera.impedimento, 409);
  if (fuera.completa)
    throw fallo(`Este pedido ya tiene factura completa (${fuera.completa.numero_texto})`, 409);
  const cliente = clienteFiscal(datos);
  // The agency refuses any other tax id, and a record cannot be mended.
  const nif = validarNif(cliente.nif);
  if (!nif.valido) throw fallo(nif.motivo, 400);
  const direccion = direccionEnUna({
    cliente_direccion: cliente.direccion,
    cliente_cp: cliente.cp,
    cliente_localidad: cliente.localidad,
    cliente_provincia: cliente.provincia,
  });
  return transaccion(db, () => {
    guardarFichaCliente(db, cliente, pedido.cliente_id);
    return comoFactura(emitirRegistro(db, pedido, { nif: nif.nif, razonSocial: cliente.nombre, direccion }));
  });
}

/** Undefined for an order whose invoices are the own ones. */
export function facturacionDeFuera(db: Base, pedidoId: number): FacturacionDeFuera | undefined {
  if (seFacturaAqui(db, pedidoId)) return undefined;
  const registro = registroDePedido(db, pedidoId);
  const envio = getFactura(db, pedidoId);
  const completa = completaDePedido(db, pedidoId);
  const ticket = registro?.num_serie_factura ?? envio?.referencia_externa ?? null;
  // The provider's call only adds invoices: it cannot put one in the place of another.
  const delProveedor = proveedorDePedido(db, pedidoId) !== DirectAeatProvider;
  return {
    ticket,
    completa: completa ? comoFactura(completa) : null,
    impedimento: delProveedor ? impedimentoDelProveedor(db, pedidoId, ticket) : null,
  };
}

const impedimentoDelProveedor = (db: Base, pedidoId: number, ticket: string | null): string =>
  facturaEnDuda(db, pedidoId)
    ? SIN_CONFIRMAR
    : `Este pedido se factura en el proveedor de facturación${ticket ? ` (${ticket})` : ''}: su factura completa se hace allí o se pide desde la oficina.`;

const comoFactura = (registro: RegistroVerifactu): CompletaRegistrada => ({
  registro_id: registro.id,
  numero_texto: registro.num_serie_factura,
  cliente_nombre: registro.destinatario_nombre,
  cliente_nif: registro.destinatario_nif,
  total: registro.importe_total,
});
