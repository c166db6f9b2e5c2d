// The four menus as the editor names them, and what it makes of their flags.
import { CARTAS, type CartaDeCanal, COLUMNAS_CARTA, flagsNuevosDeCarta } from '../../../comun/cartas.ts';
import { CATEGORIAS_DE_SISTEMA } from '../../../comun/filasDeSistema.ts';
import type { Canal } from '../../../comun/tipos/canales.ts';
import type { CuerpoDeFamilia, Familia } from '../../../comun/tipos/familia.ts';
import type { CuerpoDeProducto, Producto } from '../../../comun/tipos/producto.ts';

/** `etiqueta` completes «la carta …»; `canal` is what the catalogue is asked for. */
export const CARTA_POR_ID: Readonly<
  Record<CartaDeCanal, { titulo: string; etiqueta: string; canal: Canal }>
> = {
  local: { titulo: 'Local', etiqueta: 'del local', canal: 'barra' },
  kiosko: { titulo: 'Kiosko', etiqueta: 'del kiosko', canal: 'kiosco' },
  web: { titulo: 'Web', etiqueta: 'web', canal: 'web' },
  domicilio: { titulo: 'Domicilio', etiqueta: 'de domicilio', canal: 'domicilio' },
};

export const CARTAS_CANAL = CARTAS.map((id) => ({ id, ...CARTA_POR_ID[id] }));

export const TIPOS_IVA = [10, 21, 4, 0];

export const CUAL_ES_EL_IVA =
  'Comida y bebidas sin alcohol: 10 %. Bebidas alcohólicas: 21 %, pero las que se sirven en el local suelen pagar el 10 %: pregunta a tu asesor.';

export const textoIva = (iva: number): string => `${String(iva).replace('.', ',')} %`;

/** By the exact name: any other family that the owner makes has to stay in sight. */
export const esFamiliaDeSistema = ({ nombre }: Familia): boolean =>
  CATEGORIAS_DE_SISTEMA.some((deSistema) => deSistema === nombre);

export const familiaEnCarta = (carta: CartaDeCanal, familia: Familia): boolean =>
  !esFamiliaDeSistema(familia) && Boolean(familia[COLUMNAS_CARTA[carta].fam]);

/** By its own flag; whether its family is in the menu is another question. */
export const productoEnCarta = (carta: CartaDeCanal, producto: Omit<Producto, 'titulos_pasos'>): boolean =>
  Boolean(producto[COLUMNAS_CARTA[carta].prod]);

/** What is made in the local tab keeps the server's defaults; in any other it is in that menu alone. */
export function canalesFamiliaNueva(carta: CartaDeCanal): CuerpoDeFamilia | null {
  const { visible_web: _, ...canales } = flagsNuevosDeCarta(carta);
  return carta === 'local' ? null : canales;
}

export function canalesProductoNuevo(carta: CartaDeCanal): CuerpoDeProducto {
  const { canal_web: _, ...canales } = flagsNuevosDeCarta(carta);
  return carta === 'local' ? {} : canales;
}
