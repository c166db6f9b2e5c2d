// The menu in the format of the online-menu service and within its limits. The order of the keys enters its hash.
import type { GrupoDeProducto, Producto } from '../../../comun/tipos/producto.ts';
import type { Base } from '../../db/sqlite.ts';
import { recortar } from '../../utils/recortar.ts';
import { alergenosDeProductos } from '../catalogo/alergenosService.ts';
import { condicionSql } from '../catalogo/canalesService.ts';
import { gruposDeProductos } from '../catalogo/gruposService.ts';
import { ingredientesDeProductos } from '../catalogo/ingredientesService.ts';
import { opcionesDeProductos } from '../catalogo/productoCompleto.ts';
import { getConfig } from '../config/configService.ts';

/**
 * In cents, so 100 000 is 1.000 €, itself still allowed. Product prices and option supplements
 * share this bound through `esImporte`.
 */
const MAX_CENTIMOS = 100_000;
const MAX_PRODUCTOS = 2000;
const MAX_CATEGORIAS = 100;
const MAX_GRUPOS = 10;
const MAX_OPCIONES_DE_GRUPO = 40;
/**
 * Counted after the empty texts are dropped. What exceeds it is cut without a warning, unlike the
 * options of a group.
 */
const MAX_OPCIONES_SIMPLES = 20;

type Fila = Producto & { familia: string };

/**
 * Photos are sent and removed under this same ref, and an incoming web order is matched to its
 * product by reading the number back after the `P`. A new format has to change there too.
 */
export const refDeProducto = (id: number): string => `P${id}`;

/** `publicados` are the rows behind the menu's products; `advertencias` tell what had to be left out. */
export function construirCarta(db: Base) {
  // The ids break ties in `orden`, so an unchanged catalogue gives the same sequence, and so the
  // same hash, on every run.
  const filas = db
    .prepare(
      `SELECT p.id, p.categoria_id, p.nombre, p.descripcion, p.precio, p.disponible, p.stock_gestionado,
        p.stock_actual, p.foto_path, c.nombre AS familia
      FROM productos p JOIN categorias c ON c.id = p.categoria_id
      WHERE ${condicionSql('web')} ORDER BY c.orden, c.id, p.orden, p.id`,
    )
    .all() as unknown as Fila[];
  const advertencias: string[] = [];
  const productoParaWeb = prepararProductos(db, filas, advertencias);
  const categorias = new Map<number, { ref: string; nombre: string; orden: number }>();
  const productos: ReturnType<typeof productoParaWeb>[] = [];
  const publicados: Pick<Producto, 'id' | 'foto_path'>[] = [];

  for (const fila of filas) {
    const { nombre, precio, categoria_id } = fila;
    // `esImporte` lets negative amounts through because a supplement may lower the price; a
    // product's own price may not be below 0.
    if (!esImporte(precio) || precio < 0) {
      advertencias.push(`"${nombre}" no se publica: el precio debe estar entre 0 y 1.000 €`);
    } else if (productos.length === MAX_PRODUCTOS) {
      advertencias.push(`Solo se publican ${MAX_PRODUCTOS} productos`);
      // Every later row would meet the same limit, so one warning stands for them all.
      break;
    } else if (categorias.size === MAX_CATEGORIAS && !categorias.has(categoria_id)) {
      // No break here: later rows may belong to a category that is already in, and those still
      // fit.
      advertencias.push(`"${nombre}" no se publica: máximo ${MAX_CATEGORIAS} categorías`);
    } else {
      // A category enters with its first accepted product, so none goes up empty. The size is read
      // before the insertion: the first gets `orden` 1, and later products of that category leave
      // its entry as it is.
      categorias.getOrInsert(categoria_id, {
        ref: `C${categoria_id}`,
        nombre: recortar(fila.familia, 60) || `Categoría ${categoria_id}`,
        orden: categorias.size + 1,
      });
      // The length is read before the push, so positions run 0, 1, 2 with no gap for rows left
      // out.
      productos.push(productoParaWeb(fila, productos.length));
      publicados.push(fila);
    }
  }
  return { carta: { categorias: [...categorias.values()], productos }, advertencias, publicados };
}

