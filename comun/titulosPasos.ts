// A product's own names for the fixed steps of the order carousel, and the order of all its steps.
import { colapsar } from './nombres.ts';
import type { PasoFijo, TitulosPasos } from './tipos/producto.ts';

/**
 * The order matters: names are checked in it, and ordenarPasos appends in it the fixed steps that
 * an order leaves out.
 */
export const CLAVES: readonly PasoFijo[] = ['ingredientes', 'extras', 'opciones'];
/** What a product's value may carry. */
export const CLAVES_ADMITIDAS: readonly string[] = [...CLAVES, 'orden'];
export const MAX_TITULO = 40;
/**
 * Counts the whole list, fixed steps included, not just the "#" marks.
 */
const MAX_MARCAS = 60;

const NOMBRES: Record<PasoFijo, string> = {
  ingredientes: 'Ingredientes',
  extras: 'Añadir extra',
  opciones: 'Opciones',
};

type Veredicto = { ok: true; valor?: TitulosPasos } | { ok: false; error: string };

/** Accepts an absent value (the stored titles stay) and null (they are cleared); never throws. */
export function limpiarTitulosPasos(valor: unknown): Veredicto {
  if (valor === undefined) return { ok: true };
  if (valor === null) return { ok: true, valor: {} };
  if (typeof valor !== 'object' || Array.isArray(valor)) {
    return rechazo(
      'titulos_pasos debe ser un objeto como { "ingredientes": "…", "extras": "…", "opciones": "…" }',
    );
  }
  // Other keys are not looked at, so { raro: 1 } passes without an error and leaves nothing in the
  // result.
  const dados = valor as Record<string, unknown>;
  const limpio: TitulosPasos = {};
  for (const paso of CLAVES) {
    const dado = dados[paso];
    if (dado === undefined || dado === null) continue;
    if (typeof dado !== 'string') return rechazo(`El nombre del paso «${NOMBRES[paso]}» debe ser un texto`);
    // Cleaned before it is measured, so blanks that get collapsed do not use up the limit.
    const titulo = unaLinea(dado);
    // Spreading counts code points: an emoji made of one surrogate pair counts as 1, where length
    // would say 2.
    const largo = [...titulo].length;
    if (largo > MAX_TITULO) {
      return rechazo(
        `El nombre del paso «${NOMBRES[paso]}» no puede pasar de ${MAX_TITULO} caracteres (tiene ${largo})`,
      );
    }
    // A name of nothing but blanks is left out instead of being stored empty.
    if (titulo) limpio[paso] = titulo;
  }
  const { orden } = dados;
  if (orden === undefined || orden === null) return { ok: true, valor: limpio };
  const error = faltaDelOrden(orden);
  if (error) return rechazo(error);
  // The cast holds only because faltaDelOrden has just found nothing wrong with the list.
  const marcas = orden as NonNullable<TitulosPasos['orden']>;
  // An empty order is the same as none. The copy keeps the result apart from the caller's array.
  if (marcas.length) limpio.orden = [...marcas];
  return { ok: true, valor: limpio };
}

/**
 * Gives the message for the first fault it meets, or null. The length is checked before the loop,
 * so a huge list is not walked.
 */
function faltaDelOrden(orden: unknown): string | null {
  if (!Array.isArray(orden)) {
    return 'El orden de los pasos debe ser una lista como ["#", "ingredientes", "extras", "opciones"]';
  }
  if (orden.length > MAX_MARCAS) {
    return `El orden de los pasos no puede tener más de ${MAX_MARCAS} elementos`;
  }
  // Holds fixed steps alone: "#" may come back once for each group, a fixed step may not.
  const vistos = new Set<PasoFijo>();
  for (const marca of orden as unknown[]) {
    if (marca === '#') continue;
    const paso = CLAVES.find((fijo) => fijo === marca);
    if (!paso) {
      const dicha = typeof marca === 'string' ? marca : JSON.stringify(marca);
      return `El orden de los pasos solo admite «#», «ingredientes», «extras», «opciones» (no «${dicha}»)`;
    }
    if (vistos.has(paso)) return `El paso «${NOMBRES[paso]}» sale más de una vez en el orden de los pasos`;
    vistos.add(paso);
  }
  return null;
}

/** Reads the stored text; whatever is not valid reads as no titles at all. */
export function leerTitulosPasos(texto: string | null | undefined): TitulosPasos {
  if (!texto) return {};
  try {
    // Stored text passes the same check as new input, so one bad field discards the rest as well.
    const leido = limpiarTitulosPasos(JSON.parse(texto));
    return leido.ok ? (leido.valor ?? {}) : {};
  } catch {
    return {};
  }
}

/**
 * No titles are stored as null and not as "{}"; leerTitulosPasos turns that null back into {}.
 */
export const textoParaGuardar = (titulos: TitulosPasos | undefined): string | null =>
  titulos && Object.keys(titulos).length ? JSON.stringify(titulos) : null;

/** The carousel's steps: the index of a step group, or a fixed step. What `orden` leaves out comes last. */
export function ordenarPasos(orden: TitulosPasos['orden'], grupos: number): (number | PasoFijo)[] {
  // With orden ["#", "extras"] and 3 groups, the mark takes group 0, extras follows, groups 1 and
  // 2 come next, and ingredientes and opciones close the list.
  const pasos: (number | PasoFijo)[] = [];
  let siguiente = 0;
  for (const marca of Array.isArray(orden) ? orden : []) {
    if (marca !== '#') {
      // Unknown or repeated steps are skipped here without an error, so a fixed step cannot appear
      // twice.
      if (CLAVES.includes(marca) && !pasos.includes(marca)) pasos.push(marca);
    } else if (siguiente < grupos) pasos.push(siguiente++);
  }
  while (siguiente < grupos) pasos.push(siguiente++);
  return [...pasos, ...CLAVES.filter((fijo) => !pasos.includes(fijo))];
}

const rechazo = (error: string): Veredicto => ({ ok: false, error });

const esDeControl = (caracter: string): boolean => caracter < ' ' || caracter === '\x7f';

/**
 * Control characters become spaces instead of vanishing, so words on two lines do not run
 * together.
 */
const unaLinea = (texto: string): string =>
  colapsar([...texto].map((caracter) => (esDeControl(caracter) ? ' ' : caracter)).join(''));
