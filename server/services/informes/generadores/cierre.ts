// The «Z» of any range of days: what was sold, how it was charged, what was voided and how the tills closed.
import type { TablaDeInforme } from '../../../../comun/tipos/informe.ts';
import type { Base } from '../../../db/sqlite.ts';
import {
  type Anulacion,
  cargarAnulados,
  cargarFacturasAnuladas,
  type FacturaAnulada,
  type PedidoAnulado,
  porFecha,
} from '../anulados.ts';
import { suma, totalesDe } from '../cuentas.ts';
import {
  desgloseIva,
  porFamilia,
  porTipoDePedido,
  resumenVentas,
  tablaDeFormasDePago,
} from '../gruposDeVentas.ts';
import {
  alerta,
  col,
  type Filtros,
  type Generador,
  numeroPedido,
  type Rango,
  siONo,
  tabla,
  valor,
} from '../piezas.ts';
import {
  cargarCierres,
  cargarEntradasYSalidas,
  cargarIntentosDePago,
  contarFallidos,
} from '../registrosDeCaja.ts';
import { cargarVentas, type Venta } from '../ventas.ts';
import { ventasSinFactura } from '../ventasSinFactura.ts';
import { resumenFacturasAnuladas } from './anulaciones.ts';
import { cargarInvitaciones, cargarMermas } from './sinVender.ts';

export const informeCierre: Generador = (db, r, filtros) => {
  const ventas = cargarVentas(db, r, filtros);
  const cifras = cifrasDe(db, r, filtros, ventas);
  const { efectivo, entradas, salidas } = cifras;
  const anulados = cargarAnulados(db, r, filtros);
  const facturasAnuladas = cargarFacturasAnuladas(db, r, filtros);
  const cierres = cargarCierres(db, r, filtros);
  const regalos = [
    ...cargarInvitaciones(db, r, 'invitacion'),
    ...cargarInvitaciones(db, r, 'consumo_personal'),
  ];
  return {
    resumen: [
      valor('Ventas cobradas', cifras.total),
      valor('Pedidos cobrados', cifras.pedidos, 'num'),
      valor('Ticket medio', cifras.ticket),
      valor('Cobrado en efectivo', efectivo),
      valor('Cobrado con tarjeta', cifras.tarjeta),
      valor('Base imponible', cifras.base),
      valor('IVA', cifras.iva),
      valor('Entradas de caja', entradas),
      valor('Salidas de caja', salidas),
      valor('Efectivo neto (cobrado + entradas − salidas)', efectivo + entradas - salidas),
      alerta('Pedidos anulados', anulados.length),
      alerta('Anulados que estaban cobrados', suma(anulados, 'cobrado')),
      ...resumenFacturasAnuladas(facturasAnuladas),
      valor('Valor invitado / consumo personal', suma(regalos, 'valor')),
      valor('Roturas y mermas (a coste)', suma(cargarMermas(db, r), 'valor')),
    ],
    tablas: [
      desgloseIva(ventas),
      datosDeFacturacion(db, r, ventas, cifras),
      datosDeCobros(db, r, filtros, cifras),
      datosDeCaja(cierres, cifras),
      tablaDeTipos(ventas),
      tablaDeFamilias(ventas),
      tablaDeCierres(cierres),
      tablaDeAnulaciones(unaPorVenta(anulados, facturasAnuladas)),
      tablaDeFormasDePago(ventas, 'forma'),
    ],
  };
};

function cifrasDe(db: Base, r: Rango, filtros: Filtros, ventas: Venta[]) {
  const resumen = resumenVentas(ventas);
  const { base, iva, efectivo, tarjeta } = totalesDe(ventas, ['base', 'iva', 'efectivo', 'tarjeta']);
  const { entradas, salidas } = cargarEntradasYSalidas(db, r, filtros);
  return {
    ...resumen,
    base,
    iva,
    efectivo,
    // For one till, what is not its cash may be another till's.
    tarjeta: filtros.caja ? tarjeta : resumen.total - efectivo,
    entradas: suma(entradas, 'importe'),
    salidas: suma(salidas, 'importe'),
  };
}

type Cifras = ReturnType<typeof cifrasDe>;
type Cierres = ReturnType<typeof cargarCierres>;

function datosDeFacturacion(db: Base, r: Rango, ventas: Venta[], cifras: Cifras): TablaDeInforme {
  const { pedidos: documentos, total: bruta, base, iva, ticket } = cifras;
  const ids = new Set(ventas.map(({ id }) => id));
  const sinFactura = ventasSinFactura(db, r).filter(({ id }) => ids.has(id));
  const emitidas = documentos - sinFactura.length;
  const sinEmitir = sinFactura.length - suma(sinFactura, 'descartada');
  return tabla(
    'Datos de facturación',
    [
      col('documentos', 'Documentos', 'num'),
      col('bruta', 'Facturación (IVA incl.)', 'euro'),
      col('base', 'Base imponible', 'euro'),
      col('iva', 'IVA', 'euro'),
      col('ticket', 'Ticket medio', 'euro'),
      col('emitidas', 'Facturas emitidas', 'num'),
      col('sinEmitir', 'Sin factura emitida', 'num'),
    ],
    [{ documentos, bruta, base, iva, ticket, emitidas, sinEmitir }],
  );
}