/** Reads each child table once, and gives the function that writes one product. */
function prepararProductos(db: Base, filas: readonly Fila[], advertencias: string[]) {
  const ids = filas.map(({ id }) => id);
  const ingredientes = ingredientesDeProductos(db, ids);
  const alergenos = alergenosDeProductos(db, ids);
  const opciones = opcionesDeProductos(db, ids);
  const grupos = gruposDeProductos(db, ids);
  // Only an explicit 'no' turns stock control off; a setting never saved counts as on.
  const conStock = getConfig(db, 'inventario_habilitado') !== 'no';

  // With stock control on, a managed product with 0, negative or null stock goes out as
  // unavailable, whatever its own `disponible` says. Warnings are added as each product is
  // written, so rows left out of the menu give none from here.
  return ({ id, nombre, ...fila }: Fila, orden: number) => ({
    ref: refDeProducto(id),
    categoria: `C${fila.categoria_id}`,
    nombre: recortar(nombre, 80),
    precio_cents: fila.precio,
    canales: ['web'],
    disponible:
      Boolean(fila.disponible) && !(conStock && fila.stock_gestionado && (fila.stock_actual ?? 0) <= 0),
    orden,
    descripcion: siHay(recortar(fila.descripcion, 400)),
    ingredientes: siHay(textosCortos(ingredientes.get(id))),
    alergenos: siHay(alergenos.get(id) ?? []),
    opciones: siHay(
      textosCortos(opciones.get(id))
        .slice(0, MAX_OPCIONES_SIMPLES)
        .map((texto) => ({ texto, suplemento_cents: 0 })),
    ),
    grupos: siHay(gruposParaWeb(grupos.get(id) ?? [], (aviso) => advertencias.push(`"${nombre}": ${aviso}`))),
  });
}

function gruposParaWeb(pasos: readonly GrupoDeProducto[], advertir: (aviso: string) => void) {
  const grupos = [];
  for (const paso of pasos) {
    if (paso.solo_si) {
      const { grupo, opcion } = paso.solo_si;
      advertir(
        `el paso "${paso.nombre}" solo sale en Tavol si en «${grupo}» se elige «${opcion}»; en la carta web se publica siempre y sin obligar a elegir`,
      );
    }
    const nombre = recortar(paso.nombre, 60);
    const todas = opcionesParaWeb(paso, advertir);
    // A step without a name or a usable option is skipped before the group limit is tested, so it
    // takes up none of the ten places.
    if (!nombre || !todas.length) continue;
    const opciones = todas.slice(0, MAX_OPCIONES_DE_GRUPO);
    if (opciones.length < todas.length)
      advertir(`en "${nombre}" solo se publican ${opciones.length} opciones`);
    if (grupos.length === MAX_GRUPOS) {
      advertir(`solo se publican ${MAX_GRUPOS} grupos de opciones`);
      break;
    }
    // The maximum is held between 1 and the options really published: 0 becomes 1, and 5 with only
    // 3 options becomes 3. A conditional step is never mandatory, since it is shown even to
    // customers whose choice does not call for it.
    grupos.push({
      ref: `G${paso.id}`,
      nombre,
      obligatorio: paso.obligatorio && !paso.solo_si,
      max_selecciones: Math.min(Math.max(1, paso.max_selecciones), opciones.length),
      opciones,
    });
  }
  return grupos;
}

/**
 * A sold-out option stays in the list with its flag; only an empty text or a supplement out of
 * range removes one.
 */
const opcionesParaWeb = ({ opciones }: GrupoDeProducto, advertir: (aviso: string) => void) =>
  opciones.flatMap(({ id, suplemento, agotada, ...opcion }) => {
    const texto = recortar(opcion.texto, 80);
    if (!texto) return [];
    if (esImporte(suplemento)) return [{ ref: `O${id}`, texto, suplemento_cents: suplemento, agotada }];
    advertir(`la opción "${texto}" no se publica: suplemento fuera de rango`);
    return [];
  });

/**
 * Fractions and NaN fail as well: -150 passes, 99.5 and 100 001 do not.
 */
const esImporte = (centimos: number): boolean =>
  Number.isInteger(centimos) && Math.abs(centimos) <= MAX_CENTIMOS;

/**
 * A product with no entry in the map arrives as undefined and gives an empty list, which `siHay`
 * then leaves out of the JSON.
 */
const textosCortos = (textos: readonly string[] = []): string[] =>
  textos.map((texto) => recortar(texto, 60)).filter(Boolean);

/** JSON leaves out a key whose value is undefined. */
const siHay = <T extends { length: number }>(valor: T): T | undefined => (valor.length ? valor : undefined);
