// Every movement of cash that is no sale, every opening of a drawer, and the cash of each close-out.
import type { AperturaCajon, MovimientoCaja, TipoApertura } from '../../../../comun/tipos/caja.ts';
import { PRINCIPAL } from '../../../../comun/tipos/equipo.ts';
import type { TablaDeInforme } from '../../../../comun/tipos/informe.ts';
import { lectorDeNombres } from '../../equipos/equiposService.ts';
import { suma } from '../cuentas.ts';
import { col, type Generador, tabla, valor } from '../piezas.ts';
import { cargarAperturas, cargarCierres, cargarMovimientos } from '../registrosDeCaja.ts';

type NombreDe = (equipo: string) => string;

/**
 * The type asks for a text for each kind of opening, so a new kind does not compile until it has
 * one here.
 */
const QUE_SE_HIZO: Readonly<Record<TipoApertura, string>> = {
  entrada: 'Entrada de efectivo',
  salida: 'Salida de efectivo',
  sin_movimiento: 'Solo abrir',
};

/**
 * The first columns of the tables of movements and of openings. Their keys are filled in by
 * `celdasDe`.
 */
const DONDE_Y_CUANDO = [col('caja', 'Caja'), col('equipo', 'Equipo'), col('fecha', 'Fecha', 'fechahora')];

/**
 * The reader of names is made once and handed to each table. Movements, openings and close-outs
 * are loaded with the same range and filters, but stay separate: an opening that put cash in shows
 * its own amount, and is not added to the entries of the summary.
 */
export const informeCajaMovimientos: Generador = (db, r, filtros) => {
  const nombreDe = lectorDeNombres(db);
  // Deliveries of cash by couriers come apart from the other entries because the cash sales
  // already include them. Adding them to `entradas` would count that money twice.
  const { salidas, entradas, entregas } = cargarMovimientos(db, r, filtros);
  const aperturas = cargarAperturas(db, r, filtros);
  const cierres = cargarCierres(db, r, filtros);
  // This is a net figure: a close-out that is 5 short and another that is 5 over give 0, and the
  // flag in the summary stays down. The table of close-outs shows each difference.
  const descuadre = suma(cierres, 'descuadre');
  return {
    resumen: [
      valor('Entradas de efectivo (dinero metido en la caja)', suma(entradas, 'importe')),
      valor('Nº de entradas', entradas.length, 'num'),
      valor('Efectivo entregado por repartidores', suma(entregas, 'importe')),
      valor('Nº de entregas', entregas.length, 'num'),
      valor('Salidas de efectivo', suma(salidas, 'importe')),
      valor('Nº de salidas', salidas.length, 'num'),
      valor('Aperturas del cajón', aperturas.length, 'num'),
      valor('Fondo inicial de los cierres', suma(cierres, 'inicial')),
      valor('Ventas en efectivo de los cierres', suma(cierres, 'efectivo')),
      valor('Descuadre acumulado', descuadre, 'euro', descuadre !== 0),
    ],
    tablas: [
      tablaDeMovimientos('Salidas de caja', salidas, nombreDe),
      tablaDeMovimientos('Entradas de caja (dinero que se mete sin ser una venta)', entradas, nombreDe),
      tablaDeMovimientos(
        'Entregas de efectivo de repartidores (ya cuentan en las ventas en efectivo)',
        entregas,
        nombreDe,
      ),
      tablaDeAperturas(aperturas, nombreDe),
      tablaDeCierres(cierres, nombreDe),
    ],
  };
};

/**
 * Takes movements and openings alike, as both have these fields. Without a device the entry goes
 * to the main one, and without a close-out it is shown as pending. Some cells, such as `importe`,
 * are placed by each table among its own columns.
 */
const celdasDe = (apunte: MovimientoCaja | AperturaCajon, nombreDe: NombreDe) => ({
  caja: nombreDe(apunte.caja),
  equipo: nombreDe(apunte.equipo ?? PRINCIPAL),
  fecha: apunte.created_at,
  importe: apunte.importe,
  usuario: apunte.usuario_nombre ?? '',
  cierre: apunte.cierre_id ? `Cierre ${apunte.cierre_id}` : 'Pendiente de cierre',
});

