export const PRIMERA = '1.9.0';
export const NUEVA = '1.10.0';
/** It lacks a file. */
export const ROTA = '1.11.0';
