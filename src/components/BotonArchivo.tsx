import type { LucideIcon } from 'lucide-react';
import { type ReactNode, useRef } from 'react';
import { Boton } from './Boton.tsx';

interface PropsDeArchivo {
  accept: string;
  icono: LucideIcon;
  trabajando?: boolean;
  disabled?: boolean;
  alElegir(archivo: File): unknown;
  children: ReactNode;
}

/** A button of a finger's size in place of the browser's file field. */
export function BotonArchivo({ accept, alElegir, ...boton }: PropsDeArchivo) {
  const campo = useRef<HTMLInputElement>(null);
  return (
    <>
      <Boton {...boton} onClick={() => campo.current?.click()} />
      <input
        ref={campo}
        type="file"
        hidden
        accept={accept}
        onChange={({ target }) => {
          const archivo = target.files?.[0];
          // Emptied, so that the same file can be mended and chosen again.
          target.value = '';
          if (archivo) alElegir(archivo);
        }}
      />
    </>
  );
}