/**
 * One layout for entries, exits and deliveries, so a change of columns reaches the three tables.
 * Any origin other than 'cajon' reads as noted on the till's screen.
 */
const tablaDeMovimientos = (
  titulo: string,
  movimientos: MovimientoCaja[],
  nombreDe: NombreDe,
): TablaDeInforme =>
  tabla(
    titulo,
    [
      ...DONDE_Y_CUANDO,
      col('concepto', 'Concepto / motivo'),
      col('repartidor', 'Repartidor'),
      col('nota', 'Nota'),
      col('importe', 'Importe', 'euro'),
      col('origen', 'Anotada'),
      col('usuario', 'Quién'),
      col('cierre', 'Cierre'),
    ],
    movimientos.map((movimiento) => ({
      ...celdasDe(movimiento, nombreDe),
      concepto: movimiento.concepto,
      repartidor: movimiento.repartidor_nombre ?? '',
      nota: movimiento.nota ?? '',
      origen: movimiento.origen === 'cajon' ? 'Al abrir el cajón' : 'Pantalla Caja',
    })),
    ['importe'],
  );

/**
 * An opening caused by a cash payment is told by its origin, before its type is looked at:
 * otherwise it would read as one of the three manual kinds. When the drawer did not open, an empty
 * error text also gives way to the one about the printer, which is why it uses `||` and not `??`.
 */
const tablaDeAperturas = (aperturas: AperturaCajon[], nombreDe: NombreDe): TablaDeInforme =>
  tabla(
    'Aperturas del cajón (con su motivo)',
    [
      ...DONDE_Y_CUANDO,
      col('motivo', 'Motivo'),
      col('tipo', 'Qué se hizo'),
      col('importe', 'Importe', 'euro'),
      col('usuario', 'Quién'),
      col('abierto', '¿Se abrió?'),
      col('cierre', 'Cierre'),
    ],
    aperturas.map((apertura) => ({
      ...celdasDe(apertura, nombreDe),
      motivo: apertura.motivo,
      tipo: apertura.origen === 'cobro' ? 'Cobro en efectivo' : QUE_SE_HIZO[apertura.tipo],
      abierto: apertura.abierto ? 'Sí' : `No (${apertura.error || 'sin respuesta de la impresora'})`,
    })),
    ['importe'],
  );

/**
 * The name `entradas` changes meaning here. What comes in under it goes to the column `otras`, and
 * the column `entradas` is the sum: an initial 100, cash sales of 250 and other entries of 20 give
 * 370. The expected and the counted cash are shown as they were loaded, and get no total.
 */
const tablaDeCierres = (cierres: ReturnType<typeof cargarCierres>, nombreDe: NombreDe): TablaDeInforme =>
  tabla(
    'Efectivo por cierre (fondo inicial + ventas en efectivo + entradas de caja)',
    [
      col('caja', 'Caja'),
      col('cerrado', 'Cierre', 'fechahora'),
      col('inicial', 'Fondo inicial', 'euro'),
      col('efectivo', 'Ventas en efectivo', 'euro'),
      col('otras', 'Entradas de caja', 'euro'),
      col('entradas', 'Total entradas', 'euro'),
      col('salidas', 'Salidas', 'euro'),
      col('esperado', 'Esperado', 'euro'),
      col('contado', 'Contado', 'euro'),
      col('descuadre', 'Descuadre', 'euro'),
    ],
    cierres.map(({ caja, cerrado, inicial, efectivo, entradas, salidas, esperado, contado, descuadre }) => ({
      caja: nombreDe(caja),
      cerrado,
      inicial,
      efectivo,
      otras: entradas,
      entradas: inicial + efectivo + entradas,
      salidas,
      esperado,
      contado,
      descuadre,
    })),
    ['inicial', 'efectivo', 'otras', 'entradas', 'salidas', 'descuadre'],
  );
