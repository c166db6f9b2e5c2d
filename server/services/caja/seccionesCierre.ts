// The sales and voids sections of a close-out report.

import { PRINCIPAL } from '../../../comun/tipos/equipo.ts';
import type { Seccion, SeccionesDeVentas, Valor } from '../../../comun/tipos/informeCierre.ts';
import type { TipoPedido } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';
import { fechaDeUtc } from '../../utils/fechas.ts';
import { ivaLocal } from '../config/datosLocal.ts';
import { leerHoras } from '../config/jornadaService.ts';
import { lectorDeNombres } from '../equipos/equiposService.ts';
import { type Anulacion, listar as listarAnulaciones } from '../pedidos/borrados/anulacionesService.ts';
import { type PeriodoDeVentas, type Venta, ventasEntre } from './ventasPeriodo.ts';

/**
 * The order is that of the rows in the report: salones sorts by the position in this list.
 */
const ZONAS = ['Terraza', 'Salón', 'Barra', 'Otras mesas', 'Sin mesa', 'Recogida', 'Domicilio'] as const;
type Zona = (typeof ZONAS)[number];

/**
 * Other initials give undefined despite the type, which is why zonaDe needs its fallback.
 */
const LETRA_ZONA: Readonly<Record<string, Zona>> = { T: 'Terraza', S: 'Salón', B: 'Barra' };

/**
 * Keyed by the type of the void, so a new type does not compile until it has its text here.
 */
const TIPOS_ANULACION: Readonly<Record<Anulacion['tipo'], string>> = {
  linea: 'Línea quitada',
  cantidad: 'Cantidad rebajada',
  pedido: 'Pedido borrado',
  cancelado: 'Pedido cancelado',
};

/** The sections asked for over several periods, and what was sold in them. */
export function partes(
  db: Base,
  periodos: PeriodoDeVentas[],
  secciones: readonly Seccion[],
): Partial<SeccionesDeVentas> & { vendido: number } {
  // Nothing removes duplicates here, so periods of the same till must not overlap, or a sale would
  // count twice.
  const ventas = periodos.flatMap((periodo) => ventasEntre(db, periodo));
  // Takes a function, not a value, so that a section nobody asked for costs no grouping and no
  // query.
  const pedida = <S>(seccion: Seccion, construir: () => S): S | undefined =>
    secciones.includes(seccion) ? construir() : undefined;
  // `vendido` is summed whatever the sections, from the order totals. For the bands, a `finMin` of
  // 330 gives hour 5.
  return {
    salones: pedida('salones', () => salones(ventas)),
    tramos: pedida('tramos', () => tramos(ventas, Math.floor(leerHoras(db).finMin / 60))),
    articulos: pedida('articulos', () => articulos(ventas)),
    familias: pedida('familias', () => familias(ventas)),
    anulaciones: pedida('anulaciones', () => anulaciones(db, periodos)),
    vendido: ventas.reduce((total, venta) => total + venta.total, 0),
  };
}

/**
 * The order type wins over the table. Otherwise the first letter decides, after trimming and in
 * either case: ' t4' is 'Terraza', '12' is 'Otras mesas', and a blank or null table is 'Sin mesa'.
 */
function zonaDe({ tipo, mesa_numero }: { tipo: TipoPedido; mesa_numero: string | null }): Zona {
  if (tipo === 'delivery') return 'Domicilio';
  if (tipo === 'recogida') return 'Recogida';
  const mesa = (mesa_numero ?? '').trim();
  return mesa ? (LETRA_ZONA[mesa.charAt(0).toUpperCase()] ?? 'Otras mesas') : 'Sin mesa';
}

function salones(ventas: Venta[]): SeccionesDeVentas['salones'] {
  const filas = agrupar(ventas.map((venta) => deVenta(zonaDe(venta), venta)))
    .map(({ clave, cuenta, ...valor }) => ({ zona: clave, pedidos: cuenta, ...valor }))
    .sort((a, b) => ZONAS.indexOf(a.zona) - ZONAS.indexOf(b.zona));
  return { filas, total: { ...sumarValor(filas), pedidos: sumar(filas, 'pedidos') } };
}

/** By the hour in which the order was made; the bands begin where the business day does. */
function tramos(ventas: Venta[], horaFin: number): SeccionesDeVentas['tramos'] {
  // Position of an hour within the business day: with `horaFin` 5, hour 5 gives 0, 23 gives 18 and
  // 4 gives 23. The 24 is added because % keeps the sign of a negative number.
  const enLaJornada = (hora: number): number => (hora - horaFin + 24) % 24;
  // The remainder makes the band after 23 end at 00:00 and not at 24:00.
  const enPunto = (hora: number): string => `${String(hora % 24).padStart(2, '0')}:00`;
  // The hour is the server's local one. The same hour of different days falls into one band, and
  // an hour without sales gets no row.
  const filas = agrupar(ventas.map((venta) => deVenta(fechaDeUtc(venta.created_at).getHours(), venta)))
    .map(({ clave: hora, cuenta, ...valor }) => ({
      hora,
      tramo: `${enPunto(hora)}-${enPunto(hora + 1)}`,
      pedidos: cuenta,
      ...valor,
    }))
    .sort((a, b) => enLaJornada(a.hora) - enLaJornada(b.hora));
  return { filas, total: { ...sumarValor(filas), pedidos: sumar(filas, 'pedidos') } };
}

