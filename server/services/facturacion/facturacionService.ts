// The restaurant's own invoices. Everything that others do with them is imported from here.
export { historial, registrar } from './auditoria.ts';
export { clienteFiscal, type DatosFiscales, guardarFichaCliente } from './clienteFiscal.ts';
export { cambiosNormalizados, editar } from './editar.ts';
export { convertirEnCompleta, emitirCompletaDePedido, emitirDePedido, pedidoCobrado } from './emitir.ts';
export { formaDePago, lineasDePedido } from './pedidoEnFactura.ts';
export {
  cerradaPorCaja,
  facturasDePedido,
  guardarLineas,
  insertar,
  obtener,
  puedeEditarDirecto,
  reservarNumero,
  vigenteDePedido,
} from './registroFacturas.ts';