function datosDeCobros(
  db: Base,
  r: Rango,
  { tipo }: Filtros,
  { efectivo, tarjeta, total }: Cifras,
): TablaDeInforme {
  const pendientes = db.sql.all<{ total: number }>`SELECT total FROM pedidos
    WHERE estado_pago <> 'pagado' AND estado <> 'cancelado' AND created_at >= ${r.inicio} AND created_at < ${r.fin}
      AND tipo = coalesce(${tipo ?? null}, tipo)`;
  const fallidos = contarFallidos(cargarIntentosDePago(db, r));
  return tabla(
    'Datos de cobros',
    [
      col('efectivo', 'Efectivo', 'euro'),
      col('tarjeta', 'Tarjeta', 'euro'),
      col('total', 'Total cobrado', 'euro'),
      col('sinCobrar', 'Pendiente de cobro', 'euro'),
      col('nSinCobrar', 'Pedidos sin cobrar', 'num'),
      col('fallidos', 'Pagos online fallidos', 'num'),
    ],
    [
      {
        efectivo,
        tarjeta,
        total,
        sinCobrar: suma(pendientes, 'total'),
        nSinCobrar: pendientes.length,
        fallidos,
      },
    ],
  );
}

function datosDeCaja(cierres: Cierres, { efectivo, entradas, salidas }: Cifras): TablaDeInforme {
  const fondo = suma(cierres, 'inicial');
  return tabla(
    'Datos de caja',
    [
      col('fondo', 'Fondo inicial', 'euro'),
      col('ventasEfectivo', 'Ventas en efectivo', 'euro'),
      col('entradas', 'Entradas de caja', 'euro'),
      col('salidas', 'Salidas de caja', 'euro'),
      col('esperado', 'Efectivo esperado', 'euro'),
      col('contado', 'Efectivo contado', 'euro'),
      col('descuadre', 'Descuadre', 'euro'),
      col('cierres', 'Cierres', 'num'),
    ],
    [
      {
        fondo,
        ventasEfectivo: efectivo,
        entradas,
        salidas,
        esperado: fondo + efectivo + entradas - salidas,
        contado: cierres.length ? suma(cierres, 'contado') : null,
        descuadre: cierres.length ? suma(cierres, 'descuadre') : null,
        cierres: cierres.length,
      },
    ],
  );
}

const tablaDeTipos = (ventas: Venta[]): TablaDeInforme =>
  tabla(
    'Ventas por tipo de pedido',
    [
      col('tipo', 'Tipo'),
      col('pedidos', 'Pedidos', 'num'),
      col('total', 'Ventas', 'euro'),
      col('pct', '% ventas', 'pct'),
    ],
    porTipoDePedido(ventas).map(({ nombre, pedidos, total, pct }) => ({ tipo: nombre, pedidos, total, pct })),
    ['pedidos', 'total'],
  );

const tablaDeFamilias = (ventas: Venta[]): TablaDeInforme =>
  tabla(
    'Ventas por grupos de familias',
    [
      col('familia', 'Familia'),
      col('unidades', 'Uds.', 'num'),
      col('total', 'Ventas', 'euro'),
      col('pct', '% ventas', 'pct'),
    ],
    porFamilia(ventas).map(({ pedidos: _, ...fila }) => fila),
    ['unidades', 'total'],
  );

const tablaDeCierres = (cierres: Cierres): TablaDeInforme =>
  tabla(
    'Cierres de caja realizados en el periodo',
    [
      col('cerrado', 'Cerrado', 'fechahora'),
      col('desde', 'Desde', 'fechahora'),
      col('pedidos', 'Pedidos', 'num'),
      col('inicial', 'Fondo inicial', 'euro'),
      col('efectivo', 'Ventas efectivo', 'euro'),
      col('tarjeta', 'Ventas tarjeta', 'euro'),
      col('entradas', 'Entradas', 'euro'),
      col('salidas', 'Salidas', 'euro'),
      col('esperado', 'Esperado', 'euro'),
      col('contado', 'Contado', 'euro'),
      col('descuadre', 'Descuadre', 'euro'),
      col('notas', 'Notas'),
    ],
    cierres.map(({ caja: _, ...fila }) => fila),
    ['pedidos', 'efectivo', 'tarjeta', 'entradas', 'salidas', 'descuadre'],
  );

/** A sale may lose its invoice first and its order later: it was voided once. */
function unaPorVenta(pedidos: PedidoAnulado[], facturas: FacturaAnulada[]): Anulacion[] {
  const sueltas = new Map(facturas.map((factura) => [factura.id, factura]));
  const conSusFacturas = pedidos.map((pedido) => {
    const suyas = pedido.propias.flatMap((id) => sueltas.get(id)?.factura ?? []);
    for (const id of pedido.propias) sueltas.delete(id);
    return { ...pedido, factura: suyas.join(', ') || pedido.factura };
  });
  return [...conSusFacturas, ...sueltas.values()];
}

const tablaDeAnulaciones = (anulaciones: Anulacion[]): TablaDeInforme =>
  tabla(
    'Facturas anuladas / abonos',
    [
      col('fecha', 'Fecha', 'fechahora'),
      col('numero', 'Pedido'),
      col('importe', 'Importe', 'euro'),
      col('motivo', 'Motivo de anulación'),
      col('factura', 'Factura'),
      col('cobrado', 'Estaba cobrado'),
    ],
    porFecha(anulaciones).map(({ fecha, numero, total, motivo, factura, cobrado }) => ({
      fecha,
      numero: numeroPedido(numero),
      importe: total,
      motivo,
      factura,
      cobrado: siONo(cobrado),
    })),
    ['importe'],
  );
