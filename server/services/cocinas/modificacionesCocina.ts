// How the kitchen reads the note of a line: choices between parentheses, «-» for what goes out and «+» for
// what comes on top, each on a row of its own.
import { esParteExtra, sinImporte } from '../../../comun/extras.ts';
import { clave, colapsar } from '../../../comun/nombres.ts';
import { esParteSin, partesDeNota } from '../../../comun/notas.ts';

interface Modificacion {
  texto: string;
  /** Blanks before it: more when it belongs to the choice above it. */
  sangria: number;
}

interface Parte {
  texto: string;
  tipo: 'eleccion' | 'quitado' | 'extra';
  /** Its name says what it is, also when it holds the word «extra». */
  talCual?: boolean;
}

const SANGRIA = 3;
const SANGRIA_DE_OPCION = 5;

const MITAD = /^(?:1\/2|½|mitad)\s+\S/i;
const QUITADO_DE_OPCION = /^(.*\S)\s*\(([^()]*)\)$/;
/** Chosen in a step of one half; what concerns the whole pizza is written in lower case. */
const DE_SU_MITAD = /^[A-ZÁÉÍÓÚÑ]/;

/**
 * Positions of the parts chosen in an extras step, which always get their «+», and of those chosen in any other,
 * which get none by their name.
 */
export function modificacionesDeCocina(
  notas: string | null,
  partesExtra: readonly number[] = [],
  partesElegidas: readonly number[] = [],
): Modificacion[] {
  const partes = partesDeNota(notas).map((escrita, i): Parte => {
    const texto = colapsar(escrita);
    return partesElegidas.includes(i) && !/^(?:[+-]|sin\s)/i.test(texto)
      ? { texto, tipo: 'eleccion', talCual: true }
      : leerParte(texto, partesExtra.includes(i));
  });
  const elecciones = partes.filter(({ tipo }) => tipo === 'eleccion');
  const colgados = new Map<Parte, Parte[]>();
  const sueltas = partes.flatMap((parte): Parte[] => {
    const [, quitado = '', opcion = ''] =
      (parte.tipo === 'quitado' && QUITADO_DE_OPCION.exec(parte.texto)) || [];
    if (!quitado) return [parte];
    const duena = elecciones.find(({ texto }) => clave(sinImporte(texto)) === clave(opcion));
    if (!duena) return [{ ...parte, texto: `${quitado} - ${opcion}` }];
    colgados.set(duena, [...(colgados.get(duena) ?? []), { ...parte, texto: quitado }]);
    return [];
  });
  const escribir = (parte: Parte, sangria: number): Modificacion[] => [
    { texto: redactar(parte), sangria },
    ...(colgados.get(parte) ?? []).map((suyo) => ({ texto: redactar(suyo), sangria: SANGRIA_DE_OPCION })),
  ];
  const primeraMitad = sueltas.findIndex(({ texto }) => MITAD.test(texto));
  if (primeraMitad < 0) {
    return (['eleccion', 'quitado', 'extra'] as const).flatMap((tipo) =>
      sueltas.filter((parte) => parte.tipo === tipo).flatMap((parte) => escribir(parte, SANGRIA)),
    );
  }
  return sueltas.flatMap((parte, i) => {
    const { texto, tipo } = parte;
    const deMitad =
      i > primeraMitad && !MITAD.test(texto) && (tipo === 'eleccion' || DE_SU_MITAD.test(texto));
    return escribir(parte, deMitad ? SANGRIA_DE_OPCION : SANGRIA);
  });
}

function leerParte(texto: string, deExtras: boolean): Parte {
  if (esParteSin(texto)) return { texto, tipo: 'quitado' };
  if (esParteExtra(texto)) return { texto, tipo: 'extra' };
  return { texto: deExtras && !signoCocina(texto) ? `+ ${texto}` : texto, tipo: 'eleccion' };
}

function redactar({ texto, tipo, talCual }: Parte): string {
  const limpio = colapsar(sinImporte(texto).replace(/[()]/g, ' '));
  return (!talCual && signoCocina(limpio)) || `(${tipo === 'eleccion' ? limpio : limpio.toUpperCase()})`;
}

/** «Extra de queso» gives «+ QUESO», «sin cebolla» «- CEBOLLA»; null for what is written whole. */
function signoCocina(texto: string): string | null {
  if (/^sin\s+gluten(?![\p{L}\p{N}])|^sin\s(?:.*\s)?extra$/iu.test(texto)) return null;
  const [, veces = '', extra] = /^((?:doble|triple|\d+x)\s+)?extra\s+(?:de\s+)?(.+)$/i.exec(texto) ?? [];
  if (extra) return `+ ${veces}${extra}`.toUpperCase();
  const [, delante, unidades = ''] = /^(?:\+\s*)?([^\s+].*?)\s+extra(\s+x\d+)?$/i.exec(texto) ?? [];
  if (delante) return `+ ${delante}${unidades}`.toUpperCase();
  const [, quitado] = /^sin\s+(.+)$/i.exec(texto) ?? [];
  if (quitado) return `- ${quitado}`.toUpperCase();
  const [, signo, resto] = /^([+-])\s*(.+)$/.exec(texto) ?? [];
  return signo ? `${signo} ${resto}`.toUpperCase() : null;
}
