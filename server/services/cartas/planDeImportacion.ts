// What importing the file of one menu would do, worked out without changing the catalogue.
import type { CartaDeCanal } from '../../../comun/cartas.ts';
import { esCategoriaDeSistema, esProductoDeSistema } from '../../../comun/filasDeSistema.ts';
import { colapsar } from '../../../comun/nombres.ts';
import type { MensajeDeArchivo, ModoDeImportacion } from '../../../comun/tipos/cartaArchivo.ts';
import type { Base } from '../../db/sqlite.ts';
import { sinValor } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';
import { quitarOpcionesSobrantes } from '../catalogo/ingredientesService.ts';
import { normalizarCartaCanal } from '../catalogo/menusDeCanal.ts';
import { tavolId } from '../gestion/tavolId.ts';
import { camposDeFamilia, camposDeProducto } from './camposQueCambian.ts';
import {
  archivoNoValido,
  type FamiliaDeArchivo,
  normalizarCarta,
  type ProductoDeArchivo,
} from './cartaFormato.ts';
import { buscadorDeVinculos, type Enlazable, emparejarArchivo, type Parejas } from './emparejar.ts';
import {
  type Estado,
  type FamiliaLeida,
  familiasDe,
  leerEstado,
  type ProductoLeido,
  productosDe,
} from './estadoCarta.ts';

/** Each answers why replacing must leave that row alone, or null. */
export interface Conservar {
  producto?(producto: ProductoLeido, estado: Estado): string | null;
  categoria?(familia: FamiliaLeida, estado: Estado): string | null;
}

export interface AjustesDePlan {
  /** The menu that the file enters; without one it describes the whole catalogue, channels included. */
  canal?: unknown;
  conservar?: Conservar;
  /** A reviewed product whose allergens change goes back to not reviewed. */
  alergenosSinRevisar?: boolean;
  /** The place of a family, or of a product in it, by name keys, for a file that does not say it. */
  ordenDe?(familia: string, producto?: string): number | undefined;
}

interface Accion<A, F> {
  /** What is to be stored: it always has its position, resolved links and, for one menu, no channels. */
  archivo: A;
  /** Absent for a new row. */
  existente: F | undefined;
  campos: string[];
}

export type AccionDeProducto = Accion<ProductoDeArchivo, ProductoLeido>;

export interface AccionDeFamilia extends Accion<FamiliaDeArchivo, FamiliaLeida> {
  productos: AccionDeProducto[];
}

export type Conservados = Record<
  'productos' | 'categorias',
  { id: number; nombre: string; motivo: string }[]
>;

/** Good only until anything else runs: it describes the catalogue as it was read. */
export interface Plan {
  modo: ModoDeImportacion;
  canal: CartaDeCanal | null;
  estado: Estado;
  /** The file comes from this same installation, so its ids name rows of this base. */
  idsVigentes: boolean;
  advertencias: MensajeDeArchivo[];
  familias: AccionDeFamilia[];
  /** What replacing hides or, for one menu, takes out of it. */
  sobran: { productos: ProductoLeido[]; categorias: FamiliaLeida[] };
  conservados: Conservados;
}

/** Plans made in one go may share one `leido`, since planning leaves it as it is. */
export function planDeImportacion(
  db: Base,
  entrada: unknown,
  modoPedido?: unknown,
  ajustes: AjustesDePlan = {},
  leido?: Estado,
): Plan {
  const modo = normalizarModo(modoPedido);
  const canal = normalizarCartaCanal(ajustes.canal);
  const { carta, errores, advertencias } = normalizarCarta(entrada);
  if (!carta) throw archivoNoValido(errores, advertencias);
  const estado = leido ?? leerEstado(db);
  const idsVigentes = !!carta.instalacion && carta.instalacion === tavolId(db);
  const delArchivo = carta.categorias.filter(({ nombre }) => {
    const mensaje = 'es una familia de sistema: no se toca (se ignora, con sus productos)';
    return !(esCategoriaDeSistema(nombre) && advertencias.push({ ruta: `categorias[«${nombre}»]`, mensaje }));
  });
  const plan: Plan = {
    modo,
    canal,
    estado,
    idsVigentes,
    advertencias,
    familias: [],
    sobran: { productos: [], categorias: [] },
    conservados: { productos: [], categorias: [] },
  };
  const parejas = emparejarArchivo(delArchivo, estado.categorias, canal, idsVigentes);
  if (modo === 'sustituir') apartarLoQueSobra(plan, delArchivo, parejas, ajustes.conservar ?? {});
  completarOrden(delArchivo, ajustes.ordenDe);
  plan.familias = planearFamilias(plan, delArchivo, parejas);
  if (ajustes.alergenosSinRevisar)
    plan.familias.flatMap(({ productos }) => productos).forEach(quitarRevision);
  return plan;
}

function normalizarModo(modo: unknown): ModoDeImportacion {
  if (sinValor(modo)) return 'anadir';
  if (modo === 'anadir' || modo === 'sustituir') return modo;
  throw fallo('modo no válido: debe ser "anadir" o "sustituir"', 400);
}

