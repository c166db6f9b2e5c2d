/** Each text once, whatever its case, as it first comes; blank ones are left out. */
export function sinRepetidos(textos: readonly string[]): string[] {
  const unicos = new Map<string, string>();
  for (const texto of textos.map((uno) => uno.trim())) {
    const clave = texto.toLowerCase();
    if (texto && !unicos.has(clave)) unicos.set(clave, texto);
  }
  return [...unicos.values()];
}
