import type { PdfPreparado } from '../../../comun/tipos/envioFacturas.ts';
import { guardarArchivo } from '../guardarArchivo.ts';

/** The desktop shell hands such a window to the system's mail or chat program. */
export const abrirMensaje = (enlace: string): void => void window.open(enlace, '_blank', 'noopener');

/** Saves the PDF on this device, and opens the message that it is to be attached to. */
export function entregarPdf({ nombre, pdf_base64, enlace }: PdfPreparado): void {
  const bytes = Uint8Array.from(atob(pdf_base64), (letra) => letra.charCodeAt(0));
  guardarArchivo(nombre, new Blob([bytes], { type: 'application/pdf' }));
  if (enlace) abrirMensaje(enlace);
}
