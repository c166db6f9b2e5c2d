// The choices of one product on their way to an order line: what is asked, in which steps, and what it costs.
import { formatoEurosConSigno } from '../../comun/dinero.ts';
import { esGrupoExtras, MAX_VECES } from '../../comun/extras.ts';
import { clave } from '../../comun/nombres.ts';
import { partesDeNota } from '../../comun/notas.ts';
import { pasosActivos } from '../../comun/pasos.ts';
import type { ExtraOfrecido } from '../../comun/tipos/extras.ts';
import type { TipoInvitacion } from '../../comun/tipos/pedido.ts';
import type {
  GrupoDeProducto,
  OpcionDeGrupo,
  PasoFijo,
  ProductoCompleto,
} from '../../comun/tipos/producto.ts';
import { ordenarPasos } from '../../comun/titulosPasos.ts';
import { sinDeOpcionesElegidas, sinTextosDeOpciones, textoSinIngrediente } from './ingredientes.ts';
import type { EleccionDeMenu, ExtraElegido } from './pedidoEnCurso.ts';

/** Chosen option ids and how many of each. */
export type Elegidas = ReadonlyMap<number, number>;

export interface Elecciones {
  /**
   * Holds no entries with 0 units: being in the map is what counts as chosen.
   */
  elegidas: Elegidas;
  /** Paid extras by text. */
  veces: ReadonlyMap<string, number>;
  /** Removals and simple options that are switched on. */
  marcadas: ReadonlySet<string>;
  /** Options typed by hand. */
  libres: readonly string[];
  /** What is being typed. */
  nota: string;
}

/** The composition of a line that is being edited. */
export interface EleccionInicial {
  /**
   * An id is repeated for each unit, so [12, 12, 15] means two of 12 and one of 15.
   */
  ids: readonly number[];
  /**
   * All notes of the line together: removals, simple options and what was typed; eleccionesDe
   * sorts them out again.
   */
  nota: string;
  extras: readonly Pick<ExtraElegido, 'texto' | 'veces'>[];
  invitacion?: TipoInvitacion | null | undefined;
}

export interface Paso {
  tipo: 'grupo' | PasoFijo | 'resumen';
  titulo: string;
  ayuda: string;
  /**
   * Set on steps of type «grupo» and absent from the fixed ones and the summary.
   */
  grupo?: GrupoDeProducto;
}

/** Default titles and help of the steps that any product may have. */
export const TITULOS_PASOS_FIJOS: Readonly<Record<PasoFijo | 'resumen', { titulo: string; ayuda: string }>> =
  {
    ingredientes: {
      titulo: 'Ingredientes',
      ayuda: 'Quita lo que no quieras (gratis) o pide extra de lo que sí',
    },
    extras: {
      titulo: 'Añadir extra',
      ayuda: 'Cosas que no lleva, con suplemento; toca otra vez para repetirlas',
    },
    opciones: { titulo: '¿Algo más?', ayuda: 'Opciones del producto, sin coste; puedes escribir otra' },
    resumen: { titulo: 'Resumen', ayuda: 'Revisa el pedido y añádelo' },
  };

/**
 * Compared with the result of clave(), so a name added here has to be written in the form that
 * clave() returns.
 */
const NOMBRES_PASO_TAMANO = ['tamano', 'elige el tamano'];

export const tieneOpciones = (producto: ProductoCompleto): boolean =>
  Boolean(
    producto.grupos.length ||
      producto.extras_disponibles.length ||
      producto.ingredientes.length ||
      producto.opciones.length,
  );

/** «+1,50 €», «−0,50 €»; nothing for 0. */
export const suplementoConSigno = (centimos: number): string =>
  centimos ? formatoEurosConSigno(centimos).replace('-', '−') : '';

export function ayudaGrupo({ obligatorio, max_selecciones: maximo }: GrupoDeProducto): string {
  // The wording changes with the maximum: a mandatory step with a maximum of 3 reads «Elige hasta
  // 3», and with 1 «Elige una».
  if (maximo > 1) return obligatorio ? `Elige hasta ${maximo}` : `Opcional, hasta ${maximo}`;
  return obligatorio ? 'Elige una' : 'Opcional';
}

