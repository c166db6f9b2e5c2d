// The forms of the menu editor: its working copies, what it reads out of them, and its money texts.
import { esGrupoExtras as esTituloExtras } from '../../../comun/extras.ts';
import { clave, colapsar } from '../../../comun/nombres.ts';
import { enteroDeTexto } from '../../../comun/numeros.ts';
import { pluralizar } from '../../../comun/textos.ts';
import type { PasoFijo, TitulosPasos } from '../../../comun/tipos/producto.ts';
import { CLAVES, MAX_TITULO } from '../../../comun/titulosPasos.ts';
import { sinRepetidos } from '../sinRepetidos.ts';

export interface OpcionEnEditor {
  /** Only while the editor is open. */
  _id: string;
  /** Of an option that is already saved. */
  uid?: number;
  texto: string;
  /** Euros as typed; empty for none. */
  suplemento: string;
  producto_id: number | null;
  articulo: string | null;
  /** The article that the server found for the text as it was saved. */
  sugerido?: { texto: string; ref: string | null };
}

export interface GrupoEnEditor {
  _id: string;
  uid?: number;
  nombre: string;
  obligatorio: boolean;
  /** As typed. */
  max_selecciones: string;
  opciones: OpcionEnEditor[];
  /** Local ids of the earlier group and of its option that open this one. */
  soloSi: { grupoId: string; opcionId: string | null } | null;
}

let contador = 0;
export const idLocal = (): string => `p${++contador}`;

export const opcionVacia = (): OpcionEnEditor => ({
  _id: idLocal(),
  texto: '',
  suplemento: '',
  producto_id: null,
  articulo: null,
});

export const grupoVacio = (nombre = '', obligatorio = true, max_selecciones = '1'): GrupoEnEditor => ({
  _id: idLocal(),
  nombre,
  obligatorio,
  max_selecciones,
  opciones: [opcionVacia()],
  soloSi: null,
});

export const conContenido = ({ texto, producto_id }: OpcionEnEditor): boolean =>
  Boolean(texto.trim() || producto_id);

/** Groups without it are not saved. */
export const grupoConOpciones = ({ opciones }: GrupoEnEditor): boolean => opciones.some(conContenido);

/** How many options may be chosen: one where nothing is typed, null where it cannot be read. */
export const maximoDeTexto = (texto: string): number | null => enteroDeTexto(texto.trim() || '1', { min: 1 });

export function resumenGrupo({ obligatorio, opciones, max_selecciones }: GrupoEnEditor) {
  const maximo = maximoDeTexto(max_selecciones) ?? 1;
  return {
    obligatorio,
    opciones: opciones.filter(conContenido).length,
    hasta: maximo > 1 ? maximo : null,
  };
}

export const esGrupoExtras = ({ nombre }: { nombre: string }): boolean =>
  clave(nombre) === 'modificaciones' || esTituloExtras(nombre);

/** When a group is asked, in words; `rota` when that can never be. */
export function textoCondicion(
  grupos: readonly GrupoEnEditor[],
  grupo: GrupoEnEditor,
): { texto: string; rota: boolean } | null {
  const { soloSi } = grupo;
  if (!soloSi) return null;
  const anterior = grupos.find(({ _id }) => _id === soloSi.grupoId);
  const opcion = anterior?.opciones.find(({ _id }) => _id === soloSi.opcionId);
  if (!anterior || !opcion) return { texto: 'elige de qué paso depende', rota: true };
  return {
    texto: `solo si «${anterior.nombre.trim() || '…'}» = ${opcion.texto.trim() || '…'}`,
    rota: grupos.indexOf(anterior) >= grupos.indexOf(grupo),
  };
}

/** What is proposed for a group that becomes conditional; null without an earlier one. */
export function condicionInicial(grupos: readonly GrupoEnEditor[], indice: number): GrupoEnEditor['soloSi'] {
  const [primero] = grupos;
  return indice > 0 && primero ? { grupoId: primero._id, opcionId: primero.opciones[0]?._id ?? null } : null;
}

export const idsDePasos = (grupos: readonly GrupoEnEditor[]): string[] => [
  ...grupos.map(({ _id }) => _id),
  ...CLAVES,
];

/** A saved product opens with its steps folded. */
export const pasosPlegados = (esNuevo: boolean, grupos: readonly GrupoEnEditor[]): string[] =>
  esNuevo ? [] : idsDePasos(grupos);

type Titulos = Record<PasoFijo, string>;

export const titulosPasos = (titulos: TitulosPasos | null | undefined): Titulos => ({
  ingredientes: titulos?.ingredientes ?? '',
  extras: titulos?.extras ?? '',
  opciones: titulos?.opciones ?? '',
});

export const titulosAGuardar = (valores: Titulos): Partial<Titulos> =>
  Object.fromEntries(
    CLAVES.map((paso) => [paso, colapsar(valores[paso]).slice(0, MAX_TITULO)]).filter(([, titulo]) => titulo),
  );

/** The list with what was typed, separated by commas or semicolons; a name that is already there is left out. */
export const unirListas = (lista: readonly unknown[], texto: string): string[] =>
  sinRepetidos([...lista.map(String), ...texto.split(/[,;]/)]);

export const limpiarLista = (lista: readonly unknown[]): string[] =>
  lista.map((texto) => String(texto).trim()).filter(Boolean);

/** «1,5» for 150 cents; nothing for none or 0. */
export const eurosEditables = (centimos: number | null | undefined): string =>
  centimos ? String(centimos / 100).replace('.', ',') : '';

/** As `eurosEditables`, where 0 is a price of its own. */
export const eurosEditablesONulo = (centimos: number | null | undefined): string =>
  centimos === 0 ? '0' : eurosEditables(centimos);

export const textoProductos = (n: number): string => pluralizar(n, 'producto', 'productos');
