// The ways of adding sales up that several reports share.
import { CATEGORIAS_DE_SISTEMA, PRODUCTO_TELEFONO } from '../../../comun/filasDeSistema.ts';
import type { TablaDeInforme } from '../../../comun/tipos/informe.ts';
import { agrupar, deMayorAMenor, deMenorAMayor, entre, pct, suma } from './cuentas.ts';
import { col, TIPO_LABEL, tabla } from './piezas.ts';
import type { LineaVendida, Venta } from './ventas.ts';

/**
 * Taken by position: the phone category has to stay first in CATEGORIAS_DE_SISTEMA, or
 * nombreFamilia would put the phone label on another one.
 */
const [CATEGORIA_VOZ] = CATEGORIAS_DE_SISTEMA;

/**
 * The figures that the tables by type and by channel share. Three sales that add up to 4500 give a
 * ticket of 1500.
 */
export function resumenVentas(ventas: readonly Venta[]) {
  const total = suma(ventas, 'total');
  return { pedidos: ventas.length, total, ticket: entre(total, ventas.length) };
}

/** Always the three types, each with its share of all the sales. */
export function porTipoDePedido(ventas: readonly Venta[]) {
  const todo = suma(ventas, 'total');
  return Object.entries(TIPO_LABEL).map(([tipo, nombre]) => {
    // A type without sales still gets its row, with 0 orders, because the loop runs over the
    // labels and not over the sales.
    const resumen = resumenVentas(ventas.filter((venta) => venta.tipo === tipo));
    return { nombre, ...resumen, pct: pct(resumen.total, todo) };
  });
}

/** Cash, then card. A sale that was paid both ways counts in both. */
export function porFormaDePago(ventas: readonly Venta[]) {
  const todo = suma(ventas, 'total');
  // A sale of 1500 paid with 1000 in cash and 500 by card adds one to cobros in both rows, but
  // only its own part to each total. So cobros can add up to more than the number of sales.
  const fila = (nombre: string, metodo: 'efectivo' | 'tarjeta') => {
    const total = suma(ventas, metodo);
    return {
      nombre,
      cobros: ventas.filter((venta) => venta[metodo] > 0).length,
      total,
      pct: pct(total, todo),
    };
  };
  // The const assertion keeps this a pair of fixed length, so a caller can take the two rows apart
  // without checking for undefined.
  return [fila('Efectivo', 'efectivo'), fila('Tarjeta', 'tarjeta')] as const;
}

/** `clave` is the key of the first column. */
export const tablaDeFormasDePago = (ventas: readonly Venta[], clave: 'forma' | 'metodo'): TablaDeInforme =>
  tabla(
    'Cobros por forma de pago',
    [
      col(clave, 'Forma de pago'),
      col('cobros', 'Cobros', 'num'),
      col('total', 'Importe', 'euro'),
      col('pct', '% del total', 'pct'),
    ],
    porFormaDePago(ventas).map(({ nombre, ...cifras }) => ({
      ...({ [clave]: nombre } as Record<typeof clave, string>),
      ...cifras,
    })),
    ['cobros', 'total'],
  );

export function desgloseIva(ventas: readonly Venta[]): TablaDeInforme {
  // A sale can carry several rates, so its parts are laid out flat first and then added up by
  // percentage across all the sales.
  const tipos = agrupar(
    ventas.flatMap(({ porTipoIva }) => porTipoIva),
    ({ porcentaje }) => porcentaje,
    (partes, porcentaje) => ({ porcentaje, base: suma(partes, 'base'), total: suma(partes, 'total') }),
  );
  // The tax is the total minus the base, not the base times the rate, so base and cuota add up to
  // the total in every row: 1100 with a base of 1000 leaves 100.
  return tabla(
    'IVA desglosado',
    [
      col('tipo', 'Tipo de IVA'),
      col('base', 'Base imponible', 'euro'),
      col('cuota', 'Cuota de IVA', 'euro'),
      col('total', 'Total', 'euro'),
    ],
    deMenorAMayor(tipos, 'porcentaje').map(({ porcentaje, base, total }) => ({
      tipo: `${porcentaje} %`,
      base,
      cuota: total - base,
      total,
    })),
    ['base', 'cuota', 'total'],
  );
}

