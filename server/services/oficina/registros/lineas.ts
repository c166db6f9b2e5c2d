// The lines of a sale: the product at its own price, and what its note adds or takes away as modifiers.
import { leerParteExtra } from '../../../../comun/extras.ts';
import { PRODUCTO_TELEFONO } from '../../../../comun/filasDeSistema.ts';
import { clave } from '../../../../comun/nombres.ts';
import { partesDeNota } from '../../../../comun/notas.ts';
import type { Base } from '../../../db/sqlite.ts';
import type { Registro } from '../../../utils/json.ts';
import { recortar } from '../../../utils/recortar.ts';
import { euros, sinVacios } from '../valores.ts';

const MAX_MODIFICADORES = 30;

export interface LineaVendida {
  /** Null when only the summary of a deleted order is left. */
  producto_id: number | null;
  producto: string;
  categoria: string | null;
  /** Of its invoice, when that was registered outside; else the product's. */
  iva_porcentaje: number | null;
  cantidad: number;
  /**
   * In cents, as charged: any staff discount is already in it, and so are the supplements of the
   * modifiers.
   */
  precio_unitario: number;
  /**
   * In cents, before the staff discount. Null or zero means that there is none to spread over the
   * modifiers.
   */
  precio_sin_dto: number | null;
  notas: string | null;
}

interface Modificador {
  /**
   * Absent when no row of the product matched, as for an extra read from the note itself.
   */
  id?: string;
  nombre: string;
  tipo: 'sin' | 'menu' | 'extra' | 'opcion';
  cantidad: number;
  /** Of one time, in cents. */
  precio: number;
  /** Of all its times, in cents. */
  importe: number;
}

/**
 * The inner join drops an item whose product row is gone, while one without a category stays with
 * a null there.
 */
export const lineasDe = (db: Base, pedidoId: number): LineaVendida[] =>
  db.sql.all<LineaVendida>`SELECT i.producto_id, p.nombre AS producto, c.nombre AS categoria,
      coalesce(i.iva_facturado, p.iva_porcentaje) AS iva_porcentaje, i.cantidad, i.precio_unitario, i.precio_sin_dto, i.notas
    FROM items_pedido i JOIN productos p ON p.id = i.producto_id LEFT JOIN categorias c ON c.id = p.categoria_id
    WHERE i.pedido_id = ${pedidoId} ORDER BY i.id`;

/** A voice order that was never split into products: its note is all that it says. */
const esLineaDeVoz = ({ producto }: LineaVendida): boolean => producto === PRODUCTO_TELEFONO;

/**
 * The charged price is split, not increased: the supplements come off the unit price and travel as
 * modifiers. Two units at 1150 cents with an extra of 150 give importe 23, precio_unitario 10 and
 * a modifier of 1.5.
 */
export function lineaDeVenta(db: Base, linea: LineaVendida): Registro {
  const { cantidad, precio_unitario: precio } = linea;
  const importe = euros(precio * cantidad);
  if (esLineaDeVoz(linea)) {
    const producto = recortar(linea.notas, 200) || 'Pedido telefónico';
    return { producto, cantidad, precio_unitario: euros(precio), importe };
  }
  const leidos = modificadoresDe(db, linea);
  // The supplements are discounted before they are subtracted, because precio_unitario is already
  // the discounted price.
  const modificadores = conDescuento(linea, leidos.modificadores);
  return sinVacios({
    producto: recortar(linea.producto, 200),
    producto_id: linea.producto_id?.toString(),
    categoria: recortar(linea.categoria, 100),
    cantidad,
    precio_unitario: euros(precio - suplementoDe(modificadores)),
    importe,
    nota: recortar(leidos.libres.join(', '), 200),
    modificadores: modificadores.length ? modificadores.slice(0, MAX_MODIFICADORES).map(comoViaja) : null,
  });
}

const suplementoDe = (modificadores: Modificador[]): number =>
  modificadores.reduce((suma, { importe }) => suma + importe, 0);

/**
 * A modifier without an id goes without that field, but a price of zero stays.
 */
