/** What a JSON text holds; null when it is empty or damaged. */
export function leerJson<T = unknown>(texto: string | null | undefined): T | null {
  if (!texto) return null;
  try {
    return JSON.parse(texto) as T | null;
  } catch {
    return null;
  }
}