function completarOrden(delArchivo: FamiliaDeArchivo[], ordenDe?: AjustesDePlan['ordenDe']): void {
  for (const [i, familia] of delArchivo.entries()) {
    familia.orden ??= ordenDe?.(familia.clave) ?? i;
    for (const [j, producto] of familia.productos.entries()) {
      producto.orden ??= ordenDe?.(familia.clave, producto.clave) ?? j;
    }
  }
}

type Vincular = ReturnType<typeof buscadorDeVinculos>;

function planearFamilias(plan: Plan, delArchivo: FamiliaDeArchivo[], parejas: Parejas): AccionDeFamilia[] {
  const { estado, canal } = plan;
  // An option linked to a product that this import hides would be sold out for ever.
  const ocultos = new Set(canal ? [] : plan.sobran.productos);
  const vincular = buscadorDeVinculos([
    ...productosDe(estado.productos, null).flatMap((producto) =>
      producto.familia && !ocultos.has(producto) ? [{ familia: producto.familia, producto }] : [],
    ),
    ...delArchivo.flatMap((familia) =>
      familia.productos
        .filter(({ nombre }) => !esProductoDeSistema(nombre))
        .map((producto) => ({ familia, producto })),
    ),
  ]);
  return delArchivo.map((archivo) => {
    const existente = parejas.familias.get(archivo);
    if (canal) archivo.canales = undefined;
    return {
      archivo,
      existente,
      campos: existente ? camposDeFamilia(estado, existente, archivo, canal) : [],
      productos: planearProductos(plan, archivo, parejas, vincular),
    };
  });
}

function planearProductos(
  plan: Plan,
  familia: FamiliaDeArchivo,
  parejas: Parejas,
  vincular: Vincular,
): AccionDeProducto[] {
  const { estado, canal } = plan;
  return familia.productos.flatMap((archivo) => {
    const donde = { familia, producto: archivo };
    if (esProductoDeSistema(archivo.nombre)) {
      plan.advertencias.push({
        ruta: rutaDe(donde),
        mensaje: 'es un producto de sistema: no se toca (se ignora)',
      });
      return [];
    }
    const existente = parejas.productos.get(archivo);
    if (canal) Object.assign(archivo, { canales: undefined, web: undefined });
    resolverVinculos(plan, donde, existente, vincular);
    // Its new ingredients make the stored «Sin …» options needless.
    if (existente && archivo.ingredientes?.length) {
      archivo.opciones ??= quitarOpcionesSobrantes(
        estado.opcionesDe(existente.id).map(colapsar),
        archivo.ingredientes,
      );
    }
    return [
      { archivo, existente, campos: existente ? camposDeProducto(estado, existente, archivo, canal) : [] },
    ];
  });
}

const rutaDe = ({ familia, producto }: Enlazable): string =>
  `categorias[«${familia.nombre}»].productos[«${producto.nombre}»]`;

function resolverVinculos(
  plan: Plan,
  donde: Enlazable & { producto: ProductoDeArchivo },
  existente: ProductoLeido | undefined,
  vincular: Vincular,
) {
  const guardados = existente ? plan.estado.gruposDe(existente.id) : [];
  for (const [i, grupo] of (donde.producto.grupos ?? []).entries()) {
    for (const [j, opcion] of grupo.opciones.entries()) {
      if (!opcion.vinculo) continue;
      const hoy = plan.estado.vinculoA(guardados[i]?.opciones[j]?.producto_id ?? null);
      const resuelto = vincular(opcion.vinculo, donde, hoy);
      if (resuelto === undefined) {
        plan.advertencias.push({
          ruta: `${rutaDe(donde)}.grupos[${i}].opciones[${j}].producto`,
          mensaje: `el producto vinculado «${opcion.vinculo.nombre}» no existe: la opción se guarda como texto`,
        });
      }
      opcion.vinculo = resuelto ?? null;
    }
  }
}

function quitarRevision({ archivo, existente, campos }: AccionDeProducto): void {
  if (!existente?.fila.alergenos_revisados || !campos.includes('alergenos')) return;
  archivo.alergenosRevisados = false;
  if (!campos.includes('alergenos_revisados')) campos.push('alergenos_revisados');
}

function apartarLoQueSobra(
  { estado, canal, sobran, conservados }: Plan,
  delArchivo: FamiliaDeArchivo[],
  parejas: Parejas,
  conservar: Conservar,
): void {
  const traidos = new Set([...parejas.familias.values(), ...parejas.productos.values()]);
  const nombradas = new Set(delArchivo.map(({ clave }) => clave));
  const conConservados = new Set<FamiliaLeida>();
  for (const producto of productosDe(estado.productos, canal)) {
    if (traidos.has(producto) || !producto.familia) continue;
    const motivo = conservar.producto?.(producto, estado);
    if (motivo) {
      conservados.productos.push({ id: producto.id, nombre: producto.nombre, motivo });
      conConservados.add(producto.familia);
    } else sobran.productos.push(producto);
  }
  for (const familia of familiasDe(estado.categorias, canal)) {
    if (traidos.has(familia) || nombradas.has(familia.clave)) continue;
    const motivo =
      conservar.categoria?.(familia, estado) || (conConservados.has(familia) && 'con_productos_conservados');
    if (motivo) conservados.categorias.push({ id: familia.id, nombre: familia.nombre, motivo });
    else sobran.categorias.push(familia);
  }
}
