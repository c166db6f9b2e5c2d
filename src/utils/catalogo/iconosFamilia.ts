// Which drawing stands for a family: found by the words of its name, and distinct within a list while it can be.
import { useMemo } from 'react';
import { clave } from '../../../comun/nombres.ts';

interface Regla {
  icono: string;
  /** Next choices when another family already has the icon. */
  otros?: string[];
  /** Beginnings of words. */
  prefijos: string[];
  /**
   * Whole words, for those too short to be prefixes: «te» as a beginning would also catch
   * «ternera», which belongs to a later rule.
   */
  palabras?: string[];
}

/**
 * Blank pieces must go: every word starts with an empty prefix, so one left in a rule would match
 * any name that has words.
 */
const lista = (texto: string): string[] => texto.split(' ').filter(Boolean);

const regla = (icono: string, otros: string, prefijos: string, palabras = ''): Regla => ({
  icono,
  otros: lista(otros),
  prefijos: lista(prefijos),
  palabras: lista(palabras),
});

/** The first that matches wins. */
const REGLAS_ICONO_FAMILIA: readonly Regla[] = [
  regla('tarta', 'donut estrella', 'cumplea fiesta evento'),
  regla('menu', 'bolsa cesta', 'menu combo pack oferta promo', '2x1'),
  regla('hamburguesa', 'hamburguesa-doble hamburguesa-pollo', 'hamburgues burger burguer'),
  regla('pizza-entera', 'pizza-trozo pizza-mitades pizza-gusto', 'pizza calzone'),
  regla('perrito', 'baguette sandwich', 'perrito', 'hot dog'),
  regla(
    'baguette',
    'sandwich perrito',
    'baguette bocadill bocata sandwich montadit panini kebab durum wrap pepito tostad',
  ),
  regla('ensalada', 'cesta', 'ensalada vegetal'),
  regla('aros', 'patatas nuggets pollo', 'entrante tapa racion picoteo aperitivo compartir fritura frito'),
  regla('patatas', 'aros nuggets', 'patata'),
  regla('cerveza', 'lata botella', 'cerveza cana birra barril'),
  regla('vino', 'coctel', 'vino cava champan sangria tinto rioja', 'cavas'),
  regla('cafe', 'croissant donut', 'cafe infusion chocolate capuch', 'te tes'),
  regla('croissant', 'donut cafe', 'desayun bolleria croissant merienda'),
  regla(
    'coctel',
    'vino',
    'copa combinado cocktel coctel cocktail licor cubata chupito whisk ginebra',
    'gin ron',
  ),
  regla('refresco', 'lata botella zumo coctel', 'bebida refresco zumo agua batido soda lata', 'cola colas'),
  regla('salsa', 'salsa-botella salsa-tarro', 'salsa aderezo alino mayonesa condiment'),
  regla('cucurucho', 'sundae', 'helado sorbete'),
  regla('tarta', 'donut sundae', 'tarta pastel reposter'),
  regla('sundae', 'cucurucho tarta donut', 'postre dulce golosin'),
  regla('chuleta', 'filete', 'carne parrilla brasa ternera churrasco solomillo chulet'),
  regla('pollo', 'nuggets', 'pollo alita', 'ave aves'),
  regla('pescado', '', 'pescado marisco sushi atun'),
  regla('huevo', '', 'huevo tortilla'),
  regla('ensalada', 'cesta', 'verdura hortaliza vegano vegetarian guarnicion'),
  regla('zumo', 'refresco', 'fruta'),
  regla('infantil', 'bolsa', 'infantil nino kids peque'),
];

