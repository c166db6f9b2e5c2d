// The fourteen allergens that EU food information rules name, and the allergies a customer declares.
import { clave, colapsar } from './nombres.ts';

/** Key and display name, in the official order. */
export const ALERGENOS = [
  ['gluten', 'Gluten'],
  ['crustaceos', 'Crustáceos'],
  ['huevo', 'Huevo'],
  ['pescado', 'Pescado'],
  ['cacahuetes', 'Cacahuetes'],
  ['soja', 'Soja'],
  ['lacteos', 'Lácteos'],
  ['frutos_cascara', 'Frutos de cáscara'],
  ['apio', 'Apio'],
  ['mostaza', 'Mostaza'],
  ['sesamo', 'Sésamo'],
  ['sulfitos', 'Sulfitos'],
  ['altramuces', 'Altramuces'],
  ['moluscos', 'Moluscos'],
] as const;

export type ClaveAlergeno = (typeof ALERGENOS)[number][0];

export const CLAVES_ALERGENOS: readonly ClaveAlergeno[] = ALERGENOS.map(([alergeno]) => alergeno);

/** Without a prototype: customers declare free texts too, and «constructor» is a word. */
export const NOMBRE_ALERGENO: Readonly<Record<string, string>> = Object.assign(
  Object.create(null),
  Object.fromEntries(ALERGENOS),
);

/** What customers say on the phone and waiters type, as name keys. */
const SINONIMOS: Partial<Record<ClaveAlergeno, string[]>> = {
  gluten: ['trigo', 'celiaco', 'celiaca', 'celiaquia', 'harina', 'cebada', 'centeno'],
  crustaceos: ['crustaceo', 'marisco', 'gambas', 'gamba', 'langostinos'],
  huevo: ['huevos'],
  pescado: ['pescados'],
  cacahuetes: ['cacahuete', 'mani'],
  soja: ['soya'],
  lacteos: ['lacteo', 'leche', 'lactosa', 'queso'],
  frutos_cascara: ['frutos secos', 'nueces', 'almendras', 'avellanas'],
  sulfitos: ['sulfito'],
  altramuces: ['altramuz'],
  moluscos: ['molusco', 'mejillones', 'calamar', 'calamares', 'pulpo'],
};

const porClave = new Map<string, ClaveAlergeno>(
  ALERGENOS.flatMap(([alergeno, nombre]) =>
    [alergeno, clave(nombre), ...(SINONIMOS[alergeno] ?? [])].map((dicho) => [dicho, alergeno] as const),
  ),
);

/** The allergen that a whole text names, by key, name or synonym; «Sin gluten» counts as «gluten». */
export const claveAlergeno = (texto: unknown): ClaveAlergeno | null =>
  porClave.get(clave(texto).replace(/^sin /, '')) ?? null;

/** A free text is its own name. */
export const nombreAlergeno = (alergia: string): string => NOMBRE_ALERGENO[alergia] ?? alergia;

export const nombresAlergenos = (alergias: readonly string[]): string[] => alergias.map(nombreAlergeno);

/** The given keys, each once, in the official order. */
export const ordenarAlergenos = (claves: Iterable<string>): ClaveAlergeno[] => {
  const presentes = new Set(claves);
  return CLAVES_ALERGENOS.filter((alergeno) => presentes.has(alergeno));
};

const MAX_ALERGIAS = 20;
const MAX_TEXTO_ALERGIA = 60;

/** Seafood is two of the fourteen: whoever declares it gets both. */
const alergiasDe = (texto: string): string[] =>
  /^(?:sin )?mariscos?$/.test(clave(texto)) ? ['crustaceos', 'moluscos'] : [claveAlergeno(texto) ?? texto];

/** The whole of an answer that declares nothing; among other answers it may mean something. */
export const diceNinguna = (dicho: unknown): boolean =>
  /^(?:no|nada|n\/a|(?:(?:no hay|no tiene|sin|ningun[ao]) ?)+(?:alergias?|observaciones|notas)?)\.?$/.test(
    clave(dicho),
  );

/** A customer's declared allergies: allergen keys where recognised, free texts otherwise, as declared. */
export function normalizarAlergias(valor: unknown): string[] {
  if (valor === undefined || valor === null) return [];
  const entradas: unknown[] = Array.isArray(valor) ? valor : String(valor).split(/[,;\n]/);
  const alergias = new Map<string, string>();
  for (const entrada of entradas) {
    if (typeof entrada !== 'string') continue;
    const texto = colapsar(entrada).slice(0, MAX_TEXTO_ALERGIA);
    if (!texto) continue;
    for (const alergia of alergiasDe(texto)) {
      if (!alergias.has(clave(alergia))) alergias.set(clave(alergia), alergia);
    }
  }
  if ([...alergias.values()].every(diceNinguna)) return [];
  return [...alergias.values()].slice(0, MAX_ALERGIAS);
}

/** As kitchens read them: «FRUTOS DE CÁSCARA, KIWI». */
export const textoAlergias = (alergias: readonly string[]): string =>
  nombresAlergenos(alergias).join(', ').toUpperCase();
