// What is chosen of a product: touch by touch, and as the line that comes out of it.
import { MAX_VECES } from '../../../comun/extras.ts';
import { clave } from '../../../comun/nombres.ts';
import { partesDeNota } from '../../../comun/notas.ts';
import type { ExtraOfrecido } from '../../../comun/tipos/extras.ts';
import type { TipoInvitacion } from '../../../comun/tipos/pedido.ts';
import type { GrupoDeProducto, OpcionDeGrupo, ProductoCompleto } from '../../../comun/tipos/producto.ts';
import type { EleccionDeMenu, ExtraElegido } from '../pedido/pedidoEnCurso.ts';
import { sinRepetidos } from '../sinRepetidos.ts';
import { sinDeOpcionesElegidas, sinTextosDeOpciones, textoSinIngrediente } from './ingredientes.ts';
import {
  type Carrusel,
  calcularCarrusel,
  cuantasElegidas,
  type Elecciones,
  type Elegidas,
  gruposActivos,
  limpiarElecciones,
  opcionesElegidas,
  precioConOpciones,
} from './pasosCarrusel.ts';

/** The composition of a line that is being edited. */
export interface EleccionInicial {
  /**
   * One id per unit: an option taken three times appears three times.
   */
  ids: readonly number[];
  /**
   * The notes of the line in one text, which partesDeNota splits again.
   */
  nota: string;
  /**
   * No price is needed: extrasElegidos takes the supplement from the product.
   */
  extras: readonly Pick<ExtraElegido, 'texto' | 'veces'>[];
  invitacion?: TipoInvitacion | null | undefined;
}

/**
 * Written without capitals or accents because they are compared with the clave() of the step's
 * name: «Elige el tamaño» matches the second.
 */
const NOMBRES_PASO_TAMANO = ['tamano', 'elige el tamano'];

/** Touching an option: it leaves, takes the place of the only one allowed, or joins the others. */
export function tocarOpcion(
  producto: ProductoCompleto,
  grupo: GrupoDeProducto,
  opcion: OpcionDeGrupo,
  elegidas: Elegidas,
): Elegidas {
  // Works on a copy, so the map the caller holds stays as it was.
  const nuevas = new Map(elegidas);
  // The option leaves with all its units, even if it had three.
  if (nuevas.has(opcion.id)) nuevas.delete(opcion.id);
  else if (grupo.max_selecciones <= 1) {
    // Clearing the whole step first keeps it at one choice. In a step of several that is already
    // full, neither branch applies and the touch adds nothing.
    for (const { id } of grupo.opciones) nuevas.delete(id);
    nuevas.set(opcion.id, 1);
  } else if (cuantasElegidas(grupo, elegidas) < grupo.max_selecciones) nuevas.set(opcion.id, 1);
  // A change here can close a step that depended on the old choice. Without this pass, what was
  // chosen in the closed step would come back when it opened again.
  return limpiarElecciones(producto.grupos, nuevas);
}

/**
 * Adds or, with negative units, takes away units of one option.
 */
export function sumarOpcion(
  producto: ProductoCompleto,
  grupo: GrupoDeProducto,
  opcion: OpcionDeGrupo,
  unidades: number,
  elegidas: Elegidas,
): Elegidas {
  // The limit is on the units of the whole step, not of this option. It stops additions only, so a
  // full step can still be reduced.
  if (unidades > 0 && cuantasElegidas(grupo, elegidas) >= grupo.max_selecciones) return elegidas;
  const nuevas = new Map(elegidas);
  const cuantas = (elegidas.get(opcion.id) ?? 0) + unidades;
  if (cuantas > 0) nuevas.set(opcion.id, cuantas);
  else nuevas.delete(opcion.id);
  return limpiarElecciones(producto.grupos, nuevas);
}

/**
 * Changes how many times an extra is taken and returns a new map; the total is kept between 0 and
 * MAX_VECES.
 */
export function sumarExtra(
  veces: ReadonlyMap<string, number>,
  texto: string,
  cuantas: number,
): ReadonlyMap<string, number> {
  const nuevas = new Map(veces);
  const total = Math.min(MAX_VECES, Math.max(0, (veces.get(texto) ?? 0) + cuantas));
  // An extra at zero has no entry, which lets hayMarcado go by the size of the map.
  if (total) nuevas.set(texto, total);
  else nuevas.delete(texto);
  return nuevas;
}

