import { Download } from 'lucide-react';
import type { ComponentProps } from 'react';
import { mensajeDeError } from '../utils/errores.ts';
import { guardarArchivo } from '../utils/guardarArchivo.ts';
import { Boton } from './Boton.tsx';

interface PropsDeExportar extends Pick<ComponentProps<typeof Boton>, 'tono' | 'children'> {
  pedir(): Promise<File>;
  ponerError(texto: string): void;
}

/** Saves a file of the server's. Opened as an address, it would leave a blank window over the till. */
export function BotonExportar({ pedir, ponerError, ...boton }: PropsDeExportar) {
  async function exportar() {
    ponerError('');
    try {
      const archivo = await pedir();
      guardarArchivo(archivo.name, archivo);
    } catch (fallo) {
      ponerError(mensajeDeError(fallo));
    }
  }
  return <Boton icono={Download} ocupado="Exportando…" onClick={exportar} {...boton} />;
}
