// The texts by which a line carries what was taken off it, and the warnings for a customer's allergies.
// The rules that the server shares are in comun: notas, extras, nombres, alergenos.
import { nombreAlergeno, ordenarAlergenos } from '../../../comun/alergenos.ts';
import type { AvisoAlergenos } from '../../../comun/tipos/pedido.ts';
import type { GrupoDeProducto, OpcionDeGrupo, ProductoCompleto } from '../../../comun/tipos/producto.ts';

export const SIMBOLO_ALERGENO: Readonly<Record<string, string>> = {
  gluten: '🌾',
  crustaceos: '🦐',
  huevo: '🥚',
  pescado: '🐟',
  cacahuetes: '🥜',
  soja: '🫘',
  lacteos: '🥛',
  frutos_cascara: '🌰',
  apio: '🥬',
  mostaza: '🟡',
  sesamo: '⚪',
  sulfitos: '🍷',
  altramuces: '🌼',
  moluscos: '🐚',
};

export const textoSinIngrediente = (ingrediente: string): string => `sin ${ingrediente.trim().toLowerCase()}`;

/** Taken off a product that was chosen in a step: «sin queso (Hamburguesa)». */
export const textoSinOpcion = (opcion: Pick<OpcionDeGrupo, 'texto'>, ingrediente: string): string =>
  `${textoSinIngrediente(ingrediente)} (${opcion.texto.trim()})`;

const sinDeOpcion = (opcion: OpcionDeGrupo): string[] =>
  (opcion.ingredientes ?? []).map((ingrediente) => textoSinOpcion(opcion, ingrediente));

/** Every removal that the options of these steps allow. */
export const sinTextosDeOpciones = (grupos: readonly GrupoDeProducto[]): string[] =>
  grupos.flatMap((grupo) => grupo.opciones.flatMap(sinDeOpcion));

/** The marked removals of the options chosen now; those of an option that was left are forgotten. */
export const sinDeOpcionesElegidas = (
  grupos: readonly GrupoDeProducto[],
  elegidas: ReadonlySet<number>,
  marcadas: ReadonlySet<string>,
): string[] =>
  grupos
    .flatMap((grupo) => grupo.opciones.filter(({ id }) => elegidas.has(id)).flatMap(sinDeOpcion))
    .filter((texto) => marcadas.has(texto));

interface LineaConAlergenos {
  producto: Pick<ProductoCompleto, 'id' | 'nombre' | 'alergenos' | 'grupos'>;
  menu?: { ids: readonly number[] };
}

/** Of the product and of the dishes chosen in it. */
const alergenosDeLinea = ({ producto, menu }: LineaConAlergenos): string[] => [
  ...(producto.alergenos ?? []),
  ...(producto.grupos ?? [])
    .flatMap(({ opciones }) => opciones)
    .flatMap(({ id, alergenos }) => (menu?.ids.includes(id) && alergenos) || []),
];

/** Names of the declared allergens that one line holds. Free texts warn of nothing. */
export const alergiaDeLinea = (linea: LineaConAlergenos, alergias: readonly string[]): string[] =>
  ordenarAlergenos(alergenosDeLinea(linea).filter((alergeno) => alergias.includes(alergeno))).map(
    nombreAlergeno,
  );

/** Each product once, with the declared allergens that its lines hold. */
export function avisosAlergiaCliente(
  lineas: readonly LineaConAlergenos[],
  alergias: readonly string[],
): AvisoAlergenos[] {
  return [...Map.groupBy(lineas, ({ producto }) => producto.id)].flatMap(([producto_id, suyas]) => {
    const alergenos = [...new Set(suyas.flatMap((linea) => alergiaDeLinea(linea, alergias)))];
    return alergenos.length ? { producto_id, producto: suyas[0]?.producto.nombre ?? '', alergenos } : [];
  });
}
