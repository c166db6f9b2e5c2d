// What a kitchen's ticket tells of the lines that it does not prepare, under the heading «sigue, sigue».
import {
  type IdCocina,
  ROLES_SIGUE,
  type RolesDeFamilia,
  type RolSigue,
} from '../../../comun/tipos/cocina.ts';
import type { DatosDeProducto, TipoPedido } from '../../../comun/tipos/pedido.ts';
import { leerJson } from '../../utils/json.ts';
import {
  NOMBRE_PRODUCTO_COSTE_EXTRA,
  NOMBRE_PRODUCTO_ENVIO_WEB,
} from '../pedidos/lineas/productosInternos.ts';
import { COCINAS } from './cocinasService.ts';

export type LineaDeComanda = Pick<
  DatosDeProducto,
  'producto_nombre' | 'producto_sin_cocina' | 'producto_en_sigue' | 'producto_sigue_json'
> & { cocina: number | null; cocina_prestada?: boolean };

/** Products whose lines are nothing to prepare. */
const LINEAS_INTERNAS: readonly string[] = [NOMBRE_PRODUCTO_ENVIO_WEB, NOMBRE_PRODUCTO_COSTE_EXTRA];

const ROL_SIN_OTRAS: RolSigue = 'detalle_sin_otras';

/** They list a line only on some orders, so they alone seldom make a kitchen print. */
const PAPELES_CONDICIONADOS: readonly (RolSigue | null)[] = ['detalle_si_solo', ROL_SIN_OTRAS];

export const esInterna = ({ producto_nombre }: { producto_nombre: string }): boolean =>
  LINEAS_INTERNAS.includes(producto_nombre);

/** `haySigue`: the heading prints. `detallados`: the lines listed under it. */
export function restoDeComanda<L extends LineaDeComanda>(
  lineas: readonly L[],
  cocina: number,
  tipo: TipoPedido,
): { haySigue: boolean; detallados: L[] } {
  const platos = lineas.filter((linea) => !esInterna(linea));
  const ajenas = platos
    .filter((linea) => linea.cocina !== cocina)
    .map((linea) => ({ linea, rol: rolEnSigue(linea, cocina, tipo) }));
  const hayOtrasFamilias =
    ajenas.some(({ rol }) => rol !== ROL_SIN_OTRAS) ||
    platos.some((linea) => linea.cocina === cocina && linea.cocina_prestada);
  const siNoHayOtras: RolSigue = hayOtrasFamilias ? 'sigue' : 'detalle';
  const visibles = ajenas
    .map(({ linea, rol }) => ({ linea, rol: rol === ROL_SIN_OTRAS ? siNoHayOtras : rol }))
    .filter(({ rol }) => rol !== 'nada');
  const solo = !visibles.some(({ rol }) => rol === 'sigue');
  return {
    haySigue: visibles.length > 0,
    detallados: visibles
      .filter(({ rol }) => rol === 'detalle' || (rol === 'detalle_si_solo' && solo))
      .map(({ linea }) => linea),
  };
}

/** For a line that the kitchen does not prepare. Without settings, tables keep their drinks at the bar. */
export function rolEnSigue(linea: LineaDeComanda, cocina: number, tipo: TipoPedido): RolSigue {
  if (linea.producto_sin_cocina) return 'nada';
  const rol = leerSigueJson(linea.producto_sigue_json)[cocina as IdCocina] ?? rolSinPapel(linea, tipo);
  if (rol !== 'detalle_llevar') return rol;
  return tipo === 'mesa' ? 'nada' : 'detalle';
}

function rolSinPapel({ producto_en_sigue, cocina }: LineaDeComanda, tipo: TipoPedido): RolSigue {
  const seVe = producto_en_sigue === null ? cocina !== null || tipo !== 'mesa' : producto_en_sigue === 1;
  return seVe ? 'detalle' : 'nada';
}

/** The family's roles; whatever is no role of a kitchen does not count. */
export function leerSigueJson(texto: string | null): RolesDeFamilia {
  const leido = leerJson<Record<string, unknown>>(texto);
  return Object.fromEntries(
    COCINAS.flatMap((id) => {
      const rol = ROLES_SIGUE.find((conocido) => conocido === leido?.[id]);
      return rol ? [[id, rol]] : [];
    }),
  );
}

/** A loose line: no kitchen prepares it, but its family asks to be shown on tickets. */
export const sinCocinaConAjustes = (linea: LineaDeComanda): boolean =>
  linea.cocina === null &&
  !linea.producto_sin_cocina &&
  !esInterna(linea) &&
  (linea.producto_en_sigue === 1 || tienePapeles(linea));

export const tienePapeles = ({ producto_sigue_json }: LineaDeComanda): boolean =>
  Object.keys(leerSigueJson(producto_sigue_json)).length > 0;

/** The role that the family was given for a kitchen, whatever the order. */
const papelPuesto = (linea: LineaDeComanda, cocina: IdCocina): RolSigue | null =>
  leerSigueJson(linea.producto_sigue_json)[cocina] ?? (linea.producto_en_sigue === 1 ? 'detalle' : null);

export const seDetallaEn = (linea: LineaDeComanda, cocina: IdCocina): boolean =>
  sinCocinaConAjustes(linea) && papelPuesto(linea, cocina) === 'detalle';

/** Kitchens that must print just to list loose lines, besides those that print anyway. */
export function cocinasParaDetallar(
  lineas: readonly LineaDeComanda[],
  imprimen: ReadonlySet<number>,
  tipo: TipoPedido,
): Set<IdCocina> {
  const sueltas = lineas.filter(sinCocinaConAjustes);
  const elegidas = new Set(COCINAS.filter((id) => sueltas.some((linea) => seDetallaEn(linea, id))));
  const laDetalla = (linea: LineaDeComanda, id: IdCocina): boolean =>
    restoDeComanda(lineas, id, tipo).detallados.includes(linea);
  for (const linea of sueltas) {
    if (COCINAS.some((id) => (imprimen.has(id) || elegidas.has(id)) && laDetalla(linea, id))) continue;
    const cocina = COCINAS.find(
      (id) => PAPELES_CONDICIONADOS.includes(papelPuesto(linea, id)) && laDetalla(linea, id),
    );
    if (cocina) elegidas.add(cocina);
  }
  return elegidas;
}
