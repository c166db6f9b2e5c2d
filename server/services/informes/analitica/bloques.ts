// The blocks of the analytics, each made in memory from the period's orders or their lines.
import { DIAS_SEMANA, type Dias, diaDeSemana, horaEnPunto, lunesDe } from '../../../../comun/dias.ts';
import { PRODUCTO_TELEFONO } from '../../../../comun/filasDeSistema.ts';
import type {
  Analitica,
  CanalDeVenta,
  CategoriaVendida,
  Granularidad,
  ProductoVendido,
  TramoDeEvolucion,
  VentasConCoste,
  VentasYPedidos,
} from '../../../../comun/tipos/analitica.ts';
import { ETIQUETAS_ORIGEN, type TipoPedido } from '../../../../comun/tipos/pedido.ts';
import type { Base } from '../../../db/sqlite.ts';
import { rangoUtc } from '../../../utils/fechas.ts';
import { sumaMesas } from '../../config/mesasService.ts';
import { agrupar, deMayorAMenor, entre, pct, suma, totalesDe } from '../cuentas.ts';
import type { Linea, Pedido } from './pedidosDelPeriodo.ts';

/**
 * The Record type makes a new kind of order fail to compile until it has a label here.
 */
const TIPO_LABEL: Readonly<Record<TipoPedido, string>> = {
  mesa: 'Sala',
  recogida: 'Take away',
  delivery: 'Delivery',
};

const SIN_CATEGORIA = 'Sin categoría';

/** A table that took longer was forgotten, not occupied. */
const MAX_MINUTOS_DE_MESA = 600;

/**
 * Each key is the value that the orders of one step share: '2026-04-05' gives '2026-04' by month.
 * The hourly key holds no date, so orders of different days would fall together under it.
 */
const CLAVES: Readonly<Record<Granularidad, (pedido: Pedido) => string>> = {
  hora: ({ hora }) => horaEnPunto(hora),
  dia: ({ dia }) => dia,
  semana: ({ dia }) => lunesDe(dia),
  mes: ({ dia }) => dia.slice(0, 7),
};

/** The orders come in time order, and so do their groups. */
export const construirEvolucion = (pedidos: Pedido[], granularidad: Granularidad): TramoDeEvolucion[] =>
  agrupar(pedidos, CLAVES[granularidad], (grupo, clave) => ({ clave, ...conCoste(grupo) }));

/**
 * Reversed, so the latest day comes first. A day without orders has no row.
 */
export const construirTablaDetallada = (pedidos: Pedido[]): Analitica['tablaDetallada'] =>
  agrupar(pedidos, CLAVES.dia, (grupo, fecha) => ({ fecha, ...conCoste(grupo) })).reverse();

export function construirVentasPorHora(pedidos: Pedido[]): Analitica['ventasPorHora'] {
  const porHora = Map.groupBy(pedidos, ({ hora }) => hora);
  // Walks the 24 hours and not the groups, so an hour without orders still gets its row.
  return Array.from({ length: 24 }, (_, hora) => ({ hora, ...ventasDe(porHora.get(hora) ?? []) }));
}

export function construirPorDiaSemana(pedidos: Pedido[]): Analitica['diaSemana'] {
  const porDia = Map.groupBy(pedidos, ({ dia }) => diaDeSemana(dia));
  // The position in DIAS_SEMANA must be the number that diaDeSemana gives, or the sales would land
  // under another day's name.
  return DIAS_SEMANA.map((nombre, n) => {
    const suyos = porDia.get(n) ?? [];
    return { nombre, ventas: suma(suyos, 'total'), pedidos: suyos.length };
  });
}

/** What was ordered by phone names no product, and is left out. */
export function construirProductos(todas: Linea[]): ProductoVendido[] {
  const lineas = todas.filter((linea) => !esDeVoz(linea));
  // Summed after the filter, so the shares are of the named products and not of all sales.
  const todo = suma(lineas, 'ventas');
  return agrupar(
    lineas,
    ({ producto }) => producto,
    (suyas, { id, nombre, categoria }) => {
      const cifras = conMargen(suyas);
      // One estimated line is enough to make costeReal false, and one 'gestion' line to make
      // costeGestion true, so a product can be partly estimated and still show the latter.
      return {
        id,
        nombre,
        categoria: categoria ?? SIN_CATEGORIA,
        ...cifras,
        costeReal: suyas.every(({ origenCoste }) => origenCoste !== 'estimado'),
        costeGestion: suyas.some(({ origenCoste }) => origenCoste === 'gestion'),
        pctVentas: pct(cifras.ventas, todo),
      };
    },
  );
}

/**
 * Phone lines stay in here under a heading of their own, so the shares cover the sales of every
 * line, unlike those of the products.
 */
export const construirCategorias = (lineas: Linea[]): CategoriaVendida[] =>
  conSuParte(
    agrupar(
      lineas,
      (linea) => (esDeVoz(linea) ? 'Teléfono (sin desglosar)' : (linea.producto.categoria ?? SIN_CATEGORIA)),
      (suyas, nombre) => ({ nombre, ...conMargen(suyas) }),
    ),
  );