/**
 * Keeps the order of the step's own options, whatever the order in which they were touched.
 */
export const opcionesElegidas = (grupo: GrupoDeProducto, elegidas: Elegidas): OpcionDeGrupo[] =>
  grupo.opciones.filter(({ id }) => elegidas.has(id));

/** Units chosen in a step. */
export const cuantasElegidas = (grupo: GrupoDeProducto, elegidas: Elegidas): number =>
  grupo.opciones.reduce((suma, { id }) => suma + (elegidas.get(id) ?? 0), 0);

function gruposActivos(grupos: readonly GrupoDeProducto[], elegidas: Elegidas): GrupoDeProducto[] {
  // Conditions are met by the texts of the chosen options, not by their ids. The flags come back
  // by position, one for each step.
  const activos = pasosActivos(
    grupos,
    (grupo) => opcionesElegidas(grupo, elegidas).map(({ texto }) => texto),
    false,
  );
  return grupos.filter((_, i) => activos[i]);
}

/** Drops what was chosen in steps that no longer apply; dropping it may close further steps. */
export function limpiarElecciones(grupos: readonly GrupoDeProducto[], elegidas: Elegidas): Elegidas {
  const validas = new Set(
    gruposActivos(grupos, elegidas).flatMap(({ opciones }) => opciones.map(({ id }) => id)),
  );
  const limpias = new Map([...elegidas].filter(([id]) => validas.has(id)));
  // A smaller map may have lost the answer that kept another step open, so it is checked again;
  // each round drops at least one id, which makes it end. With nothing to drop, the map passed in
  // is returned and not a copy.
  return limpias.size === elegidas.size ? elegidas : limpiarElecciones(grupos, limpias);
}

export interface Carrusel {
  producto: ProductoCompleto;
  /** The steps that apply, nested ones included. */
  grupos: GrupoDeProducto[];
  /**
   * In the order they are shown; nested steps are missing here, since they are asked inside their
   * parent.
   */
  pasos: Paso[];
  /** Mandatory steps without an answer. */
  faltan: GrupoDeProducto[];
  /** Extras that are one of the product's own ingredients, by name key. */
  extrasDeIngrediente: ReadonlyMap<string, ExtraOfrecido>;
  /**
   * These make up the «extras» step; the ones in extrasDeIngrediente do not open it.
   */
  otrosExtras: ExtraOfrecido[];
  /** Cents of one unit. */
  precio: number;
}

/** All that follows from the product and what is chosen so far. */
export function calcularCarrusel(producto: ProductoCompleto, elecciones: Elecciones): Carrusel {
  const { elegidas, veces } = elecciones;
  // An optional step of extras disappears when the product has paid extras, and a mandatory one
  // stays. Price, missing steps and the line's ids all use this filtered list, so an option left
  // in a hidden step neither costs nor travels.
  const grupos = gruposActivos(producto.grupos, elegidas).filter(
    // Its options are offered as paid extras instead.
    ({ nombre, obligatorio }) => obligatorio || !producto.extras_disponibles.length || !esGrupoExtras(nombre),
  );
  const propios = new Set(producto.ingredientes.map(clave));
  // Both conditions are needed: an extra marked as an ingredient that this product does not
  // contain belongs with the others.
  const esPropio = ({ texto, ingrediente }: ExtraOfrecido) =>
    ingrediente === true && propios.has(clave(texto));
  const otrosExtras = producto.extras_disponibles.filter((extra) => !esPropio(extra));
  return {
    producto,
    grupos,
    pasos: pasosDe(producto, grupos, otrosExtras),
    faltan: grupos.filter((grupo) => grupo.obligatorio && !cuantasElegidas(grupo, elegidas)),
    extrasDeIngrediente: new Map(
      producto.extras_disponibles.filter(esPropio).map((extra) => [clave(extra.texto), extra]),
    ),
    otrosExtras,
    precio:
      precioConOpciones(producto, grupos, elegidas) +
      producto.extras_disponibles.reduce(
        (suma, { texto, suplemento }) => suma + suplemento * (veces.get(texto) ?? 0),
        0,
      ),
  };
}

