// A product's sheet while it is edited: what it opens with, what it sends, and whether all of that was kept.
import { centimosDeTexto } from '../../../../comun/dinero.ts';
import { numeroDeTexto } from '../../../../comun/numeros.ts';
import type { CuerpoDeProducto, ProductoCompleto } from '../../../../comun/tipos/producto.ts';
import { esIgual, soloLoCambiado } from '../../../utils/cambios.ts';
import { textoCantidad } from '../../../utils/catalogo/articulos.ts';
import {
  grupoConOpciones,
  limpiarLista,
  pasosPlegados,
  titulosAGuardar,
  titulosPasos,
  unirListas,
} from '../../../utils/catalogo/editorCarta.ts';
import { eurosConPunto, gruposAEditor, validarGrupos } from '../../../utils/catalogo/gruposEnEditor.ts';
import { ordenAGuardar } from '../../../utils/catalogo/ordenPasos.ts';
import { cocinaDe } from '../cocinaElegida.ts';

export type Ficha = ReturnType<typeof fichaDe>;

/** Changes some values of the sheet, given the others as they are by then. */
export type Cambiar = (cambio: Partial<Ficha> | ((ficha: Ficha) => Partial<Ficha>)) => void;

export interface FalloDeFicha {
  error: string;
  /** The step at fault, if it is one. */
  idGrupo?: string;
}

/** Texts stay exactly as they are typed. */
export function fichaDe(producto?: ProductoCompleto) {
  const grupos = gruposAEditor(producto?.grupos ?? []);
  const euros = (centimos: number | null | undefined) =>
    typeof centimos === 'number' ? eurosConPunto(centimos) : '';
  return {
    nombre: producto?.nombre ?? '',
    precio: euros(producto?.precio),
    coste: euros(producto?.coste),
    iva: producto?.iva_porcentaje ?? 10,
    cocina: producto ? cocinaDe(producto) : null,
    alergenos: producto?.alergenos ?? [],
    disponible: Boolean(producto?.disponible ?? true),
    precioLibre: Boolean(producto?.precio_libre),
    carpeta: producto?.grupo_barra ?? '',
    foto: producto?.foto_path ?? null,
    stockPropio: Boolean(producto?.stock_gestionado),
    stock: textoCantidad(producto?.stock_actual ?? 0),
    ingredientes: producto?.ingredientes ?? [],
    /** Typed in the field of ingredients, and not added yet. */
    escrito: '',
    opciones: producto?.opciones ?? [],
    grupos,
    orden: producto?.titulos_pasos.orden ?? [],
    titulos: titulosPasos(producto?.titulos_pasos),
    plegados: new Set(pasosPlegados(!producto, grupos)),
    /** The group whose name is to get the focus as soon as its field exists. */
    foco: '',
    /** The group that the last check refused. */
    grupoEnError: '',
  };
}

/** What was typed or chosen, without what only the open dialog knows. */
const contenidoDe = ({ plegados: _, foco: __, grupoEnError: ___, ...contenido }: Ficha) => contenido;

export const estaEditada = (ficha: Ficha, inicial: Ficha): boolean =>
  !esIgual(contenidoDe(ficha), contenidoDe(inicial));

/**
 * What the user changed, and nothing else: another screen may have changed the rest meanwhile. A new product's first
 * sheet is no body yet, so that all of it goes.
 */
export function cuerpoDeProducto(ficha: Ficha, inicial: Ficha): CuerpoDeProducto | FalloDeFicha {
  const [entero, antes] = [leerFicha(ficha), leerFicha(inicial)];
  if ('error' in entero) return entero;
  const cuerpo = 'error' in antes ? entero : soloLoCambiado(entero, antes);
  const { stock_actual: unidades = 0 } = cuerpo;
  return ficha.stockPropio && (unidades === null || unidades < 0)
    ? { error: 'Las unidades disponibles deben ser un número de 0 en adelante (p.ej. 24)' }
    : cuerpo;
}

function leerFicha(ficha: Ficha): CuerpoDeProducto | FalloDeFicha {
  const enCentimos = (texto: string) => centimosDeTexto(texto, { min: 0 });
  const [nombre, precio, coste] = [ficha.nombre.trim(), enCentimos(ficha.precio), enCentimos(ficha.coste)];
  if (!nombre || !ficha.precio.trim())
    return { error: 'Nombre y precio son obligatorios (precio en euros, p.ej. 12.50)' };
  if (precio === null) return { error: 'El precio debe ser un importe en euros, como 1200 o 12,50' };
  if (coste === null && ficha.coste.trim())
    return { error: 'El coste debe ser un importe en euros, como 1200 o 3,20' };
  const pasos = validarGrupos(ficha.grupos);
  if (!pasos.ok) return pasos;
  const orden = ordenAGuardar(ficha.grupos, ficha.orden, grupoConOpciones);
  return {
    nombre,
    precio,
    coste,
    iva_porcentaje: ficha.iva,
    opciones: limpiarLista(ficha.opciones),
    ingredientes: unirListas(ficha.ingredientes, ficha.escrito),
    alergenos: ficha.alergenos,
    grupos: pasos.grupos,
    titulos_pasos: { ...titulosAGuardar(ficha.titulos), ...(orden && { orden }) },
    cocina: ficha.cocina,
    precio_libre: ficha.precioLibre,
    grupo_barra: ficha.carpeta.trim() || null,
    foto_path: ficha.foto,
    disponible: ficha.disponible,
    stock_gestionado: ficha.stockPropio,
    stock_actual: numeroDeTexto(ficha.stock.trim() || '0'),
  };
}

const REINICIA = 'cierra Tavol del todo y ábrelo otra vez (el programa abierto es anterior a este cambio)';

/** What an older server dropped of the steps that it was sent; empty when it kept them all. */
export function loQueNoSeGuardo(
  { grupos = [], titulos_pasos }: CuerpoDeProducto,
  guardado: ProductoCompleto,
): string {
  if (titulos_pasos?.orden && titulos_pasos.orden.join() !== guardado.titulos_pasos?.orden?.join()) {
    return `Guardado, pero NO se ha guardado el orden de los pasos: ${REINICIA} y vuelve a ordenarlos.`;
  }
  const faltan = grupos.length - guardado.grupos.length;
  if (faltan > 0) {
    const cuantos = faltan === 1 ? 'ha guardado 1 paso' : `han guardado ${faltan} pasos`;
    return `Guardado, pero NO se ${cuantos} de opciones: ábrelo otra vez y revisa los pasos. Si se repite, cierra Tavol del todo y ábrelo de nuevo.`;
  }
  const condiciones = (pasos: { solo_si?: unknown }[]) => pasos.filter(({ solo_si }) => solo_si).length;
  return condiciones(grupos) > condiciones(guardado.grupos)
    ? `Guardado, pero NO se han guardado las condiciones de los pasos («solo si…»): ${REINICIA} y vuelve a ponerlas.`
    : '';
}
