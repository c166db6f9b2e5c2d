// When two names are the same name, whether typed, read from a file, said by a voice or sent by a screen.

export const MAX_TEXTO_INGREDIENTE = 60;

/** An object has no text of its own. */
const texto = (valor: unknown): string =>
  valor === undefined || typeof valor === 'object' ? '' : String(valor);

/** Runs of white space made one blank, ends trimmed. */
export const colapsar = (valor: unknown): string => texto(valor).replace(/\s+/g, ' ').trim();

/** Name key: two names are the same exactly when their keys are equal. «Champiñón» gives «champinon». */
export const clave = (valor: unknown): string =>
  colapsar(
    texto(valor)
      .normalize('NFD')
      .replace(/[\u0300-\u036f]/g, '')
      .toLowerCase(),
  );

/** «½», «1/2», «medio» and «media» as whole words of a name key are the same half. */
export const conMitades = (claveDada: string): string =>
  claveDada.replace(/(?<![\p{L}\p{N}_])(?:½|1\/2|medi[ao]s?)(?![\p{L}\p{N}_])/gu, 'mitad');

/**
 * Keys for option texts that people say or write, the strictest first: «½ Ración» is «½ ración» before it is
 * «1/2 ración» or «media ración», and that before it is «Ración». «Media ración» is never a whole one.
 */
export function clavesDeOpcion(valor: unknown): [exacta: string, conMitad: string, sinMitad: string] {
  const exacta = clave(valor);
  const conMitad = colapsar(conMitades(exacta).replace(/[^a-z0-9 ]+/g, ' '));
  return [exacta, conMitad, /^\W*medi[ao]s? /.test(exacta) ? conMitad : conMitad.replace(/^mitad /, '')];
}

/** An ingredient or extra never holds a comma: the note of a line separates its parts with commas. */
export const limpiarIngrediente = (valor: unknown): string =>
  colapsar(texto(valor).replace(/[,;\n\r]+/g, ' ')).slice(0, MAX_TEXTO_INGREDIENTE);

/** «Flan (copia 2)» is again a copy of «Flan». */
export const sinMarcaDeCopia = (nombre: string): string => nombre.replace(/\s*\(copia(?: \d+)?\)\s*$/i, '');

/** The first of «Flan (copia)», «Flan (copia 2)»… that is free. */
export function nombreDeCopia(base: string, ocupado: (nombre: string) => boolean): string {
  for (let copia = 1; ; copia++) {
    const nombre = copia === 1 ? `${base} (copia)` : `${base} (copia ${copia})`;
    if (!ocupado(nombre)) return nombre;
  }
}
