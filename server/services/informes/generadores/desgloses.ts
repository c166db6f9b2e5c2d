// The sales of a range by what was sold, to whom and where.
import { agrupar, deMayorAMenor, pct, suma } from '../cuentas.ts';
import { porArticulo, porFamilia, porTipoDePedido, resumenVentas } from '../gruposDeVentas.ts';
import { col, type Generador, graficoDeVentas, tabla, valor } from '../piezas.ts';
import { cargarVentas } from '../ventas.ts';

/**
 * Splits the paid sales of a range by article, family, customer or table, with one report for
 * each. They share one path: load the sales, group them into rows, then build the headline figures
 * and the tables from those same rows. The column sets declared first are shared between reports,
 * so a change to one shows in several tables, and their keys must match the fields of the rows.
 */
const UNIDADES_Y_VENTAS = [
  col('unidades', 'Uds.', 'num'),
  col('total', 'Ventas', 'euro'),
  col('pct', '% ventas', 'pct'),
];

const PEDIDOS_Y_VENTAS = [
  col('pedidos', 'Pedidos', 'num'),
  col('total', 'Ventas', 'euro'),
  col('ticket', 'Ticket medio', 'euro'),
];

export const informeVentasArticulos: Generador = (db, r, filtros) => {
  const ventas = cargarVentas(db, r, filtros);
  // The first row is presented as the best seller by amount, so this depends on porArticulo
  // returning the largest total first. The average price is left out of the totals, since adding
  // averages gives no meaningful figure.
  const filas = porArticulo(ventas);
  return {
    resumen: [
      valor('Ventas', suma(ventas, 'total')),
      valor('Artículos distintos', filas.length, 'num'),
      valor('Unidades vendidas', suma(filas, 'unidades'), 'num'),
      valor('Más vendido (por importe)', filas[0]?.articulo ?? '—', 'texto'),
    ],
    tablas: [
      tabla(
        'Ventas por artículos',
        [
          col('articulo', 'Artículo'),
          col('familia', 'Familia'),
          ...UNIDADES_Y_VENTAS,
          col('precioMedio', 'Precio medio', 'euro'),
          col('coste', 'Coste', 'euro'),
          col('margen', 'Margen', 'euro'),
        ],
        filas,
        ['unidades', 'total', 'coste', 'margen'],
      ),
    ],
  };
};

export const informeVentasFamilias: Generador = (db, r, filtros) => {
  const ventas = cargarVentas(db, r, filtros);
  // As with the articles, the first row is named as the top family, so the order porFamilia
  // returns matters.
  const filas = porFamilia(ventas);
  return {
    resumen: [
      valor('Ventas', suma(ventas, 'total')),
      valor('Familias con ventas', filas.length, 'num'),
      valor('Familia que más vende', filas[0]?.familia ?? '—', 'texto'),
    ],
    tablas: [
      tabla(
        'Ventas por grupos de familias',
        [col('familia', 'Familia'), col('pedidos', 'Pedidos', 'num'), ...UNIDADES_Y_VENTAS],
        filas,
        // An order counts in each of its families, so the orders have no total.
        ['unidades', 'total'],
        graficoDeVentas('familia'),
      ),
    ],
  };
};

export const informeVentasClientes: Generador = (db, r, filtros) => {
  const ventas = cargarVentas(db, r, filtros);
  const identificadas = ventas.filter(({ cliente }) => cliente);
  // Sales without a customer share one row. An empty name falls back to the phone, and then to a
  // fixed label. The last purchase is the final sale of the group, which holds only while the
  // sales arrive in order of payment.
  const filas = agrupar(
    ventas,
    ({ cliente }) => cliente,
    (compras, cliente) => ({
      cliente: cliente
        ? cliente.nombre || cliente.telefono || 'Cliente sin nombre'
        : 'Sin cliente (mesa / mostrador)',
      telefono: cliente?.telefono ?? '',
      ...resumenVentas(compras),
      ultima: compras.at(-1)?.cobrado_at,
    }),
  );
  // Customers are counted from the identified sales and not from the rows, because the rows may
  // include the one for sales without a customer. The Set compares objects by identity, so sales
  // of one customer must share the same object to count once.
  return {
    resumen: [
      valor('Ventas', suma(ventas, 'total')),
      valor('Clientes con compras', new Set(identificadas.map(({ cliente }) => cliente)).size, 'num'),
      valor('Ventas a clientes identificados', suma(identificadas, 'total')),
    ],
    tablas: [
      tabla(
        'Ventas por clientes',
        [
          col('cliente', 'Cliente'),
          col('telefono', 'Teléfono'),
          ...PEDIDOS_Y_VENTAS,
          col('ultima', 'Última compra', 'fechahora'),
        ],
        deMayorAMenor(filas, 'total'),
        ['pedidos', 'total'],
      ),
    ],
  };
};

/**
 * Used both to label the row and to leave it out of the count of tables, so the two must stay the
 * same text.
 */
const SIN_MESA = 'Sin mesa asignada';

export const informeVentasMesas: Generador = (db, r) => {
  // Loaded without filters because the first table compares all the order types; the headline
  // figures and the second table use only the 'mesa' ones.
  const ventas = cargarVentas(db, r);
  const enMesa = ventas.filter(({ tipo }) => tipo === 'mesa');
  const totalEnMesa = suma(enMesa, 'total');
  // Trimming joins '5' and ' 5 ' in one row, and a null or blank number falls under the empty key.
  const mesas = deMayorAMenor(
    agrupar(
      enMesa,
      ({ mesa_numero }) => mesa_numero?.trim() ?? '',
      (suyas, numero) => {
        const resumen = resumenVentas(suyas);
        // The share is of table sales, not of all sales: a table with 300 out of 1200 has a
        // quarter, whatever the counter sold.
        return {
          mesa: numero ? `Mesa ${numero}` : SIN_MESA,
          ...resumen,
          pct: pct(resumen.total, totalEnMesa),
        };
      },
    ),
    'total',
  );
  return {
    resumen: [
      valor('Ventas en mesa', totalEnMesa),
      valor('Mesas con ventas', mesas.filter(({ mesa }) => mesa !== SIN_MESA).length, 'num'),
      valor('Mesa que más factura', mesas[0]?.mesa ?? '—', 'texto'),
    ],
    tablas: [
      tabla(
        'Facturación por salón (dónde se sirve)',
        [col('salon', 'Ámbito'), ...PEDIDOS_Y_VENTAS, col('pct', '% ventas', 'pct')],
        porTipoDePedido(ventas).map(({ nombre, ...cifras }) => ({ salon: nombre, ...cifras })),
        ['pedidos', 'total'],
      ),
      tabla(
        'Ventas por mesa',
        [col('mesa', 'Mesa'), ...PEDIDOS_Y_VENTAS, col('pct', '% ventas de mesa', 'pct')],
        mesas,
        ['pedidos', 'total'],
      ),
    ],
  };
};
