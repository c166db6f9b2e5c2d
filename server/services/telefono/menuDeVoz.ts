// An agent may send a set menu without its choices, and the chosen products as lines of their own, which would
// be charged twice. Where that is beyond doubt they are folded into the menu; any doubt changes nothing.
import { eurosTexto } from '../../../comun/dinero.ts';
import { esGrupoExtras } from '../../../comun/extras.ts';
import type { GrupoDeProducto, OpcionDeGrupo } from '../../../comun/tipos/producto.ts';
import type { Base } from '../../db/sqlite.ts';
import { gruposDeProductos } from '../catalogo/gruposService.ts';
import { leerProducto } from '../catalogo/productoCompleto.ts';
import type { DatosPedido } from '../pedidos/alta/crearPedido.ts';
import { type LineaPedida, productoPedible, valorarLinea } from '../pedidos/lineas/lineaNueva.ts';

export interface LineaDeAgente extends LineaPedida {
  producto_id: number;
  sin: string[];
  extras: unknown[];
}

/** A loose line, and an option of the menu that stands for its product. */
interface Encaje {
  linea: LineaDeAgente;
  paso: GrupoDeProducto;
  opcion: OpcionDeGrupo;
}

export function corregirMenusDeVoz(
  db: Base,
  lineas: LineaDeAgente[],
): Pick<DatosPedido, 'items' | 'aviso_menu' | 'historial'> {
  const [caso, otro] = menusConSueltas(db, lineas);
  if (!caso || otro || !sinDudas(caso.menu, caso.encajes)) return { items: lineas };
  const { menu, encajes } = caso;
  const plegado = {
    ...menu,
    selecciones: encajes.map(({ opcion }) => opcion.id),
    notas: [...notaDe(menu), ...encajes.flatMap(modificacionesDe)].join(', '),
  };
  // A choice in a step that is not asked would turn an order that can enter into a refused one.
  if (importeDeLineas(db, [plegado]) === null) return { items: lineas };
  const items = lineas
    .filter((linea) => !encajes.some((encaje) => encaje.linea === linea))
    .map((linea) => (linea === menu ? plegado : linea));
  const detalle = relato(leerProducto(db, menu.producto_id)?.nombre ?? '', encajes);
  const importes = antesYAhora(importeDeLineas(db, lineas), importeDeLineas(db, items));
  return {
    items,
    aviso_menu: 'corregido',
    historial: [{ evento: 'menu_corregido', detalle: detalle + importes }],
  };
}

function menusConSueltas(db: Base, lineas: LineaDeAgente[]): { menu: LineaDeAgente; encajes: Encaje[] }[] {
  const pasosDe = gruposDeProductos(
    db,
    lineas.map(({ producto_id }) => producto_id),
  );
  const sueltas = lineas.filter(({ producto_id }) => !pasosDe.has(producto_id));
  return lineas.flatMap((menu) => {
    const opciones = (pasosDe.get(menu.producto_id) ?? [])
      .filter(({ nombre }) => !esGrupoExtras(nombre))
      .flatMap((paso) => paso.opciones.map((opcion) => ({ paso, opcion })));
    const encajes = sueltas.flatMap((linea) =>
      opciones
        .filter(({ opcion }) => opcion.producto_id === linea.producto_id)
        .map((suya) => ({ linea, ...suya })),
    );
    return encajes.length ? [{ menu, encajes }] : [];
  });
}

/** Nothing is chosen yet, each line fits one option, and each step takes one line. */
function sinDudas(menu: LineaDeAgente, encajes: Encaje[]): boolean {
  const unidades = ({ cantidad }: LineaDeAgente) => Number(cantidad) || 1;
  return (
    !(Array.isArray(menu.selecciones) ? menu.selecciones.length : menu.selecciones) &&
    new Set(encajes.map(({ linea }) => linea)).size === encajes.length &&
    new Set(encajes.map(({ paso }) => paso)).size === encajes.length &&
    encajes.every(
      ({ linea, opcion }) => unidades(linea) === unidades(menu) && !linea.extras.length && !opcion.agotada,
    )
  );
}

const notaDe = ({ notas }: LineaDeAgente): string[] =>
  typeof notas === 'string' && notas.trim() ? [notas.trim()] : [];

/** Inside the menu each change names what it belongs to: «sin lechuga (Hamburguesa)». */
const modificacionesDe = ({ linea, opcion }: Encaje): string[] =>
  [...linea.sin.map((texto) => `sin ${texto.toLowerCase()}`), ...notaDe(linea)].map(
    (cambio) => `${cambio} (${opcion.texto})`,
  );

function relato(menu: string, encajes: Encaje[]): string {
  const lista = encajes.map(({ linea, opcion }) => {
    const cambios = [...linea.sin.map((texto) => `sin ${texto}`), ...notaDe(linea)].join(', ');
    return `«${opcion.texto}»${cambios && ` (${cambios})`}`;
  });
  const [pasa, quita] =
    encajes.length > 1
      ? ['pasan a ser opciones', 'quitan como líneas sueltas']
      : ['pasa a ser opción', 'quita como línea suelta'];
  const pasos = encajes.map(({ paso }) => paso.nombre).join(', ');
  return `Menú corregido automáticamente: ${lista.join(' y ')} ${pasa} de «${menu}» (${pasos}) y se ${quita}.`;
}

const antesYAhora = (antes: number | null, ahora: number | null): string =>
  antes === null || ahora === null
    ? ''
    : ` Importe de las líneas: antes ${eurosTexto(antes)}, ahora ${eurosTexto(ahora)} (carta).`;

/** Cents by the menu; null when some line cannot be priced. */
function importeDeLineas(db: Base, lineas: LineaDeAgente[]): number | null {
  try {
    return lineas
      .map((linea) =>
        valorarLinea(db, productoPedible(db, linea.producto_id), linea, { exigirObligatorios: false }),
      )
      .reduce((suma, { precio_unitario, cantidad }) => suma + precio_unitario * cantidad, 0);
  } catch {
    return null;
  }
}
