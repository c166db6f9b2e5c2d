// What a product of a menu file lists besides its steps: ingredients, allergens, simple options, step titles.
import { CLAVES_ALERGENOS, claveAlergeno, ordenarAlergenos } from '../../../../comun/alergenos.ts';
import { clave, colapsar, MAX_TEXTO_INGREDIENTE } from '../../../../comun/nombres.ts';
import type { TitulosPasos } from '../../../../comun/tipos/producto.ts';
import { CLAVES_ADMITIDAS, limpiarTitulosPasos } from '../../../../comun/titulosPasos.ts';
import { MAX_INGREDIENTES, quitarOpcionesSobrantes } from '../../catalogo/ingredientesService.ts';
import { type Campo, MAX_ID, MAX_TEXTO_OPCION, noDado, repetidos } from './campo.ts';

/**
 * Turns the list-like parts of one product of a menu file into plain arrays and step titles. Each
 * reader works on its own Campo, through which it checks the shape and reports what is wrong.
 * Ingredients are read first, because the simple options are pruned against them. A list that is
 * absent or unreadable becomes undefined, which is distinct from an empty list.
 */
const MAX_OPCIONES_POR_PRODUCTO = 100;

export interface ListasDeProducto {
  ingredientes?: string[];
  /** Position by position with `ingredientes`. */
  ingredientesIds?: (string | undefined)[];
  alergenos?: string[];
  opciones?: string[];
  pasos?: TitulosPasos;
}

/**
 * Texts and ids are split from the same pairs, so both arrays have equal length and order, or are
 * both undefined.
 */
export function listasProducto(producto: Campo): ListasDeProducto {
  const leidos = leerIngredientes(producto.en('ingredientes'), producto.en('ingredientes_ids').valor);
  const ingredientes = leidos?.map(({ texto }) => texto);
  return {
    ingredientes,
    ingredientesIds: leidos?.map(({ id }) => id),
    alergenos: leerAlergenos(producto.en('alergenos')),
    opciones: leerOpcionesSimples(producto.en('opciones'), ingredientes),
    pasos: leerPasos(producto.en('pasos')),
  };
}

function leerIngredientes(campo: Campo, ids: unknown) {
  if (noDado(campo.valor)) return undefined;
  const yaVisto = repetidos();
  return campo
    .lista('debe ser una lista de textos (p. ej. ["queso", "tomate"])', MAX_INGREDIENTES)
    ?.flatMap((entrada, i) => {
      const texto = entrada.sinComas(entrada.textoObligatorio(MAX_TEXTO_INGREDIENTE) ?? '');
      // Drops blanks and repeats together with their ids: ["queso", "queso", "tomate"] with ids
      // ["a", "b", "c"] leaves queso/a and tomate/c.
      if (!texto || yaVisto(clave(texto), i) !== undefined) return [];
      // `i` is the position before anything is dropped, which keeps the ids aligned. A missing or
      // non-text id raises no error; the ingredient just goes without one.
      const id: unknown = Array.isArray(ids) ? ids[i] : undefined;
      return [{ texto, id: typeof id === 'string' ? colapsar(id).slice(0, MAX_ID) : undefined }];
    });
}

function leerAlergenos(campo: Campo): string[] | undefined {
  if (noDado(campo.valor)) return undefined;
  const todos = CLAVES_ALERGENOS.join(', ');
  const claves = campo.lista(`debe ser una lista con alguno de: ${todos}`)?.flatMap((entrada) => {
    // An entry that is not text is refused with the same message as an unknown name.
    const alergeno = typeof entrada.valor === 'string' ? claveAlergeno(entrada.valor) : null;
    return alergeno ?? entrada.error(`no es uno de los 14 alérgenos (${todos})`) ?? [];
  });
  return claves && ordenarAlergenos(claves);
}

function leerOpcionesSimples(campo: Campo, ingredientes: string[] | undefined): string[] | undefined {
  if (campo.valor === undefined) return undefined;
  const yaVista = repetidos();
  const siNoEsLista = 'debe ser una lista de textos (p. ej. ["sin queso", "sin cebolla"])';
  const dadas = campo.lista(siNoEsLista, MAX_OPCIONES_POR_PRODUCTO, 'demasiadas')?.flatMap((entrada, i) => {
    const texto = entrada.textoObligatorio(MAX_TEXTO_OPCION);
    return texto && yaVista(clave(texto), i) === undefined ? [texto] : [];
  });
  if (!dadas) return undefined;
  const opciones = quitarOpcionesSobrantes(dadas, ingredientes);
  // Blank and repeated options are already gone from `dadas`, so the warning counts only pruned
  // ones: 5 read and 3 kept gives 2.
  const sobran = dadas.length - opciones.length;
  if (sobran) campo.aviso(`se descartan ${sobran} opción(es) «Sin …»: ya se pueden quitar los ingredientes`);
  return opciones;
}

function leerPasos(campo: Campo): TitulosPasos | undefined {
  const legible =
    noDado(campo.valor) ||
    campo.objeto(
      'debe ser un objeto como { "ingredientes": "…", "extras": "…", "opciones": "…" } (o null para quitarlos)',
      CLAVES_ADMITIDAS,
      `paso desconocido (se ignora; los de aquí son: ${CLAVES_ADMITIDAS.join(', ')})`,
    );
  if (!legible) return undefined;
  // A value that was not given also gets here, without passing the object check, so the cleaner
  // decides what it becomes.
  const visto = limpiarTitulosPasos(campo.valor);
  return visto.ok ? visto.valor : campo.error(visto.error);
}