export const construirCanales = (pedidos: Pedido[]) => porNombre(pedidos, ({ tipo }) => TIPO_LABEL[tipo]);

export const construirOrigenes = (pedidos: Pedido[]) =>
  porNombre(pedidos, ({ origen }) => ETIQUETAS_ORIGEN[origen]);

export function construirMesas(db: Base, pedidos: Pedido[]): Analitica['mesas'] {
  const mesasTotales = sumaMesas(db);
  // Looks at the open orders of this moment, whatever the period asked for. DISTINCT counts a
  // table with two open orders once.
  const ocupadasAhora = db.sql.all`SELECT DISTINCT mesa_numero FROM pedidos
    WHERE estado IN ('pendiente', 'aceptado', 'en_preparacion', 'listo', 'en_reparto')
      AND tipo = 'mesa' AND mesa_numero <> ''`.length;
  const deMesa = pedidos.filter(({ tipo }) => tipo === 'mesa');
  // Only delivered orders strictly between 0 and 600 minutes enter the average time; the average
  // ticket and the rotation use every table order.
  const medidos = deMesa.filter(
    ({ estado, minutos }) => estado === 'entregado' && minutos > 0 && minutos < MAX_MINUTOS_DE_MESA,
  );
  // More tables may be occupied than are configured, and 12 against 10 must give 0 free ones, not
  // -2. Without measured orders the average time is null instead of 0 / 0. The rotation spans the
  // whole period, not a day.
  return {
    mesasTotales,
    ocupadasAhora,
    disponiblesAhora: Math.max(mesasTotales - ocupadasAhora, 0),
    pctOcupacionAhora: pct(ocupadasAhora, mesasTotales),
    ticketMedioMesa: ventasDe(deMesa).ticketMedio,
    tiempoMedioMin: medidos.length ? suma(medidos, 'minutos') / medidos.length : null,
    rotacion: entre(deMesa.length, mesasTotales),
  };
}

export function construirClientes(
  db: Base,
  pedidos: Pedido[],
  { desde, hasta }: Dias,
): Analitica['clientes'] {
  // created_at is compared in UTC, so the days asked for are first turned into their UTC limits,
  // both inclusive in BETWEEN.
  const { desdeUtc, hastaUtc } = rangoUtc(desde, hasta);
  const conCliente = pedidos.filter(({ cliente_id }) => cliente_id !== null);
  const clientes = [...Map.groupBy(conCliente, ({ cliente_id }) => cliente_id).values()];
  // Returning means more than one order inside this period; earlier visits do not count.
  const recurrentes = clientes.filter((suyos) => suyos.length > 1).length;
  // nuevos counts the customers created in the period, with or without orders, so it can exceed
  // clientesUnicos.
  return {
    clientesUnicos: clientes.length,
    nuevos: db.sql.all`SELECT id FROM clientes WHERE created_at BETWEEN ${desdeUtc} AND ${hastaUtc}`.length,
    recurrentes,
    pctRecurrentes: pct(recurrentes, clientes.length),
    pedidosPorCliente: entre(conCliente.length, clientes.length),
    ticketMedio: ventasDe(conCliente).ticketMedio,
  };
}

/**
 * Recognised by the product's name alone, so the lines must carry exactly that text.
 */
const esDeVoz = ({ producto }: Linea): boolean => producto.nombre === PRODUCTO_TELEFONO;

const porNombre = (pedidos: Pedido[], nombreDe: (pedido: Pedido) => string): CanalDeVenta[] =>
  conSuParte(agrupar(pedidos, nombreDe, (suyos, nombre) => ({ nombre, ...ventasDe(suyos) })));

/** Best sold first, each with its share of them all. */
function conSuParte<Fila extends { ventas: number }>(filas: Fila[]): (Fila & { pct: number })[] {
  const todo = suma(filas, 'ventas');
  return deMayorAMenor(filas, 'ventas').map((fila) => ({ ...fila, pct: pct(fila.ventas, todo) }));
}

function ventasDe(pedidos: Pedido[]): VentasYPedidos {
  const ventas = suma(pedidos, 'total');
  return { ventas, pedidos: pedidos.length, ticketMedio: entre(ventas, pedidos.length) };
}

function conCoste(pedidos: Pedido[]): VentasConCoste {
  const cifras = ventasDe(pedidos);
  // The cost is read from the orders here, whereas conMargen adds it up from lines.
  const coste = suma(pedidos, 'coste');
  return { ...cifras, coste, margen: cifras.ventas - coste, foodCostPct: pct(coste, cifras.ventas) };
}

function conMargen(lineas: Linea[]) {
  const cifras = totalesDe(lineas, ['unidades', 'ventas', 'coste']);
  return { ...cifras, margen: cifras.ventas - cifras.coste };
}