const ORDEN = new Intl.Collator('es');

function articulos(ventas: Venta[]): SeccionesDeVentas['articulos'] {
  // A Map tells arrays apart by identity, so family and name are joined into one string; JSON
  // keeps the border between them, whatever characters they hold.
  const filas = agrupar(deLineas(ventas, ({ familia, nombre }) => JSON.stringify([familia, nombre])))
    .map(({ clave, cuenta, ...valor }) => {
      const [familia, articulo] = JSON.parse(clave) as [string, string];
      return { articulo, familia, unidades: cuenta, ...valor };
    })
    .sort(
      (a, b) =>
        ORDEN.compare(a.familia, b.familia) ||
        b.unidades - a.unidades ||
        ORDEN.compare(a.articulo, b.articulo),
    );
  return { filas, total: { ...sumarValor(filas), unidades: sumar(filas, 'unidades') } };
}

function familias(ventas: Venta[]): SeccionesDeVentas['familias'] {
  // Best seller first by amount with tax, unlike the articles, which go by family name and then by
  // units.
  const filas = agrupar(deLineas(ventas, ({ familia }) => familia))
    .map(({ clave, cuenta, ...valor }) => ({ familia: clave, unidades: cuenta, ...valor }))
    .sort((a, b) => b.importe - a.importe || ORDEN.compare(a.familia, b.familia));
  return { filas, total: { ...sumarValor(filas), unidades: sumar(filas, 'unidades') } };
}

function anulaciones(db: Base, periodos: PeriodoDeVentas[]): SeccionesDeVentas['anulaciones'] {
  // A period without a till passes null. Each period brings its own list, so they are merged by
  // time here, with the id to settle ties.
  const registro = periodos
    .flatMap(({ desde, hasta, caja = null }) => listarAnulaciones(db, { desde, hasta, caja }))
    .sort((a, b) => (a.created_at < b.created_at ? -1 : a.created_at > b.created_at ? 1 : a.id - b.id));
  const nombrar = lectorDeNombres(db);
  const general = ivaLocal(db);
  // Each void stays a row of its own, so its base is rounded here and not in agrupar. One without
  // a rate of its own takes the shop's: 1100 at 10 % gives 1000.
  const filas = registro.map((anulada) => ({
    fecha: anulada.created_at,
    tipo: TIPOS_ANULACION[anulada.tipo],
    pedido: anulada.numero_dia ?? anulada.pedido_id,
    articulo: anulada.nombre,
    unidades: anulada.cantidad,
    importe: anulada.importe,
    base: Math.round(baseDe(anulada.importe, anulada.iva ?? general)),
    quien: anulada.usuario_nombre,
    equipo: anulada.equipo && anulada.equipo !== PRINCIPAL ? nombrar(anulada.equipo) : null,
    cobrado: anulada.cobrado === 1,
  }));
  return { filas, total: { ...sumarValor(filas), unidades: sumar(filas, 'unidades') } };
}

// ---- Grouping

interface Entrada<C> extends Valor {
  clave: C;
  /**
   * Orders when it comes from deVenta, units when it comes from deLineas; the callers rename it
   * accordingly.
   */
  cuenta: number;
}

/**
 * Left unrounded, for agrupar to round the sum.
 */
const baseDe = (importe: number, iva: number): number => (importe * 100) / (100 + iva);

/**
 * The base goes line by line because the lines of one order may carry different rates.
 */
const deVenta = <C>(clave: C, { total, lineas }: Venta): Entrada<C> => ({
  clave,
  cuenta: 1,
  importe: total,
  base: lineas.reduce((suma, { importe, iva }) => suma + baseDe(importe, iva), 0),
});

const deLineas = (ventas: Venta[], clave: (linea: Venta['lineas'][number]) => string): Entrada<string>[] =>
  ventas.flatMap(({ lineas }) =>
    lineas.map((linea) => ({
      clave: clave(linea),
      cuenta: linea.cantidad,
      importe: linea.importe,
      base: baseDe(linea.importe, linea.iva),
    })),
  );

/** One row for each key, in order of first appearance; its base is rounded once, when all is in. */
function agrupar<C>(entradas: Entrada<C>[]): Entrada<C>[] {
  const filas = new Map<C, Entrada<C>>();
  for (const { clave, cuenta, importe, base } of entradas) {
    // The row starts as a new object at zero, so adding to it never alters the entries received.
    const fila = filas.getOrInsert(clave, { clave, cuenta: 0, importe: 0, base: 0 });
    fila.cuenta += cuenta;
    fila.importe += importe;
    fila.base += base;
  }
  // Two lines of 250 at 10 % are 227.27 each and give 455 together; rounded one by one they would
  // give 454.
  return [...filas.values()].map((fila) => ({ ...fila, base: Math.round(fila.base) }));
}

const sumar = <K extends string>(filas: Record<K, number>[], columna: K): number =>
  filas.reduce((total, fila) => total + fila[columna], 0);

/**
 * Adds rows that are already rounded, so the total matches the column above it. The base may
 * therefore differ by a few cents between sections.
 */
const sumarValor = (filas: Valor[]): Valor => ({
  importe: sumar(filas, 'importe'),
  base: sumar(filas, 'base'),
});