/** Refine a family that some rule above has found. */
const REGLAS_ICONO_PRODUCTO: readonly (Regla & { necesita: string[] })[] = [
  { icono: 'pizza-mitades', prefijos: ['mitad'], necesita: ['pizza'] },
  { icono: 'pizza-gusto', prefijos: ['gusto', 'personaliz', 'monta', 'crea'], necesita: ['pizza'] },
  { icono: 'pizza-trozo', prefijos: ['trozo', 'porcion', 'slice'], necesita: ['pizza'] },
  { icono: 'zumo', prefijos: ['zumo', 'batido'], necesita: [] },
  { icono: 'botella', prefijos: ['agua', 'botella'], necesita: [] },
  { icono: 'lata', prefijos: ['lata'], necesita: [] },
];

/**
 * Tried in this order once a family's own icons are taken, or at once when no rule matches; the
 * first is what an unknown name gets.
 */
const ICONOS_GENERICOS = lista('cloche cubiertos gorro estrella cesta bolsa donut sandwich menu');

/**
 * A test holds this list equal to the drawings in iconosComida, so an icon added to a rule needs
 * its drawing and a drawing needs a place here. The order counts too: it is the last resort of
 * iconosCandidatos.
 */
export const TODOS_LOS_ICONOS: readonly string[] = [
  ...new Set([
    ...REGLAS_ICONO_FAMILIA.flatMap(({ icono, otros = [] }) => [icono, ...otros]),
    ...REGLAS_ICONO_PRODUCTO.map(({ icono }) => icono),
    ...ICONOS_GENERICOS,
  ]),
];

const coincideRegla = (palabras: readonly string[], { prefijos, palabras: exactas }: Regla): boolean =>
  palabras.some(
    (palabra) => prefijos.some((prefijo) => palabra.startsWith(prefijo)) || exactas?.includes(palabra),
  );

/**
 * Any character outside a-z and 0-9 separates words, so accents have to be gone by then: an «ñ»
 * left in «cañas» would give «ca» and «as», and no rule would match. A name of signs alone gives
 * no words.
 */
const palabrasDeNombre = (nombre: string | null | undefined): string[] =>
  lista(clave(nombre).replace(/[^a-z0-9]+/g, ' '));

/** Every icon, the most fitting first. */
function iconosCandidatos(nombre: string | null | undefined): string[] {
  const palabras = palabrasDeNombre(nombre);
  // Table order decides between matches: «Ensalada de pollo» stays a salad because that rule
  // stands before the one for chicken.
  const familia = REGLAS_ICONO_FAMILIA.find((una) => coincideRegla(palabras, una));
  const afinadas = REGLAS_ICONO_PRODUCTO.filter(
    (una) =>
      coincideRegla(palabras, una) &&
      una.necesita.every((falta) => palabras.some((palabra) => palabra.startsWith(falta))),
  );
  // The set keeps the first place of a repeated icon: «Pizzas mitad» starts with pizza-mitades,
  // pizza-entera, pizza-trozo, pizza-gusto, then the generic ones. Without a family the
  // refinements are ignored, so «Botellas» starts at cloche.
  return [
    ...new Set([
      ...(familia ? [...afinadas.map(({ icono }) => icono), familia.icono, ...(familia.otros ?? [])] : []),
      ...ICONOS_GENERICOS,
      ...TODOS_LOS_ICONOS,
    ]),
  ];
}

export const iconoDeNombre = (nombre: string | null | undefined): string =>
  iconosCandidatos(nombre)[0] ?? 'cloche';

/** One icon per name: earlier names choose first, and none repeats while some are left. */
export function elegirIcono(nombres: readonly string[]): string[] {
  const usados = new Set<string>();
  return nombres.map((nombre) => {
    const candidatos = iconosCandidatos(nombre);
    // With every icon taken, the name repeats its own first choice.
    const icono = candidatos.find((uno) => !usados.has(uno)) ?? candidatos[0] ?? 'cloche';
    usados.add(icono);
    return icono;
  });
}

/**
 * Icons go by position in `familias`, and the memo by the identity of that array: a new array is
 * worked out again, one changed in place keeps its old icons.
 */
export const usarIconosFamilias = (familias: readonly { nombre: string }[]): string[] =>
  useMemo(() => elegirIcono(familias.map(({ nombre }) => nombre)), [familias]);
