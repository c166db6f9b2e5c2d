/** What a JSON text holds; null when it is empty or damaged. */
export function leerJson<T = unknown>(texto: string | null | undefined): T | null {
  if (!texto) return null;
  try {
    return JSON.parse(texto) as T | null;
  } catch {
    return null;
  }
}

export type Registro = Record<string, unknown>;

/** A JSON object: neither a list nor null. */
export const esRegistro = (valor: unknown): valor is Registro =>
  typeof valor === 'object' && valor !== null && !Array.isArray(valor);

/** A field that should be an object; anything else reads as an empty one. */
export const registroDe = (valor: unknown): Registro => (esRegistro(valor) ? valor : {});

/** A replacer for `JSON.stringify`: the text no longer depends on the order in which the keys came. */
export const conClavesEnOrden = (_clave: string, valor: unknown): unknown =>
  esRegistro(valor) ? Object.fromEntries(Object.entries(valor).sort(([a], [b]) => (a < b ? -1 : 1))) : valor;

/** A field of an answer that should be a text; anything else reads as empty. */
export const textoDe = (valor: unknown): string => (typeof valor === 'string' ? valor : '');

/** The same for a field that may also be a number. */
export const textoSuelto = (valor: unknown): string =>
  typeof valor === 'number' ? String(valor) : textoDe(valor);
