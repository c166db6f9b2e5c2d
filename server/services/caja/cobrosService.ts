// The split bill: an order paid in parts. Everything about it is imported from here.
export * from './cobrosQr.ts';
export * from './cuentaPedido.ts';
export * from './deshacerCobros.ts';
export * from './importesCobrados.ts';
export * from './registrarCobro.ts';
