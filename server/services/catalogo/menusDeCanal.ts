// The four menus: views over the one set of families and products, by a flag on each.
import { sinValor } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';

export const CARTAS = ['local', 'kiosko', 'web', 'domicilio'] as const;
export type CartaDeCanal = (typeof CARTAS)[number];

/** The flag of each menu on a family and on a product. */
export const COLUMNAS_CARTA = {
  local: { fam: 'canal_barra', prod: 'canal_barra' },
  kiosko: { fam: 'canal_kiosco', prod: 'canal_kiosco' },
  web: { fam: 'canal_web', prod: 'visible_web' },
  domicilio: { fam: 'canal_domicilio', prod: 'canal_domicilio' },
} as const satisfies Record<CartaDeCanal, { fam: string; prod: string }>;

const ALIAS_CARTA: Readonly<Record<string, CartaDeCanal>> = {
  local: 'local',
  barra: 'local',
  tpv: 'local',
  kiosko: 'kiosko',
  kiosco: 'kiosko',
  kiosk: 'kiosko',
  web: 'web',
  cartaweb: 'web',
  domicilio: 'domicilio',
  reparto: 'domicilio',
  adomicilio: 'domicilio',
};

export const esCarta = (valor: string): valor is CartaDeCanal =>
  (CARTAS as readonly string[]).includes(valor);

/** The menu that a value names; null for none given, which means all of them. */
export function normalizarCartaCanal(valor: unknown): CartaDeCanal | null {
  if (sinValor(valor)) return null;
  const nombre = String(valor)
    .toLowerCase()
    .replace(/[\s_-]+/g, '');
  const carta = Object.hasOwn(ALIAS_CARTA, nombre) ? ALIAS_CARTA[nombre] : undefined;
  if (!carta) throw fallo('carta no válida: debe ser "local", "kiosko", "web" o "domicilio"', 400);
  return carta;
}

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
