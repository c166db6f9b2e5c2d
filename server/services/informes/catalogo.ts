// The reports that exist, in the order of the list.
import type { AYUDAS } from './ayudas.ts';
import { cierreDiario } from './fiscales/cierreDiario.ts';
import { libroFacturas } from './fiscales/libroFacturas.ts';
import { resumenIva } from './fiscales/resumenIva.ts';
import { informeAnulados, informeAnuladosLineas, informeMesasAnuladas } from './generadores/anulaciones.ts';
import { informeCajaMovimientos } from './generadores/cajaMovimientos.ts';
import { informeCajas } from './generadores/cajas.ts';
import { informeCierre } from './generadores/cierre.ts';
import { informeCobros } from './generadores/cobros.ts';
import {
  informeVentasArticulos,
  informeVentasClientes,
  informeVentasFamilias,
  informeVentasMesas,
} from './generadores/desgloses.ts';
import { informeAnalisis, informeEstadistica, informeTramosHorarios } from './generadores/evolucion.ts';
import { informeFacturacion } from './generadores/facturacion.ts';
import { informeCierreTurnos, informeVentasPersonal } from './generadores/reparto.ts';
import { informeConsumoPersonal, informeInvitaciones, informeMermas } from './generadores/sinVender.ts';
import type { Generador } from './piezas.ts';

/**
 * The keys are what entries refer to in `grupo`, and the values are the Spanish headings. A
 * heading can be reworded freely, but renaming a key means changing the entries that use it, which
 * the compiler points out.
 */
export const GRUPOS = {
  cierres: 'Cierres',
  anulaciones: 'Anulaciones e invitaciones',
  varios: 'Varios',
  ventas: 'Ventas',
  facturacion: 'Facturación y cobros',
  analisis: 'Análisis y estadísticas',
  salones: 'Salones y mesas',
};

/**
 * Ties together what a report needs: its identity, its texts, the filters it declares and the
 * function that builds it. Adding a report takes a help text in `AYUDAS`, a generator and an entry
 * in the list below.
 */
interface Entrada {
  /**
   * Must be a key of `AYUDAS`, so an entry without a help text does not compile. The check goes
   * one way: a help text without an entry passes, and so do two entries with the same id. The
   * import is of the type alone, so the texts are not loaded at run time on account of this
   * module.
   */
  id: keyof typeof AYUDAS;
  grupo: keyof typeof GRUPOS;
  /**
   * Independent of the id: `anulados` is titled "Facturas anuladas". The help text of
   * `mesas-anuladas` quotes that title, so a change to it has to be made there as well.
   */
  titulo: string;
  /**
   * The short version of what the report holds; the long explanation is kept under the same id in
   * `AYUDAS`.
   */
  descripcion: string;
  /**
   * Either `true` or left out; writing `false` does not compile. Absence therefore means that the
   * report does not offer the filter by order type, as with `mermas` or `libro-facturas`. The flag
   * only declares it: setting it does not make a generator apply the filter.
   */
  filtroTipo?: true;
  /**
   * Separate from `filtroTipo`: `cierre` and `cobros` carry both flags, while `caja-movimientos`
   * carries this one alone. `cajas` goes without it, since it sets the tills side by side.
   */
  filtroCaja?: true;
  /**
   * Holds the function itself, not its result, so loading the catalogue runs no report. All
   * generators share the `Generador` type, which lets a caller run whichever entry it finds
   * without knowing the report.
   */
  generar: Generador;
}

/**
 * The position of an entry matters, but entries of one group are not always adjacent: `cajas`
 * belongs to `cierres` and sits between two reports of `varios`. Code that shows them by group has
 * to gather them by `grupo` and not start a new heading whenever it changes. `readonly` stops the
 * list from being extended or reordered through this name at compile time; it does not freeze the
 * entries.
 */