export function alternar<T>(conjunto: ReadonlySet<T>, valor: T): Set<T> {
  const nuevo = new Set(conjunto);
  // Set.delete answers true when the value was there, so one call both removes it and tells
  // whether it must be added.
  if (!nuevo.delete(valor)) nuevo.add(valor);
  return nuevo;
}

/** «sin» and «extra» of one ingredient exclude each other. */
export function quitarIngrediente(
  elecciones: Elecciones,
  ingrediente: string,
  extra?: ExtraOfrecido,
): Elecciones {
  // A toggle: a second call takes the «sin» mark away again. The extra, if there is one, is
  // brought down in both cases, since subtracting MAX_VECES from a count within the limit gives 0.
  const marcadas = alternar(elecciones.marcadas, textoSinIngrediente(ingrediente));
  return {
    ...elecciones,
    marcadas,
    veces: extra ? sumarExtra(elecciones.veces, extra.texto, -MAX_VECES) : elecciones.veces,
  };
}

export function pedirExtraDeIngrediente(
  elecciones: Elecciones,
  ingrediente: string,
  extra: ExtraOfrecido,
): Elecciones {
  // Here the mark is deleted, not toggled, because repeated requests must not bring «sin» back.
  const marcadas = new Set(elecciones.marcadas);
  marcadas.delete(textoSinIngrediente(ingrediente));
  return { ...elecciones, marcadas, veces: sumarExtra(elecciones.veces, extra.texto, 1) };
}

/** Turns what is typed into options; a part that is already there, in any case, is left out. */
export function anadirLibres(elecciones: Elecciones): Elecciones {
  const partes = partesDeNota(elecciones.nota);
  // With nothing typed the same object is returned, not a copy.
  if (!partes.length) return elecciones;
  return { ...elecciones, libres: sinRepetidos([...elecciones.libres, ...partes]), nota: '' };
}

/**
 * Goes through what the product offers, not through the map: the order is the product's, and a
 * counted text it does not offer is left out.
 */
export const extrasElegidos = (
  extras: readonly ExtraOfrecido[],
  veces: ReadonlyMap<string, number>,
): ExtraElegido[] =>
  extras
    .map(({ texto, suplemento }) => ({ texto, veces: veces.get(texto) ?? 0, suplemento }))
    .filter((extra) => extra.veces > 0);

export const sinPropios = (producto: ProductoCompleto, marcadas: ReadonlySet<string>): string[] =>
  producto.ingredientes.map(textoSinIngrediente).filter((texto) => marcadas.has(texto));

/**
 * Ids repeat per unit while texts carry the count: three units of Alioli give its id three times
 * and the single text «Alioli x3». eleccionesDe relies on the repeated ids to count the units
 * back.
 */
const idsYTextos = (grupos: readonly GrupoDeProducto[], elegidas: Elegidas) => {
  const elegida = grupos.flatMap((grupo) => opcionesElegidas(grupo, elegidas));
  const cuantas = ({ id }: OpcionDeGrupo) => elegidas.get(id) ?? 1;
  return {
    ids: elegida.flatMap((opcion) => Array<number>(cuantas(opcion)).fill(opcion.id)),
    textos: elegida.map((opcion) =>
      cuantas(opcion) > 1 ? `${opcion.texto} x${cuantas(opcion)}` : opcion.texto,
    ),
  };
};

/** The line's composition. */
export function resultado(
  { producto, grupos, precio }: Carrusel,
  { elegidas, veces, marcadas, libres, nota }: Elecciones,
  invitacion?: TipoInvitacion | null,
): EleccionDeMenu {
  // The Set drops repeated notes and keeps the first place of each. A note still being typed is
  // included, so anadirLibres need not have run before. The invitacion key is absent, not null,
  // when there is none.
  return {
    ...idsYTextos(grupos, elegidas),
    precio,
    notas: [
      ...new Set([
        ...producto.opciones.filter((texto) => marcadas.has(texto)),
        ...sinPropios(producto, marcadas),
        ...sinDeOpcionesElegidas(grupos, new Set(elegidas.keys()), marcadas),
        ...libres,
        ...partesDeNota(nota),
      ]),
    ],
    extras: extrasElegidos(producto.extras_disponibles, veces),
    ...(invitacion && { invitacion }),
  };
}

