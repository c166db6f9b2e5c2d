// ESC/POS commands for 80 mm printers, and the layout of fixed-width lines. A ticket is its fragments in a row.
import iconv from 'iconv-lite';

const ESC = 0x1b;
const GS = 0x1d;
const bandera = (activa: boolean): number => (activa ? 1 : 0);

export const iniciar = (): Buffer => Buffer.from([ESC, 0x40]);
/** CP850, the table that all text but the euro sign is printed in. */
export const seleccionarCodepage = (): Buffer => Buffer.from([ESC, 0x74, 2]);
export const centrar = (activo: boolean): Buffer => Buffer.from([ESC, 0x61, bandera(activo)]);
export const negrita = (activa: boolean): Buffer => Buffer.from([ESC, 0x45, bandera(activa)]);
/** Double width and height: half as many characters fit on a line. */
export const tamanoTexto = (grande: boolean): Buffer => Buffer.from([GS, 0x21, grande ? 0x11 : 0]);
export const fuenteB = (activa: boolean): Buffer => Buffer.from([ESC, 0x4d, bandera(activa)]);
export const avanzar = (lineas = 3): Buffer => Buffer.from([ESC, 0x64, lineas]);
/** 8 dots are 1 mm. */
export const avanzarPuntos = (puntos: number): Buffer =>
  Buffer.from([ESC, 0x4a, Math.min(Math.max(Math.round(puntos), 0), 255)]);
export const cortar = (): Buffer => Buffer.from([GS, 0x56, 0]);

/** Only CP858 has the euro sign, so the printer changes table for that one byte. */
const EURO = Buffer.from([ESC, 0x74, 19, 0xd5, ESC, 0x74, 2]);

/** Names and notes come from outside: a control character in them must never act as a command. */
const SIN_ORDENES = /[^\P{Cc}\t\n\r]/gu;

/** Signs that phones and word processors write by themselves and the printer's table lacks. */
const TIPOGRAFICOS: readonly [RegExp, string][] = [
  [/[\u2018-\u201B\u2032]/g, "'"],
  [/[\u201C-\u201F\u2033]/g, '"'],
  [/[\u2010-\u2015\u2212]/g, '-'],
  [/\u2026/g, '...'],
  [/\u2022/g, '·'],
  [/[\u2000-\u200A\u202F]/g, ' '],
];

const enLlano = (contenido: string): string =>
  TIPOGRAFICOS.reduce((escrito, [signo, llano]) => escrito.replace(signo, llano), contenido);

export function texto(contenido: string): Buffer {
  const trozos = enLlano(contenido)
    .replace(SIN_ORDENES, '')
    .split('€')
    .map((trozo) => iconv.encode(trozo, 'cp850'));
  return Buffer.concat(trozos.flatMap((trozo, i) => (i ? [EURO, trozo] : [trozo])));
}

/** The printer draws the code itself. `correccion`: 48 to 51 for L, M, Q and H. */
export function qr(datos: string, { tamano = 6, correccion = 49 } = {}): Buffer {
  const contenido = Buffer.from(datos, 'utf8');
  const funcion = (...parametros: number[]) => Buffer.from([GS, 0x28, 0x6b, ...parametros]);
  const largo = contenido.length + 3;
  return Buffer.concat([
    funcion(4, 0, 0x31, 0x41, 0x32, 0),
    funcion(3, 0, 0x31, 0x43, tamano),
    funcion(3, 0, 0x31, 0x45, correccion),
    funcion(largo & 0xff, largo >> 8, 0x31, 0x50, 0x30),
    contenido,
    funcion(3, 0, 0x31, 0x51, 0x30),
  ]);
}

/**
 * Wraps words; a parenthesised group stays whole while it fits on a line, since it is one modification of a
 * dish (unless `conGrupos` is off). `primera` starts the first line, `sangria` the others.
 */
export function envolver(
  contenido: string,
  ancho: number,
  { sangria = '', primera = '', conGrupos = true } = {},
): string[] {
  const hueco = ancho - Math.max(sangria.length, primera.length);
  const lineas: string[] = [];
  let abierta: string | null = null;
  const prefijo = () => (lineas.length ? sangria : primera);
  const cerrar = () => {
    if (abierta !== null) lineas.push(abierta);
    abierta = null;
  };
  const llano = enLlano(contenido);
  for (const pieza of conGrupos ? piezasDe(llano, hueco) : llano.split(/\s+/)) {
    let resto = pieza;
    while (resto.length > hueco) {
      cerrar();
      const inicio = prefijo();
      const cabe = ancho - inicio.length;
      lineas.push(inicio + resto.slice(0, cabe));
      resto = resto.slice(cabe);
    }
    if (!resto) continue;
    if (abierta !== null && `${abierta} ${resto}`.length > ancho) cerrar();
    abierta = abierta === null ? prefijo() + resto : `${abierta} ${resto}`;
  }
  cerrar();
  return lineas;
}

const piezasDe = (contenido: string, hueco: number): string[] =>
  (contenido.match(/\([^)]*\)|\S+/g) ?? []).flatMap((pieza) =>
    pieza.startsWith('(') && pieza.length > hueco ? pieza.split(/\s+/).filter(Boolean) : [pieza],
  );

/** One text at each edge; texts that do not fit keep one blank between them and run past the width. */
export const alinear = (izq: string, der: string, ancho: number): string =>
  izq + ' '.repeat(Math.max(1, ancho - izq.length - der.length)) + der;
