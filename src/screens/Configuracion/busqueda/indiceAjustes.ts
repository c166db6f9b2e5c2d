/*
 * Turns the tabs, groups and sections into a flat list of findable entries, and searches it by
 * beginnings of words. Each tab gives an entry for itself and then those of its blocks, made by
 * `deGrupo` or `deSeccion`. The index and the query pass through the same `normalizarAjuste`;
 * otherwise accents, case or signs would keep them from matching.
 */
import { clave, colapsar } from '../../../../comun/nombres.ts';
import type { OpcionApp } from '../../../utils/ajustes/opcionesApp.ts';
import type { GrupoDeAjustes } from '../esquema/tipos.ts';
import { type ClaveDeSeccion, contenidoDe, type PestanaDeAjustes } from '../pestanasAjustes.ts';
import { PALABRAS_GRUPOS_AJUSTES, SECCIONES_BUSQUEDA } from './palabras.ts';
import { ROTULOS_DE_SECCION } from './rotulos.ts';

interface Hallazgo {
  /** The title of the block that holds it. */
  seccion: string;
  titulo: string;
  /** The element to scroll to; empty for a whole tab. */
  ancla: string;
  /** Words that find it without being shown. */
  palabras: string;
}

export interface EntradaDeIndice extends Hallazgo {
  tabId: string;
  pestaña: string;
  palabrasN: string[];
  tituloN: string;
}

/** The entries in which every word of the query begins some word, best first. */
export function buscarAjustes(
  indice: readonly EntradaDeIndice[],
  consulta: string,
  limite = 12,
): EntradaDeIndice[] {
  // Splitting an empty text gives one empty word, which begins every word; unless dropped, a blank
  // query would match the whole index.
  const buscadas = normalizarAjuste(consulta).split(' ').filter(Boolean);
  if (buscadas.length === 0) return [];
  const abre = (palabras: string[]) => (buscada: string) =>
    palabras.some((palabra) => palabra.startsWith(buscada));
  // For «supervisores», the title «Supervisores (PIN)» scores 4 + 2 + 1 = 7, «Pestaña
  // Supervisores» 6 for lack of an anchor, and an entry that only stands in that tab 1.
  const puntos = ({ tituloN, ancla }: EntradaDeIndice) =>
    (buscadas.every((buscada) => tituloN.includes(buscada)) ? 4 : 0) +
    (buscadas.some(abre(tituloN.split(' '))) ? 2 : 0) +
    (ancla ? 1 : 0);
  // The first filter makes a new array, so sorting leaves the shared index alone; ties keep the
  // order of the tabs. Repeated titles in a tab go after sorting, to keep the best one, and before
  // the cut, so that they take no places.
  return indice
    .filter(({ palabrasN }) => buscadas.every(abre(palabrasN)))
    .sort((a, b) => puntos(b) - puntos(a))
    .filter(
      (una, i, todas) =>
        i === todas.findIndex((otra) => otra.tabId === una.tabId && otra.titulo === una.titulo),
    )
    .slice(0, limite);
}

export function construirIndiceAjustes(
  pestanas: readonly PestanaDeAjustes[],
  grupos: readonly GrupoDeAjustes[],
  opciones: readonly OpcionApp[] = [],
): EntradaDeIndice[] {
  return pestanas.flatMap((pestana) =>
    [
      { seccion: pestana.titulo, titulo: `Pestaña ${pestana.titulo}`, ancla: '', palabras: '' },
      ...contenidoDe(pestana).flatMap((bloque) =>
        'grupo' in bloque
          ? grupos.filter(({ id }) => id === bloque.grupo).flatMap((grupo) => deGrupo(grupo, bloque.final))
          : deSeccion(bloque.clave, opciones),
      ),
    ].map(({ titulo, seccion, ancla, palabras }) => ({
      titulo,
      seccion,
      ancla,
      palabras,
      tabId: pestana.id,
      pestaña: pestana.titulo,
      palabrasN: normalizarAjuste([titulo, seccion, pestana.titulo, palabras].join(' ')).split(' '),
      tituloN: normalizarAjuste(titulo),
    })),
  );
}

/**
 * These ids must match those of the drawn elements, since the highlight looks them up by id.
 */
export const anclaDeSeccion = (seccion: string): string => `ajuste-seccion-${seccion}`;
export const anclaDeGrupo = (grupo: string): string => `ajuste-grupo-${grupo}`;
export const anclaDeCampo = (campo: string): string => `ajuste-campo-${campo}`;

function deSeccion(id: ClaveDeSeccion, opciones: readonly OpcionApp[]): Hallazgo[] {
  const textos = SECCIONES_BUSQUEDA[id];
  if (!textos) return [];
  // `seccion` starts as the title and the spread replaces it where the texts bring their own, as
  // `conexion` does.
  const propio = {
    seccion: textos.titulo,
    ...textos,
    palabras: conRotulos(textos.palabras, id),
    ancla: anclaDeSeccion(id),
  };
  if (id !== 'personales') return [propio];
  // Each option of the app keeps the anchor and section of this block, so choosing one leads to
  // the block.
  return [
    propio,
    ...opciones.map(({ etiqueta, ayuda }) => ({ ...propio, titulo: etiqueta, palabras: ayuda })),
  ];
}

const deGrupo = ({ id, titulo, campos }: GrupoDeAjustes, final?: ClaveDeSeccion): Hallazgo[] => [
  {
    seccion: titulo,
    titulo,
    ancla: anclaDeGrupo(id),
    palabras: conRotulos(PALABRAS_GRUPOS_AJUSTES[id] ?? '', final),
  },
  ...campos.map((campo) => ({
    seccion: titulo,
    titulo: campo.label,
    ancla: anclaDeCampo(campo.clave),
    palabras: `${campo.ayuda ?? ''} ${campo.clave}`,
  })),
];

/**
 * `join` turns an undefined label into empty text.
 */
const conRotulos = (palabras: string, seccion?: ClaveDeSeccion): string =>
  [palabras, seccion && ROTULOS_DE_SECCION[seccion]].join(' ');

/**
 * Signs become spaces, so «Veri*Factu» counts as two words and `iva_porcentaje` can be found by
 * «porcentaje».
 */
const normalizarAjuste = (texto: string): string => colapsar(clave(texto).replace(/[^a-z0-9]/g, ' '));