/** Best sold first. A dish that was ordered by phone goes by its name, never by the product that carries it. */
export function porArticulo(ventas: readonly Venta[]) {
  const todo = suma(ventas, 'total');
  // All phone dishes hang from one product, so its id would melt them into a single row; they are
  // grouped by dish name instead. Menu products keep their id, so two with the same name stay
  // apart.
  const claveDe = (linea: LineaVendida) => (esDeVoz(linea) ? nombreArticulo(linea) : linea.producto.id);
  const filas = agrupar(lineasDe(ventas), claveDe, (lineas) => {
    const [primera] = lineas;
    const [unidades, importe] = [suma(lineas, 'cantidad'), suma(lineas, 'importe')];
    // A missing cost is never taken for 0.
    const coste = lineas.some(({ producto }) => producto.coste === null)
      ? null
      : lineas.reduce((costes, { producto, cantidad }) => costes + (producto.coste ?? 0) * cantidad, 0);
    // Rounding comes last, and the share and the average price use the exact sum. The margin is
    // rounded by itself, so it can differ by one from total minus coste: 100.4 and 50.5 show as
    // 100 and 51, with a margin of 50.
    return {
      articulo: nombreArticulo(primera),
      familia: nombreFamilia(primera),
      unidades,
      total: Math.round(importe),
      pct: pct(importe, todo),
      precioMedio: entre(importe, unidades),
      coste: coste === null ? null : Math.round(coste),
      margen: coste === null ? null : Math.round(importe - coste),
    };
  });
  return deMayorAMenor(filas, 'total');
}

/** Best sold first. */
export function porFamilia(ventas: readonly Venta[]) {
  // Shares are measured against the totals of the sales, not against the sum of their lines.
  const todo = suma(ventas, 'total');
  const filas = agrupar(lineasDe(ventas), nombreFamilia, (lineas, familia) => {
    const importe = suma(lineas, 'importe');
    // The set counts an order once in a family, however many of its lines belong there. An order
    // with dishes of two families counts in both, so this column can add up to more than the
    // orders.
    return {
      familia,
      pedidos: new Set(lineas.map(({ pedido_id }) => pedido_id)).size,
      unidades: suma(lineas, 'cantidad'),
      total: Math.round(importe),
      pct: pct(importe, todo),
    };
  });
  return deMayorAMenor(filas, 'total');
}

export const lineasDe = (ventas: readonly Venta[]): LineaVendida[] => ventas.flatMap(({ lineas }) => lineas);

/**
 * Recognised by the name of the product, so that name has to match the constant exactly.
 */
const esDeVoz = ({ producto }: LineaVendida): boolean => producto.nombre === PRODUCTO_TELEFONO;

/** By phone the dish is in the note: «Completo de lomo (sin queso)» is a «Completo de lomo». */
function nombreArticulo(linea: LineaVendida): string {
  if (!esDeVoz(linea)) return linea.producto.nombre;
  // Strips every bracketed group at the end, so "Lomo (sin queso) (grande)" becomes "Lomo", while
  // brackets followed by more text stay. A missing note, or one made only of brackets, ends up
  // empty and gets the fallback.
  return (linea.notas ?? '').replace(/(\([^()]*\)\s*)+$/, '').trim() || 'Pedido telefónico (sin detallar)';
}

/**
 * Lines without a category gather under "Sin familia".
 */
const nombreFamilia = ({ producto: { categoria } }: LineaVendida): string =>
  categoria === CATEGORIA_VOZ ? 'Pedidos por teléfono' : (categoria ?? 'Sin familia');
