// The four menus: views over the one set of families and products, by a flag on each.

export const CARTAS = ['local', 'kiosko', 'web', 'domicilio'] as const;
export type CartaDeCanal = (typeof CARTAS)[number];

/** The flag of each menu on a family and on a product. */
export const COLUMNAS_CARTA = {
  local: { fam: 'canal_barra', prod: 'canal_barra' },
  kiosko: { fam: 'canal_kiosco', prod: 'canal_kiosco' },
  web: { fam: 'canal_web', prod: 'visible_web' },
  domicilio: { fam: 'canal_domicilio', prod: 'canal_domicilio' },
} as const satisfies Record<CartaDeCanal, { fam: string; prod: string }>;

export const esCarta = (valor: unknown): valor is CartaDeCanal => CARTAS.some((carta) => carta === valor);

/** Flags of a row made for one menu only; the voice agents follow the local menu. */
export const flagsNuevosDeCarta = (carta: CartaDeCanal) => {
  const en = (menu: CartaDeCanal): 0 | 1 => (carta === menu ? 1 : 0);
  return {
    canal_barra: en('local'),
    canal_kiosco: en('kiosko'),
    canal_web: en('web'),
    visible_web: en('web'),
    canal_telefono: en('local'),
    canal_domicilio: en('domicilio'),
  };
};

export const FORMATO_CARTAS = 'tavol-cartas';

/** Any other document counts as the file of one menu. */
export const esArchivoDeCartas = (valor: unknown): valor is Record<string, unknown> =>
  typeof valor === 'object' && valor !== null && 'formato' in valor && valor.formato === FORMATO_CARTAS;
