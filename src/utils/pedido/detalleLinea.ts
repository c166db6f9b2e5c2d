// What a line shows under its product: its choices, halves, extras, removals and notes, in groups.
import { textoExtra } from '../../../comun/extras.ts';
import { esParteSin, partesDeNota } from '../../../comun/notas.ts';
import type { LineaEnCurso } from './pedidoEnCurso.ts';

interface GrupoDeDetalle {
  tipo: 'opciones' | 'mitad' | 'extras' | 'sin' | 'nota';
  textos: string[];
}

/**
 * A word must follow the mark: "1/2 Barbacoa" and "Mitad Carbonara" open a half, a bare "mitad"
 * does not.
 */
const MITAD = /^(1\/2|½|mitad)\s+\S/i;

export function gruposDeDetalle({ menu, nota }: Pick<LineaEnCurso, 'menu' | 'nota'>): GrupoDeDetalle[] {
  // This first group takes the choices made before any half, and guarantees that `at(-1)` finds
  // one to push into.
  const opciones: GrupoDeDetalle[] = [{ tipo: 'opciones', textos: [] }];
  for (const texto of menu?.textos ?? []) {
    // Each half takes the choices that follow it.
    if (MITAD.test(texto)) opciones.push({ tipo: 'mitad', textos: [texto] });
    else opciones.at(-1)?.textos.push(texto);
  }
  const partes = partesDeNota(nota);
  const grupos: GrupoDeDetalle[] = [
    ...opciones,
    { tipo: 'extras', textos: (menu?.extras ?? []).map(textoExtra) },
    { tipo: 'sin', textos: partes.filter(esParteSin) },
    { tipo: 'nota', textos: partes.filter((parte) => !esParteSin(parte)) },
  ];
  // Groups without texts go last of all, including the initial one when the choices start with a
  // half.
  return grupos.filter(({ textos }) => textos.length > 0);
}

/**
 * Only extras get the plus sign, one for each text.
 */
export const textoDeGrupo = ({ tipo, textos }: GrupoDeDetalle): string =>
  textos.map((texto) => (tipo === 'extras' ? `+ ${texto}` : texto)).join(' · ');
