// What is asked of one product on its way to an order line, in which steps, and what it costs.
import { formatoEurosConSigno } from '../../../comun/dinero.ts';
import { esGrupoExtras } from '../../../comun/extras.ts';
import { clave } from '../../../comun/nombres.ts';
import { pasosActivos } from '../../../comun/pasos.ts';
import type { ExtraOfrecido } from '../../../comun/tipos/extras.ts';
import type {
  GrupoDeProducto,
  OpcionDeGrupo,
  PasoFijo,
  ProductoCompleto,
} from '../../../comun/tipos/producto.ts';
import { ordenarPasos } from '../../../comun/titulosPasos.ts';

/** Chosen option ids and how many of each. */
export type Elegidas = ReadonlyMap<number, number>;

export interface Elecciones {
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

export interface Paso {
  tipo: 'grupo' | PasoFijo | 'resumen';
  titulo: string;
  ayuda: string;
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

function ayudaGrupo({ obligatorio, max_selecciones: maximo }: GrupoDeProducto): string {
  if (maximo > 1) return obligatorio ? `Elige hasta ${maximo}` : `Opcional, hasta ${maximo}`;
  return obligatorio ? 'Elige una' : 'Opcional';
}

export const opcionesElegidas = (grupo: GrupoDeProducto, elegidas: Elegidas): OpcionDeGrupo[] =>
  grupo.opciones.filter(({ id }) => elegidas.has(id));

/** Units chosen in a step. */
export const cuantasElegidas = (grupo: GrupoDeProducto, elegidas: Elegidas): number =>
  grupo.opciones.reduce((suma, { id }) => suma + (elegidas.get(id) ?? 0), 0);

export function gruposActivos(grupos: readonly GrupoDeProducto[], elegidas: Elegidas): GrupoDeProducto[] {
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
  return limpias.size === elegidas.size ? elegidas : limpiarElecciones(grupos, limpias);
}

export interface Carrusel {
  producto: ProductoCompleto;
  /** The steps that apply, nested ones included. */
  grupos: GrupoDeProducto[];
  pasos: Paso[];
  /** Mandatory steps without an answer. */
  faltan: GrupoDeProducto[];
  /** Extras that are one of the product's own ingredients, by name key. */
  extrasDeIngrediente: ReadonlyMap<string, ExtraOfrecido>;
  otrosExtras: ExtraOfrecido[];
  /** Cents of one unit. */
  precio: number;
}

/** All that follows from the product and what is chosen so far. */
export function calcularCarrusel(producto: ProductoCompleto, elecciones: Elecciones): Carrusel {
  const { elegidas, veces } = elecciones;
  const grupos = gruposActivos(producto.grupos, elegidas).filter(
    // Its options are offered as paid extras instead.
    ({ nombre, obligatorio }) => obligatorio || !producto.extras_disponibles.length || !esGrupoExtras(nombre),
  );
  const propios = new Set(producto.ingredientes.map(clave));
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

export const precioConOpciones = (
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
  const pasos = ordenarPasos(producto.titulos_pasos?.orden, producto.grupos.length).flatMap(
    (marca): Paso[] => {
      if (typeof marca !== 'number') {
        const { titulo, ayuda } = TITULOS_PASOS_FIJOS[marca];
        return existe[marca]
          ? [{ tipo: marca, titulo: producto.titulos_pasos?.[marca] || titulo, ayuda }]
          : [];
      }
      const grupo = producto.grupos[marca];
      if (!grupo || !grupos.includes(grupo) || pasoPadre(grupos, grupo)) return [];
      return [{ tipo: 'grupo', titulo: grupo.nombre, ayuda: ayudaGrupo(grupo), grupo }];
    },
  );
  return pasos.length === 1 ? pasos : [...pasos, { tipo: 'resumen', ...TITULOS_PASOS_FIJOS.resumen }];
}

/** The step inside which a mandatory conditional step is asked; any other step stands on its own. */
function pasoPadre(grupos: readonly GrupoDeProducto[], grupo: GrupoDeProducto): GrupoDeProducto | undefined {
  const { solo_si, obligatorio } = grupo;
  if (!solo_si || !obligatorio) return undefined;
  return grupos
    .slice(0, grupos.indexOf(grupo))
    .findLast(({ nombre }) => clave(nombre) === clave(solo_si.grupo));
}

function pasoRaiz(grupos: readonly GrupoDeProducto[], grupo: GrupoDeProducto): GrupoDeProducto {
  const padre = pasoPadre(grupos, grupo);
  return padre ? pasoRaiz(grupos, padre) : grupo;
}

/** The index of the step that asks for a group or is that fixed step; -1 without one. */
export const indiceDePaso = ({ grupos, pasos }: Carrusel, cual: GrupoDeProducto | PasoFijo): number =>
  pasos.findIndex((paso) =>
    typeof cual === 'string' ? paso.tipo === cual : paso.grupo === pasoRaiz(grupos, cual),
  );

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
  const primera = faltan.find((grupo) => pasoRaiz(grupos, grupo) === paso?.grupo);
  if (!primera || !paso?.grupo) return '';
  if (primera !== paso.grupo) return `Falta: ${primera.nombre}`;
  return paso.grupo.max_selecciones > 1
    ? 'Elige al menos una opción para seguir'
    : 'Elige una opción para seguir';
}
