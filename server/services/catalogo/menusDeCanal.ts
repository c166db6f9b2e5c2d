// The names by which requests and files may call each of the four menus.
import type { CartaDeCanal } from '../../../comun/cartas.ts';
import { sinValor } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';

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