/**
 * Adds each supplement times its units to the base price: 850 with two units of 150 gives 1150.
 * Options outside the steps passed in add nothing.
 */
const precioConOpciones = (
  producto: ProductoCompleto,
  grupos: readonly GrupoDeProducto[],
  elegidas: Elegidas,
): number =>
  grupos
    .flatMap(({ opciones }) => opciones)
    .reduce((suma, { id, suplemento }) => suma + suplemento * (elegidas.get(id) ?? 0), producto.precio);

function pasosDe(
  producto: ProductoCompleto,
  grupos: readonly GrupoDeProducto[],
  otrosExtras: readonly ExtraOfrecido[],
): Paso[] {
  const existe: Record<PasoFijo, boolean> = {
    ingredientes: producto.ingredientes.length > 0,
    extras: otrosExtras.length > 0,
    opciones: producto.opciones.length > 0,
  };
  // The order mixes fixed steps, given by name, with numbers, which are positions in the product's
  // own list of steps.
  const pasos = ordenarPasos(producto.titulos_pasos?.orden, producto.grupos.length).flatMap(
    (marca): Paso[] => {
      if (typeof marca !== 'number') {
        // The product may rename a fixed step; an empty title falls back to the default. The help
        // text stays the same.
        const { titulo, ayuda } = TITULOS_PASOS_FIJOS[marca];
        return existe[marca]
          ? [{ tipo: marca, titulo: producto.titulos_pasos?.[marca] || titulo, ayuda }]
          : [];
      }
      // The number counts in the full list, before inactive steps were taken out, so looking it up
      // in the filtered one would pick the wrong step.
      const grupo = producto.grupos[marca];
      // Leaves out steps that do not apply now and those asked inside another. The test for being
      // in the list must come before pasoPadre, which relies on the step's position there.
      if (!grupo || !grupos.includes(grupo) || pasoPadre(grupos, grupo)) return [];
      return [{ tipo: 'grupo', titulo: grupo.nombre, ayuda: ayudaGrupo(grupo), grupo }];
    },
  );
  // A single step needs no review after it. With none at all, the summary is the only step.
  return pasos.length === 1 ? pasos : [...pasos, { tipo: 'resumen', ...TITULOS_PASOS_FIJOS.resumen }];
}

/** The step inside which a mandatory conditional step is asked; any other step stands on its own. */
export function pasoPadre(
  grupos: readonly GrupoDeProducto[],
  grupo: GrupoDeProducto,
): GrupoDeProducto | undefined {
  const { solo_si, obligatorio } = grupo;
  if (!solo_si || !obligatorio) return undefined;
  // The nearest earlier step with that name wins. Looking backwards only means that a step can
  // never become its own ancestor. The step has to be the same object as in the list, because its
  // position is found by identity.
  return grupos
    .slice(0, grupos.indexOf(grupo))
    .findLast(({ nombre }) => clave(nombre) === clave(solo_si.grupo));
}

/**
 * Climbs through nested steps to the one that has a screen of its own. It ends because a parent
 * stands before its child in the list.
 */
export function pasoRaiz(grupos: readonly GrupoDeProducto[], grupo: GrupoDeProducto): GrupoDeProducto {
  const padre = pasoPadre(grupos, grupo);
  return padre ? pasoRaiz(grupos, padre) : grupo;
}

/** The steps asked right under an option once it is chosen. */
export const pasosHijos = (
  grupos: readonly GrupoDeProducto[],
  padre: GrupoDeProducto,
  opcion: OpcionDeGrupo,
): GrupoDeProducto[] =>
  grupos.filter(
    (grupo) => pasoPadre(grupos, grupo) === padre && clave(grupo.solo_si?.opcion) === clave(opcion.texto),
  );

