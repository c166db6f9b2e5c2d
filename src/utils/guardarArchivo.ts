/** The browser reads the address some time after the click. */
const VIDA_MS = 60_000;

/** Saves a blob or a text in the downloads folder. */
export function guardarArchivo(
  nombre: string,
  contenido: Blob | string,
  tipo = 'text/csv;charset=utf-8',
): void {
  const href = URL.createObjectURL(
    typeof contenido === 'string' ? new Blob([contenido], { type: tipo }) : contenido,
  );
  Object.assign(document.createElement('a'), { href, download: nombre }).click();
  setTimeout(() => URL.revokeObjectURL(href), VIDA_MS);
}
