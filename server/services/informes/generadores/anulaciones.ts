// The reports of what was voided: money that may have been taken and is not among the sales.
import { TIPOS_TEXTO } from '../../../../comun/textosFactura.ts';
import type { DatoDeResumen, TablaDeInforme } from '../../../../comun/tipos/informe.ts';
import {
  type Anulacion,
  cargarAnulados,
  cargarFacturasAnuladas,
  type FacturaAnulada,
  type PedidoAnulado,
} from '../anulados.ts';
import { suma } from '../cuentas.ts';
import { alerta, col, etiquetaTipo, type Generador, numeroPedido, siONo, tabla, valor } from '../piezas.ts';

/**
 * 'otro' is the key for an invoice without a payment method, and shows as an empty cell.
 */
const COBROS = { efectivo: 'Efectivo', tarjeta: 'Tarjeta', datafono: 'Datáfono', mixto: 'Mixto', otro: '' };
const DEVOLUCIONES = { salida_caja: 'Salida de caja', registrada: 'Devolución registrada' };

/**
 * The same filters go to both loads. Invoices and orders keep separate figures and tables, and
 * their amounts are not added together. Adding up `cobrado` gives the number of paid orders as
 * long as it holds 0 or 1.
 */
export const informeAnulados: Generador = (db, r, filtros) => {
  const facturas = cargarFacturasAnuladas(db, r, filtros);
  const pedidos = cargarAnulados(db, r, filtros);
  return {
    resumen: [
      ...resumenFacturasAnuladas(facturas),
      alerta('De pedidos ya cobrados', suma(facturas, 'cobrado')),
      ...resumenAnulados(pedidos),
    ],
    tablas: [tablaDeFacturas(facturas), tablaDePedidos('Pedidos anulados', pedidos)],
  };
};

/**
 * The filters of the request are not used: the type is fixed to table orders. The summary and the
 * table are those of the report above, without the part on invoices.
 */
export const informeMesasAnuladas: Generador = (db, r) => {
  const pedidos = cargarAnulados(db, r, { tipo: 'mesa' });
  return { resumen: resumenAnulados(pedidos), tablas: [tablaDePedidos('Pedidos de mesa anulados', pedidos)] };
};

/**
 * One row for each line of what was voided, with the cells of its invoice or order repeated. An
 * invoice or order without lines gives no row here, though the report by orders does list it.
 */
export const informeAnuladosLineas: Generador = (db, r, filtros) => {
  const deFacturas = cargarFacturasAnuladas(db, r, filtros).flatMap((factura) =>
    factura.items.map((linea) => ({
      ...celdasDe(factura),
      factura: factura.factura,
      articulo: linea.producto,
      cantidad: linea.cantidad,
      precio: linea.precio_unitario,
      importe: linea.total,
    })),
  );
  // Two units given away, with an original price of 3 and a unit price of 0, show a price of 3 and
  // an amount of 0. So the price times the units need not give the amount. Lines of invoices bring
  // their own total instead of having it worked out.
  const dePedidos = cargarAnulados(db, r, filtros).flatMap((pedido) =>
    pedido.items.map((linea) => ({
      ...celdasDe(pedido),
      articulo: linea.producto,
      notas: linea.notas ?? '',
      cantidad: linea.cantidad,
      // A line that was given away shows what it was worth.
      precio: linea.precio_original ?? linea.precio_unitario,
      importe: linea.cantidad * linea.precio_unitario,
    })),
  );
  // Both tables share these columns and the next three, with their own placed around them. The
  // unit price is left out of the keys to total, since a sum of unit prices means nothing.
  const que = [col('numero', 'Pedido'), col('donde', 'Tipo / mesa'), col('articulo', 'Artículo')];
  const cuanto = [
    col('cantidad', 'Uds.', 'num'),
    col('precio', 'Precio ud.', 'euro'),
    col('importe', 'Importe', 'euro'),
  ];
  return {
    resumen: [
      alerta('Líneas de facturas anuladas', deFacturas.length),
      valor('Importe de esas líneas', suma(deFacturas, 'importe'), 'euro', deFacturas.length > 0),
      valor('Líneas anuladas', dePedidos.length, 'num'),
      valor('Unidades anuladas', suma(dePedidos, 'cantidad'), 'num'),
      valor('Importe de las líneas', suma(dePedidos, 'importe')),
    ],
    tablas: [
      tabla(
        'Líneas de las facturas anuladas',
        [
          col('fecha', 'Anulada', 'fechahora'),
          col('factura', 'Factura'),
          ...que,
          ...cuanto,
          col('cobrado', 'Pedido cobrado'),
        ],
        deFacturas,
        ['cantidad', 'importe'],
      ),
      tabla(
        'Líneas de los pedidos anulados',
        [
          col('fecha', 'Anulado', 'fechahora'),
          ...que,
          col('notas', 'Opciones / notas'),
          ...cuanto,
          col('cobrado', 'Estaba cobrado'),
        ],
        dePedidos,
        ['cantidad', 'importe'],
      ),
    ],
  };
};

