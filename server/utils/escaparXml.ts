/** A text as XML and HTML hold it, inside an attribute too. */
export const escaparXml = (texto: string): string =>
  texto.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;').replaceAll('"', '&quot;');
