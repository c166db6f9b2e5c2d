import { iconoDeNombre } from '../../utils/catalogo/iconosFamilia.ts';
import { iconosComida } from './iconosComida.tsx';

interface PropsDeIcono {
  /** Of the family: it chooses the drawing unless `icono` does. */
  nombre: string;
  icono?: string;
  /** As drawn on a screen whose rem is 18 pixels; it grows with the screen. */
  tamano?: number;
}

const PIXELES_POR_REM = 18;

/** Drawn for a tile; where they are small their lines need more body. */
const PEQUENO = 48;

export function IconoFamilia({ nombre, icono, tamano = 24 }: PropsDeIcono) {
  const lado = `${tamano / PIXELES_POR_REM}rem`;
  return (
    <svg
      width={lado}
      height={lado}
      viewBox="0 0 96 96"
      fill="none"
      stroke="currentColor"
      strokeWidth={tamano < PEQUENO ? 3.5 : 2.5}
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden
    >
      {iconosComida[icono ?? iconoDeNombre(nombre)] ?? iconosComida.cloche}
    </svg>
  );
}