/** Why the step cannot be left yet, or an empty text. */
export function faltaEnPaso({ grupos, faltan }: Carrusel, paso: Paso | undefined): string {
  // A nested step counts against the screen it is shown on. Missing steps keep the list's order,
  // so a parent without an answer is reported before its children. Fixed steps have no group and
  // match nothing.
  const primera = faltan.find((grupo) => pasoRaiz(grupos, grupo) === paso?.grupo);
  if (!primera || !paso?.grupo) return '';
  if (primera !== paso.grupo) return `Falta: ${primera.nombre}`;
  return paso.grupo.max_selecciones > 1
    ? 'Elige al menos una opción para seguir'
    : 'Elige una opción para seguir';
}

/** Touching an option: it leaves, takes the place of the only one allowed, or joins the others. */
export function tocarOpcion(
  producto: ProductoCompleto,
  grupo: GrupoDeProducto,
  opcion: OpcionDeGrupo,
  elegidas: Elegidas,
): Elegidas {
  const nuevas = new Map(elegidas);
  // A touch on a chosen option takes it out with all its units; sumarOpcion is the way to change
  // the number.
  if (nuevas.has(opcion.id)) nuevas.delete(opcion.id);
  else if (grupo.max_selecciones <= 1) {
    // The other options of the step have to go first, or a single choice would end up with two
    // answers.
    for (const { id } of grupo.opciones) nuevas.delete(id);
    nuevas.set(opcion.id, 1);
  } else if (cuantasElegidas(grupo, elegidas) < grupo.max_selecciones) nuevas.set(opcion.id, 1);
  // Runs after any touch, since a new or lost answer may close steps that depended on it. In a
  // step that is already full the touch adds nothing.
  return limpiarElecciones(producto.grupos, nuevas);
}

export function sumarOpcion(
  producto: ProductoCompleto,
  grupo: GrupoDeProducto,
  opcion: OpcionDeGrupo,
  unidades: number,
  elegidas: Elegidas,
): Elegidas {
  // The limit is for the units of the whole step, not of one option. It is tested before adding,
  // so it relies on units being added one at a time; taking away is never blocked.
  if (unidades > 0 && cuantasElegidas(grupo, elegidas) >= grupo.max_selecciones) return elegidas;
  const nuevas = new Map(elegidas);
  const cuantas = (elegidas.get(opcion.id) ?? 0) + unidades;
  // At 0 the entry is removed and not stored, because an id in the map counts as chosen whatever
  // its number.
  if (cuantas > 0) nuevas.set(opcion.id, cuantas);
  else nuevas.delete(opcion.id);
  return limpiarElecciones(producto.grupos, nuevas);
}

export function sumarExtra(
  veces: ReadonlyMap<string, number>,
  texto: string,
  cuantas: number,
): ReadonlyMap<string, number> {
  const nuevas = new Map(veces);
  // Kept between 0 and MAX_VECES, so passing −MAX_VECES clears an extra however often it was asked
  // for.
  const total = Math.min(MAX_VECES, Math.max(0, (veces.get(texto) ?? 0) + cuantas));
  if (total) nuevas.set(texto, total);
  else nuevas.delete(texto);
  return nuevas;
}

export function alternar<T>(conjunto: ReadonlySet<T>, valor: T): Set<T> {
  const nuevo = new Set(conjunto);
  // delete() tells whether the value was there: if so it is now gone, and if not it is added.
  if (!nuevo.delete(valor)) nuevo.add(valor);
  return nuevo;
}

/** «sin» and «extra» of one ingredient exclude each other. */
export function quitarIngrediente(
  elecciones: Elecciones,
  ingrediente: string,
  extra?: ExtraOfrecido,
): Elecciones {
  // Touching again brings the ingredient back. The extra is cleared in both cases and does not
  // return with it.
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
  const marcadas = new Set(elecciones.marcadas);
  // Removed and not toggled: asking for a second unit must not bring «sin» back.
  marcadas.delete(textoSinIngrediente(ingrediente));
  return { ...elecciones, marcadas, veces: sumarExtra(elecciones.veces, extra.texto, 1) };
}