/**
 * The flag on the amount goes up when there is at least one voided invoice, whatever the amount
 * adds up to.
 */
export const resumenFacturasAnuladas = (facturas: FacturaAnulada[]): DatoDeResumen[] => [
  alerta('Facturas anuladas', facturas.length),
  valor('Importe de las facturas anuladas', suma(facturas, 'total'), 'euro', facturas.length > 0),
];

/**
 * The paid orders are a part of all those voided: their number and amount are already within the
 * first two figures, and must not be added to them.
 */
function resumenAnulados(pedidos: PedidoAnulado[]): DatoDeResumen[] {
  const cobrados = pedidos.filter(({ cobrado }) => cobrado);
  return [
    valor('Pedidos anulados', pedidos.length, 'num'),
    valor('Importe anulado', suma(pedidos, 'total')),
    alerta('Anulados que ya estaban cobrados', cobrados.length),
    valor('Importe de esos cobrados', suma(cobrados, 'total'), 'euro', cobrados.length > 0),
  ];
}

/**
 * The cells that invoices, orders and their lines have in common. The helpers from here on are
 * constants that the reports above use: that works because the reports run once the module has
 * loaded, so none may be called while it loads.
 */
const celdasDe = ({ fecha, numero, tipo, mesa, cobrado }: Anulacion) => ({
  fecha,
  numero: numeroPedido(numero),
  donde: etiquetaTipo(tipo, mesa),
  cobrado: siONo(cobrado),
});

/**
 * For tables with one row for each invoice or order. The reports by line use `celdasDe` alone:
 * with `total` in their cells, an order of three lines would show its whole amount three times.
 */
const celdasConImporte = (anulacion: Anulacion) => {
  const { cliente, factura, total, motivo } = anulacion;
  return { ...celdasDe(anulacion), cliente, factura, total, motivo };
};

/**
 * An invoice without a payment method leaves "Cobro" empty, and one without a refund says so in
 * words. Any new kind of refund needs its text in `DEVOLUCIONES`.
 */
const tablaDeFacturas = (facturas: FacturaAnulada[]): TablaDeInforme =>
  tabla(
    'Facturas anuladas',
    [
      col('fecha', 'Anulada', 'fechahora'),
      col('factura', 'Factura'),
      col('tipoFactura', 'Tipo'),
      col('numero', 'Pedido'),
      col('donde', 'Tipo / mesa'),
      col('cliente', 'Cliente'),
      col('cobrado', 'Pedido cobrado'),
      col('metodo', 'Cobro'),
      col('total', 'Importe anulado', 'euro'),
      col('devolucion', 'Devolución'),
      col('motivo', 'Motivo'),
    ],
    facturas.map((factura) => ({
      ...celdasConImporte(factura),
      tipoFactura: TIPOS_TEXTO[factura.facturaTipo],
      metodo: COBROS[factura.forma_pago ?? 'otro'],
      devolucion: factura.devolucion ? DEVOLUCIONES[factura.devolucion] : 'Sin devolución',
    })),
    ['total'],
  );

/**
 * The method is shown just for paid orders, and a paid one with no method recorded reads as cash.
 * An unpaid order leaves the cell empty even if it has a method.
 */
const tablaDePedidos = (titulo: string, pedidos: PedidoAnulado[]): TablaDeInforme =>
  tabla(
    titulo,
    [
      col('fecha', 'Anulado', 'fechahora'),
      col('numero', 'Pedido'),
      col('creado', 'Pedido hecho', 'fechahora'),
      col('donde', 'Tipo / mesa'),
      col('cliente', 'Cliente'),
      col('cobrado', 'Estaba cobrado'),
      col('metodo', 'Cobro'),
      col('factura', 'Factura'),
      col('total', 'Importe', 'euro'),
      col('motivo', 'Motivo'),
    ],
    pedidos.map((pedido) => ({
      ...celdasConImporte(pedido),
      creado: pedido.creado,
      metodo: pedido.cobrado ? COBROS[pedido.metodo_pago ?? 'efectivo'] : '',
    })),
    ['total'],
  );
