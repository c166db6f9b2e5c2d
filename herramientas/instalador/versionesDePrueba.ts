export const PRIMERA = '1.9.0';
export const NUEVA = '1.10.0';
/** It lacks a file. */
export const ROTA = '1.11.0';
/** Its installer is cut in half. */
export const CORTADA = '1.12.0';
