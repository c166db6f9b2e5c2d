// Tables by zone: the rules that the server and the screens share.

export interface Zona {
  clave: string;
  prefijo: string;
  titulo: string;
  defecto: number;
}

export const ZONAS: readonly Zona[] = [
  { clave: 'mesas_terraza', prefijo: 'T', titulo: 'Terraza', defecto: 10 },
  { clave: 'mesas_salon', prefijo: 'S', titulo: 'Salón', defecto: 20 },
  { clave: 'mesas_barra', prefijo: 'B', titulo: 'Barra', defecto: 6 },
];

export const CLAVES_ZONAS: readonly string[] = ZONAS.map((zona) => zona.clave);

/** "t 3" is "T3"; no table is an empty text. Any code is accepted, whether it belongs to a zone or not. */
export const normalizarMesa = (mesa: unknown): string =>
  mesa === null || mesa === undefined ? '' : String(mesa).replace(/\s/g, '').toUpperCase();

/** A whole number of 0 or more, or null when the text says anything else. */
export function leerCantidad(valor: unknown): number | null {
  const texto = valor === null || valor === undefined ? '' : String(valor).trim();
  const cantidad = Number(texto);
  return texto !== '' && Number.isInteger(cantidad) && cantidad >= 0 ? cantidad : null;
}

export interface ZonaConMesas extends Zona {
  cantidad: number;
  mesas: string[];
}

/** The zones that have tables, with their codes; `leer` gives the stored count of a zone's key. */
export const zonasDeConfig = (leer: (clave: string) => unknown): ZonaConMesas[] =>
  ZONAS.map((zona) => {
    const cantidad = leerCantidad(leer(zona.clave)) ?? zona.defecto;
    return {
      ...zona,
      cantidad,
      mesas: Array.from({ length: cantidad }, (_, i) => `${zona.prefijo}${i + 1}`),
    };
  }).filter((zona) => zona.cantidad > 0);