/** Turns what is typed into options; a part that is already there, in any case, is left out. */
export function anadirLibres(elecciones: Elecciones): Elecciones {
  const libres = [...elecciones.libres];
  const partes = partesDeNota(elecciones.nota);
  if (!partes.length) return elecciones;
  for (const parte of partes) {
    // Looks in the list as it grows, so two equal parts typed together are also added once. The
    // first spelling is kept.
    if (!libres.some((libre) => libre.toLowerCase() === parte.toLowerCase())) libres.push(parte);
  }
  return { ...elecciones, libres, nota: '' };
}

/**
 * Follows the order of the offer, and a text that is no longer offered is left out.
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

const idsYTextos = (grupos: readonly GrupoDeProducto[], elegidas: Elegidas) => {
  // Ids and texts count differently: an option with two units gives its id twice, but its text
  // once with «x2».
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

export interface SinCambios {
  /**
   * Holds answers to mandatory steps alone; optional ones chosen before are not carried over.
   */
  elegidas: Elegidas;
  /** The size taken by itself. */
  tamano: string;
  /** The mandatory step that only the user can answer. */
  falta: GrupoDeProducto | undefined;
}

/** The product as it comes: only what its mandatory steps need. */
export function eleccionSinCambios(producto: ProductoCompleto, elegidas: Elegidas): SinCambios {
  const tomadas = new Map<number, number>();
  let tamano = '';
  for (const grupo of producto.grupos) {
    // Steps are judged by the answers taken so far, not by all that was chosen, so an optional
    // choice cannot open a mandatory step here. It is worked out anew each time because the answer
    // just taken may open the next one.
    if (!grupo.obligatorio || !gruposActivos(producto.grupos, tomadas).includes(grupo)) continue;
    const yaElegidas = opcionesElegidas(grupo, elegidas);
    // What the user has already answered comes first and keeps its units.
    for (const { id } of yaElegidas) tomadas.set(id, elegidas.get(id) ?? 1);
    if (yaElegidas.length) continue;
    // Free and not sold out: taking a size alone must neither raise the price nor pick something
    // that cannot be served.
    const gratis = grupo.opciones.filter(({ suplemento, agotada }) => !suplemento && !agotada);
    const [unica] = gratis;
    // Taken alone only in a size step with exactly one such option. With «Normal» at 0 and
    // «Grande» at 200, «Normal» is taken; with two free sizes, or in any other step, the user is
    // asked.
    if (!NOMBRES_PASO_TAMANO.includes(clave(grupo.nombre)) || gratis.length !== 1 || !unica) {
      // Stops at the first open question, so the answers given back are incomplete while this is
      // set.
      return { elegidas: tomadas, tamano, falta: grupo };
    }
    tomadas.set(unica.id, 1);
    tamano = unica.texto;
  }
  return { elegidas: tomadas, tamano, falta: undefined };
}

/**
 * Does not look at the missing step: the line is complete only when eleccionSinCambios left it
 * undefined.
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
 * One shared object, also handed out by eleccionesDe. The functions that change a choice copy its
 * maps and sets first; changing them in place would show up in every product opened afterwards.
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
  // Undoes the repetition made by idsYTextos: [12, 12, 15] becomes 2 units of 12 and 1 of 15.
  for (const id of inicial.ids) cuentas.set(id, (cuentas.get(id) ?? 0) + 1);
  // Options that the product no longer has, or whose step no longer applies, are dropped here.
  const elegidas = limpiarElecciones(producto.grupos, cuentas);
  // Called for its steps alone: the removals that chosen options allow can be recognised only once
  // it is known which steps apply.
  const { grupos } = calcularCarrusel(producto, { ...SIN_ELECCIONES, elegidas });
  const conocidas = new Set([
    ...producto.opciones,
    ...producto.ingredientes.map(textoSinIngrediente),
    ...sinTextosDeOpciones(grupos),
  ]);
  // Every part ends up in exactly one place, switched on or typed by hand. The match is exact, so
  // a known text in other capitals counts as typed.
  const partes = [...new Set(partesDeNota(inicial.nota))];
  return {
    elegidas,
    veces: new Map(inicial.extras.map(({ texto, veces }) => [texto, veces])),
    marcadas: new Set(partes.filter((parte) => conocidas.has(parte))),
    libres: partes.filter((parte) => !conocidas.has(parte)),
    nota: '',
  };
}
