// Changes to a sheet's steps. The list of groups and the order of all steps always change together.
import { centimosDeTexto, eurosSinSimbolo } from '../../../../comun/dinero.ts';
import { clave } from '../../../../comun/nombres.ts';
import { pluralizar } from '../../../../comun/textos.ts';
import {
  conContenido,
  type GrupoEnEditor,
  grupoVacio,
  opcionVacia,
} from '../../../utils/catalogo/editorCarta.ts';
import { clonarGrupo, eurosConPunto } from '../../../utils/catalogo/gruposEnEditor.ts';
import {
  moverPaso,
  ordenConGrupoNuevo,
  ordenPasos,
  ordenPorDefecto,
  ordenSinGrupo,
  secuenciaAOrden,
} from '../../../utils/catalogo/ordenPasos.ts';
import type { Ficha } from './ficha.ts';

export const secuenciaDe = ({ grupos, orden }: Ficha) => ordenPasos(grupos.length, orden);

/** In the default order it joins the other groups; in an order of the user's it comes last. */
export function conGrupoNuevo(ficha: Ficha): Partial<Ficha> {
  const nuevo = grupoVacio();
  const orden = ordenPorDefecto(ficha.grupos.length, ficha.orden) ? [] : ficha.orden;
  return { grupos: [...ficha.grupos, nuevo], orden, foco: nuevo._id };
}

export function conGrupoClonado(ficha: Ficha, indice: number): Partial<Ficha> {
  const copia = clonarGrupo(ficha.grupos, ficha.grupos[indice] as GrupoEnEditor);
  const orden = ordenConGrupoNuevo(secuenciaDe(ficha), indice);
  return { grupos: ficha.grupos.toSpliced(indice + 1, 0, copia), orden, foco: copia._id };
}

export const sinGrupo = (ficha: Ficha, indice: number): Partial<Ficha> => ({
  grupos: ficha.grupos.toSpliced(indice, 1),
  orden: ordenSinGrupo(secuenciaDe(ficha), indice),
});

/** `posicion` counts every step, also the fixed ones whose cards are not shown. */
export function conPasoMovido(ficha: Ficha, posicion: number, desplazamiento: number): Partial<Ficha> {
  const movido = moverPaso(secuenciaDe(ficha), posicion, desplazamiento);
  if (!movido) return {};
  return {
    grupos: movido.grupos.flatMap((i) => ficha.grupos[i] ?? []),
    orden: secuenciaAOrden(movido.secuencia),
  };
}

export const conGrupoCambiado = (
  { grupos }: Ficha,
  id: string,
  cambio: (grupo: GrupoEnEditor) => Partial<GrupoEnEditor>,
): Partial<Ficha> => ({
  grupos: grupos.map((grupo) => (grupo._id === id ? { ...grupo, ...cambio(grupo) } : grupo)),
});

/** Every ingredient that the group lacks, as an option of that cost, and what to tell the user. */
export function anadirIngredientesComoOpciones(
  { opciones }: GrupoEnEditor,
  ingredientes: readonly string[],
  costeEscrito: string,
): { mensaje: string; opciones: GrupoEnEditor['opciones'] } {
  const coste = centimosDeTexto(costeEscrito.trim() || '0', { min: 0 });
  if (coste === null) return { opciones, mensaje: 'Escribe un coste válido (por ejemplo 0,50).' };
  const presentes = new Set(opciones.map(({ texto }) => clave(texto)));
  const nuevas = ingredientes
    .filter((texto) => !presentes.has(clave(texto)))
    .map((texto) => ({ ...opcionVacia(), texto, suplemento: coste ? eurosConPunto(coste) : '' }));
  if (!nuevas.length) return { opciones, mensaje: 'Todos los ingredientes ya están en este paso.' };
  const cuantos = pluralizar(nuevas.length, 'ingrediente', 'ingredientes');
  return {
    opciones: [...opciones.filter(conContenido), ...nuevas],
    mensaje: `Añadidos ${cuantos} con ${coste ? `+${eurosSinSimbolo(coste)} €` : 'coste 0'}.`,
  };
}
