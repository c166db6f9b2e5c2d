// Suggestions for the owner, from how things are called. They decide nothing.
import { clave } from '../../../comun/nombres.ts';

const NOMBRES_DE_PRODUCTO = [
  /\b(?:coca ?cola|cola zero|fanta|sprite|7 ?up|nestea|fuze ?tea|aquarius|tonica|schweppes|red ?bull|monster)\b/,
  /\b(?:zumos?|aguas?|cervezas?|vinos?|tinto de verano|sangria|refrescos?|batidos?|cafes?|infusion|cacao)\b/,
  /\b(?:danonino|chips ?ahoy|kit ?kat|oreo|lacasitos|bombones|biscuit|helados?|nuggets|donut|croissant)\b/,
  /^patatas (?:finas|deluxe|fritas|gajo|cheddar)\b/,
  /^completo de\b/,
];

/** Whether the inventory shows an ingredient as something served just as it comes. */
export const categoriaSugerida = (nombre: unknown): 'producto' | 'ingrediente' =>
  NOMBRES_DE_PRODUCTO.some((patron) => patron.test(clave(nombre))) ? 'producto' : 'ingrediente';

const MODIFICADORES = [
  /^(?:sin|no|nada|ninguno|ninguna)\b/,
  /\b(?:hech[oa]s?|tostad[oa]s?|punto|crud[oa]s?|cortad[oa]s?|partid[oa]s?|enter[oa])\b/,
  /^sol[oa]\b/,
  /^(?:median[oa]|grande|familiar|pequen[oa]|normal|individual|xl|xxl|nin[oa]|chic[oa])$/,
  /para llevar|para tomar|aqui$/,
];

/** A «modificador» only says how a dish is made; a «consumible» takes something from the store. */
export function clasificarOpcion(texto: unknown, grupo: unknown = ''): 'consumible' | 'modificador' {
  const modifica =
    MODIFICADORES.some((patron) => patron.test(clave(texto))) ||
    /\b(?:tamano|sexo|modificadores)\b|quieres modificar/.test(clave(grupo));
  return modifica ? 'modificador' : 'consumible';
}