interface SinCambios {
  elegidas: Elegidas;
  /** The size taken by itself. */
  tamano: string;
  /** The mandatory step that only the user can answer. */
  falta: GrupoDeProducto | undefined;
}

/** The product as it comes: only what its mandatory steps need. */
export function eleccionSinCambios(producto: ProductoCompleto, elegidas: Elegidas): SinCambios {
  // Filled step by step in the product's order, so a conditional step is judged by the answers
  // taken before it, not by all that the user has marked.
  const tomadas = new Map<number, number>();
  let tamano = '';
  for (const grupo of producto.grupos) {
    // Optional steps and those whose condition does not hold are passed over, and choices made in
    // them are not carried along.
    if (!grupo.obligatorio || !gruposActivos(producto.grupos, tomadas).includes(grupo)) continue;
    const yaElegidas = opcionesElegidas(grupo, elegidas);
    for (const { id } of yaElegidas) tomadas.set(id, elegidas.get(id) ?? 1);
    // An answer from the user settles the step, even one with a supplement.
    if (yaElegidas.length) continue;
    const gratis = grupo.opciones.filter(({ suplemento, agotada }) => !suplemento && !agotada);
    const [unica] = gratis;
    // Only a size step answers itself, and only with a single free option in stock. Normal at 0
    // beside Grande at 200 gives Normal; two free sizes give none.
    if (!NOMBRES_PASO_TAMANO.includes(clave(grupo.nombre)) || gratis.length !== 1 || !unica) {
      // Stops at the first open step; the ones after it have not been looked at, so the choices
      // returned are partial.
      return { elegidas: tomadas, tamano, falta: grupo };
    }
    tomadas.set(unica.id, 1);
    tamano = unica.texto;
  }
  return { elegidas: tomadas, tamano, falta: undefined };
}

/** Whoever has marked something wants it: the product as it comes would leave it out. */
export const hayMarcado = (
  { elegidas, veces, marcadas, libres, nota }: Elecciones,
  sinCambios: SinCambios,
): boolean =>
  veces.size > 0 ||
  marcadas.size > 0 ||
  libres.length > 0 ||
  nota.trim() !== '' ||
  [...elegidas.keys()].some((id) => !sinCambios.elegidas.has(id));

/**
 * The choices come from eleccionSinCambios and are complete only when its `falta` is undefined.
 */
export const resultadoSinCambios = (
  producto: ProductoCompleto,
  { elegidas }: SinCambios,
): EleccionDeMenu => ({
  ...idsYTextos(producto.grupos, elegidas),
  precio: precioConOpciones(producto, producto.grupos, elegidas),
  notas: [],
  extras: [],
});

/**
 * One shared object, also returned by eleccionesDe when there is no line. The functions here copy
 * its maps and sets before changing them, and others must do the same.
 */
export const SIN_ELECCIONES: Elecciones = {
  elegidas: new Map(),
  veces: new Map(),
  marcadas: new Set(),
  libres: [],
  nota: '',
};

/** Reads the composition of a line back: each part of its note is a known choice or one typed by hand. */
export function eleccionesDe(
  producto: ProductoCompleto,
  inicial: EleccionInicial | null | undefined,
): Elecciones {
  if (!inicial) return SIN_ELECCIONES;
  const cuentas = new Map<number, number>();
  // Ids 7, 7, 9 become 7 twice and 9 once.
  for (const id of inicial.ids) cuentas.set(id, (cuentas.get(id) ?? 0) + 1);
  const elegidas = limpiarElecciones(producto.grupos, cuentas);
  // The steps that apply depend on the choices, so these must be read first; only then is it known
  // which «sin» texts of options can occur.
  const { grupos } = calcularCarrusel(producto, { ...SIN_ELECCIONES, elegidas });
  const conocidas = new Set([
    ...producto.opciones,
    ...producto.ingredientes.map(textoSinIngrediente),
    ...sinTextosDeOpciones(grupos),
  ]);
  // Each part goes to exactly one side, by exact text: a known one is marked again, any other
  // becomes a free option. The note field starts empty, or the same words would be there twice.
  const partes = [...new Set(partesDeNota(inicial.nota))];
  return {
    elegidas,
    veces: new Map(inicial.extras.map(({ texto, veces }) => [texto, veces])),
    marcadas: new Set(partes.filter((parte) => conocidas.has(parte))),
    libres: partes.filter((parte) => !conocidas.has(parte)),
    nota: '',
  };
}
