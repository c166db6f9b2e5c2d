interface Ventana {
  ancho: number;
  alto: number;
}

interface Rectangulo {
  left: number;
  top: number;
  bottom: number;
  width: number;
}

interface Sitio {
  left: number;
  width: number;
  maxHeight: number;
  /** One of the two: measured from the top, or from the bottom of the window. */
  top?: number;
  bottom?: number;
}

const HUECO = 12;
const MARGEN = 8;
const SEPARACION = 6;

/** Where the list of a selector opens: below its button when there is room, else on the roomier side. In pixels. */
export function colocarLista(
  boton: Rectangulo,
  { ancho, alto }: Ventana,
  rejilla: boolean,
  anchoMinimo = 0,
): Sitio {
  const debajo = alto - boton.bottom - HUECO;
  const encima = boton.top - HUECO;
  const abreDebajo = debajo >= Math.min(300, 0.45 * alto) || debajo >= encima;
  const width = Math.min(ancho - 2 * MARGEN, Math.max(boton.width, anchoMinimo || (rejilla ? 340 : 260)));
  return {
    left: Math.max(MARGEN, Math.min(boton.left, ancho - width - MARGEN)),
    width,
    maxHeight: Math.max(160, Math.min(0.7 * alto, abreDebajo ? debajo : encima)),
    ...(abreDebajo ? { top: boton.bottom + SEPARACION } : { bottom: alto - boton.top + SEPARACION }),
  };
}
