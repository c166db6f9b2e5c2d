// The eight characters that pair a terminal, however they were typed.

export const LARGO_CODIGO = 8;

export const limpiarCodigo = (texto: string): string => texto.toUpperCase().replace(/[^A-Z0-9]/g, '');

export function esCodigoTerminal(texto: string): boolean {
  const codigo = limpiarCodigo(texto);
  return /^[A-HJ-NP-Z2-9]{8}$/.test(codigo) && !/^[A-Z]{4}\d{4}$/.test(codigo);
}