const comoViaja = ({ id, nombre, tipo, cantidad, precio }: Modificador): Registro =>
  sinVacios({ id, nombre: recortar(nombre, 120), tipo, cantidad, precio: euros(precio) });

/** The staff discount reprices each supplement on its own; the product takes the rest. */
function conDescuento(linea: LineaVendida, modificadores: Modificador[]): Modificador[] {
  const entero = linea.precio_sin_dto ?? 0;
  // This also keeps the division below from having a zero divisor.
  if (entero <= 0 || !suplementoDe(modificadores)) return modificadores;
  return modificadores.map((modificador) => {
    // Rounded for one time and then multiplied, so that importe stays a multiple of precio. With
    // 1000 cents reduced to 850, an extra of 75 becomes 64, and two of them 128.
    const precio = Math.round(modificador.precio * (linea.precio_unitario / entero));
    return { ...modificador, precio, importe: precio * modificador.cantidad };
  });
}

type Opcion = { id: number; texto: string; suplemento: number };

/** The parts of the note that the product recognises, and the rest. */
function modificadoresDe(db: Base, { notas, producto_id }: LineaVendida) {
  const modificadores: Modificador[] = [];
  const libres: string[] = [];
  const partes = partesDeNota(notas);
  if (!partes.length) return { modificadores, libres };

  // With a null producto_id the three queries find nothing, since no row equals NULL in SQL. Only
  // removals and priced extras are then recognised.
  const dePasos = db.sql.all<Opcion>`SELECT o.id, o.texto, o.suplemento FROM producto_grupo_opciones o
    JOIN producto_grupos g ON g.id = o.grupo_id WHERE g.producto_id = ${producto_id} ORDER BY o.id`;
  const simples = db.sql.all<Opcion>`SELECT id, texto, 0 AS suplemento FROM producto_opciones
    WHERE producto_id = ${producto_id} ORDER BY id`;
  const ingredientes = db.sql.all<Opcion>`SELECT id, texto, 0 AS suplemento FROM producto_ingredientes
    WHERE producto_id = ${producto_id} ORDER BY id`;

  // The first form that fits wins: removal, step option, simple option, extra. Null sends the part
  // to the free text of the note.
  function reconocer(parte: string): Modificador | null {
    const buscada = clave(parte);
    // Both sides go through clave before they are compared. Of several equal texts the lowest id
    // wins, by the order of the queries.
    const entre = (opciones: Opcion[], cual = buscada) => opciones.find(({ texto }) => clave(texto) === cual);
    const una = (precio = 0) => ({ cantidad: 1, precio, importe: precio });
    // Tested first, so an option whose own text begins this way is taken as a removal too.
    if (buscada.startsWith('sin ')) {
      // For "sin cebolla" the ingredient looked for is "cebolla". If the product has none, the
      // removal is still sent, without an id.
      const quitado = entre(ingredientes, buscada.slice('sin '.length));
      return { ...(quitado && { id: `i${quitado.id}` }), nombre: conMayuscula(parte), tipo: 'sin', ...una() };
    }
    const dePaso = entre(dePasos);
    if (dePaso) {
      const { id, texto, suplemento } = dePaso;
      // The ids come from three tables and may coincide; the letters m, o and i keep them apart.
      return { id: `m${id}`, nombre: texto, tipo: suplemento > 0 ? 'extra' : 'menu', ...una(suplemento) };
    }
    const simple = entre(simples);
    if (simple) return { id: `o${simple.id}`, nombre: simple.texto, tipo: 'opcion', ...una() };
    const extra = leerParteExtra(parte);
    if (!extra) return null;
    const { nombre, veces, unidad, importe } = extra;
    // The note itself gives the times and the price, so no table is consulted.
    return { nombre: conMayuscula(nombre), tipo: 'extra', cantidad: veces, precio: unidad, importe };
  }

  for (const parte of partes) {
    const modificador = reconocer(parte);
    if (modificador) modificadores.push(modificador);
    else libres.push(parte);
  }
  return { modificadores, libres };
}

const conMayuscula = (texto: string): string => texto.charAt(0).toUpperCase() + texto.slice(1);
