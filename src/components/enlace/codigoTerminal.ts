// The eight characters that pair a terminal, however they were typed.

export function esCodigoTerminal(texto: string): boolean {
  const codigo = texto.toUpperCase().replace(/[^A-Z0-9]/g, '');
  return /^[A-HJ-NP-Z2-9]{8}$/.test(codigo) && !/^[A-Z]{4}\d{4}$/.test(codigo);
}