export const INFORMES: readonly Entrada[] = [
  {
    id: 'cierre',
    grupo: 'cierres',
    titulo: 'Cierre',
    descripcion: 'Resumen de lo vendido, cobrado y anulado en el periodo, con el IVA y los cierres de caja.',
    filtroTipo: true,
    filtroCaja: true,
    generar: informeCierre,
  },
  {
    id: 'cierre-turnos',
    grupo: 'cierres',
    titulo: 'Cierre por turnos',
    descripcion: 'Turnos de reparto cerrados: repartos y efectivo que cada repartidor liquidó.',
    generar: informeCierreTurnos,
  },
  {
    id: 'tramos-horarios',
    grupo: 'cierres',
    titulo: 'Tramos horarios',
    descripcion: 'Ventas, pedidos y ticket medio por hora del día.',
    filtroTipo: true,
    generar: informeTramosHorarios,
  },
  {
    id: 'anulados',
    grupo: 'anulaciones',
    titulo: 'Facturas anuladas',
    descripcion:
      'Facturas anuladas desde Facturas y pedidos eliminados o cancelados, con su importe y si ya estaban cobrados.',
    filtroTipo: true,
    generar: informeAnulados,
  },
  {
    id: 'anulados-lineas',
    grupo: 'anulaciones',
    titulo: 'Líneas de facturas anuladas',
    descripcion: 'Los productos de cada factura y pedido anulado, línea a línea.',
    filtroTipo: true,
    generar: informeAnuladosLineas,
  },
  {
    id: 'invitaciones',
    grupo: 'anulaciones',
    titulo: 'Invitaciones',
    descripcion: 'Productos regalados a clientes: qué, cuándo y cuánto valían.',
    filtroTipo: true,
    generar: informeInvitaciones,
  },
  {
    id: 'consumo-personal',
    grupo: 'varios',
    titulo: 'Consumo personal',
    descripcion: 'Lo que consume el propio personal (comidas, bebidas), a precio de carta.',
    filtroTipo: true,
    generar: informeConsumoPersonal,
  },
  {
    id: 'cajas',
    grupo: 'cierres',
    titulo: 'Cajas por equipo',
    descripcion: 'Cuánto efectivo ha movido cada caja y cuánto ha cobrado cada equipo.',
    generar: informeCajas,
  },
  {
    id: 'caja-movimientos',
    grupo: 'varios',
    titulo: 'Entradas y salidas de caja',
    descripcion: 'Salidas de efectivo (pagos, compras) y entradas (fondo y ventas en efectivo) por cierre.',
    filtroCaja: true,
    generar: informeCajaMovimientos,
  },
  {
    id: 'mermas',
    grupo: 'varios',
    titulo: 'Roturas / Mermas',
    descripcion: 'Producto perdido (rotura, caducidad, error de cocina) y lo que costó.',
    generar: informeMermas,
  },
  {
    id: 'ventas-articulos',
    grupo: 'ventas',
    titulo: 'Ventas por artículos',
    descripcion: 'Qué se vende: unidades, importe, % sobre ventas y margen por artículo.',
    filtroTipo: true,
    generar: informeVentasArticulos,
  },
  {
    id: 'ventas-clientes',
    grupo: 'ventas',
    titulo: 'Ventas por clientes',
    descripcion: 'Cuánto compra cada cliente, ticket medio y última compra.',
    filtroTipo: true,
    generar: informeVentasClientes,
  },
  {
    id: 'ventas-familias',
    grupo: 'ventas',
    titulo: 'Ventas por grupos de familias',
    descripcion: 'Ventas por categoría de la carta (bebidas, bocadillos, menús...).',
    filtroTipo: true,
    generar: informeVentasFamilias,
  },
  {
    id: 'ventas-personal',
    grupo: 'ventas',
    titulo: 'Ventas por repartidores y canal',
    descripcion: 'Repartos por repartidor (importe, cobro, tiempo) y ventas por canal de entrada.',
    filtroTipo: true,
    generar: informeVentasPersonal,
  },
  {
    id: 'facturacion',
    grupo: 'facturacion',
    titulo: 'Facturación',
    descripcion: 'Un documento por pedido cobrado: base, IVA, total y estado de su factura.',
    filtroTipo: true,
    generar: informeFacturacion,
  },
  {
    id: 'libro-facturas',
    grupo: 'facturacion',
    titulo: 'Libro de facturas emitidas',
    descripcion:
      'Todas las facturas del periodo: número, fecha, cliente, bases y cuotas por tipo de IVA, rectificativas y anuladas.',
    generar: libroFacturas,
  },
  {
    id: 'resumen-iva',
    grupo: 'facturacion',
    titulo: 'Resumen de IVA por trimestre',
    descripcion: 'Bases y cuotas al 4, 10 y 21 % por trimestre natural (modelo 303), con el detalle por mes.',
    generar: resumenIva,
  },
  {
    id: 'cierre-diario-facturas',
    grupo: 'facturacion',
    titulo: 'Cierre diario de facturación',
    descripcion:
      'Por día: facturado, cobros por forma de pago, facturas emitidas, modificadas y anuladas, y si la caja está cerrada.',
    generar: cierreDiario,
  },
  {
    id: 'cobros',
    grupo: 'facturacion',
    titulo: 'Cobros',
    descripcion: 'Cobros por forma de pago y por día, e intentos de pago online.',
    filtroTipo: true,
    filtroCaja: true,
    generar: informeCobros,
  },
  {
    id: 'analisis-ventas',
    grupo: 'analisis',
    titulo: 'Análisis de ventas',
    descripcion: 'Comparativa con el periodo anterior, por día de la semana y artículos top y flojos.',
    filtroTipo: true,
    generar: informeAnalisis,
  },
  {
    id: 'estadistica-facturacion',
    grupo: 'analisis',
    titulo: 'Estadística facturación',
    descripcion: 'Evolución de la facturación por día (o por mes), con acumulado, IVA y reparto.',
    filtroTipo: true,
    generar: informeEstadistica,
  },
  {
    id: 'ventas-mesas',
    grupo: 'salones',
    titulo: 'Facturación por salones y mesas',
    descripcion: 'Ventas por mesa y por ámbito (mesa, domicilio, recogida).',
    generar: informeVentasMesas,
  },
  {
    id: 'mesas-anuladas',
    grupo: 'salones',
    titulo: 'Mesas anuladas',
    descripcion: 'Pedidos de mesa que se anularon, con su importe y si estaban cobrados.',
    generar: informeMesasAnuladas,
  },
];
