// The tills: cash movements, open periods, close-outs and the views of the till screen.
export * from './cierresCaja.ts';
export * from './diaCaja.ts';
export * from './movimientosCaja.ts';
export * from './periodosCaja.ts';
export * from './saldosCaja.ts';
