// The restaurant's own invoices: what other areas do with them is imported from here.
export { historial } from './auditoria.ts';
export { clienteFiscal, type DatosFiscales, guardarFichaCliente } from './clienteFiscal.ts';
export { editar } from './editar.ts';
export { convertirEnCompleta, emitirCompletaDePedido, emitirDePedido, pedidoCobrado } from './emitir.ts';
export { formaDePago } from './pedidoEnFactura.ts';
export {
  cerradoHasta,
  exigirFactura,
  facturasDePedido,
  vigenteDePedido,
} from './registroFacturas.ts';
