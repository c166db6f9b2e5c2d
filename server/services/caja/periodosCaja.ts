// What a till took in a period.
import type {
  AperturaCajon,
  CierreCaja,
  FacturasDePeriodo,
  MovimientoCaja,
  Movimientos,
  PeriodoPendiente,
  ResumenVentas,
} from '../../../comun/tipos/caja.ts';
import { PRINCIPAL, TODAS } from '../../../comun/tipos/equipo.ts';
import type { MetodoPago } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';
import { fechaDeUtc, nowUtc, textoUtc, ymdLocalDeUtc } from '../../utils/fechas.ts';
import { esNoche, jornadaDe, leerHoras, limitesDia, limitesJornada } from '../config/jornadaService.ts';
import { nombreDeEquipo } from '../equipos/equiposService.ts';
import { invitacionesDelPeriodo } from './invitacionesCaja.ts';
import { repartirMovimientos } from './movimientosCaja.ts';

/** A close-out's own row. */
export type FilaCierre = Omit<CierreCaja, 'recuento'> & {
  recuento_json: string | null;
  informe_json: string | null;
};

/** Its start is exclusive and its end inclusive, so that periods in a row neither overlap nor leave a gap. */
export interface PeriodoDeCaja {
  caja: string;
  desde: string;
  hasta: string;
  /** The close-out that it follows: what was taken while the clock stood before that one's end counts too. */
  tras: number | null;
}

const PERIODO_LARGO_MS = 45 * 24 * 3600 * 1000;

export const unaCaja = (caja?: string | null): string => (!caja || caja === TODAS ? PRINCIPAL : caja);

/** The open period of a till and the money in it. */
export interface EstadoDeCaja extends PeriodoDeCaja, Movimientos {
  ultimo: FilaCierre | undefined;
  /** Change left at the last close-out. */
  fondo: number;
  resumen: ResumenVentas;
  /** Drivers' hand-overs are not added: their cash orders are cash sales already. */
  efectivoEsperado: number;
}

export function estadoDeCaja(db: Base, caja: string): EstadoDeCaja {
  const { desde, hasta, ultimo } = periodoPendiente(db, caja);
  const fondo = ultimo?.cambio_apertura ?? 0;
  const periodo = { caja, desde, hasta, tras: ultimo?.id ?? null };
  const resumen = resumenPeriodo(db, periodo);
  const movimientos = movimientosPendientes(db, periodo);
  const efectivoEsperado =
    fondo + resumen.ventasEfectivo + movimientos.totalEntradas - movimientos.totalSalidas;
  return { ...periodo, ultimo, fondo, resumen, ...movimientos, efectivoEsperado };
}

const tuvoVentas = ({ resumen }: Pick<EstadoDeCaja, 'resumen'>): boolean =>
  resumen.pedidosContados > 0 || resumen.ventasTotal !== 0;

/** A float alone is no activity. */
export const tuvoActividad = (estado: Pick<EstadoDeCaja, 'resumen' | keyof Movimientos>): boolean =>
  tuvoVentas(estado) || estado.entradas.length + estado.entregas.length + estado.salidas.length > 0;

export function obtenerPendiente(db: Base, caja?: string | null): PeriodoPendiente {
  const { ultimo: _, fondo, efectivoEsperado: __, ...estado } = estadoDeCaja(db, unaCaja(caja));
  const { caja: elegida, desde, hasta, tras, resumen, ...movimientos } = estado;
  const periodo = { caja: elegida, desde, hasta, tras };
  return {
    caja: elegida,
    cajaNombre: nombreDeEquipo(db, elegida),
    desde,
    hasta,
    efectivoInicialSugerido: fondo,
    cambioBilletesSugerido: ultimoCambioEnBilletes(db, elegida),
    resumen,
    turnos: pedidosDiaNoche(db, periodo),
    jornada: jornadaDe(db, hasta),
    facturas: facturasDelPeriodo(db, desde, hasta),
    ...movimientos,
    aperturas: aperturasPendientes(db, periodo),
    invitaciones: invitacionesDelPeriodo(db, desde, hasta, elegida),
  };
}

/**
 * From the till's last close-out up to `hasta`. A till never closed begins today, or with the business day when
 * its first night is closed after midnight.
 */
export function periodoPendiente(
  db: Base,
  caja: string,
  hasta: string = nowUtc(),
): { desde: string; hasta: string; ultimo: FilaCierre | undefined } {
  const ultimo = obtenerUltimoCierre(db, caja);
  const desde = ultimo?.hasta ?? inicioDelPrimerPeriodo(db, hasta);
  // While the clock stands before the last end, the period has no time of its own.
  return { desde, hasta: hasta > desde ? hasta : desde, ultimo };
}

/** By its end, not by the present moment: the business day may just have changed. */
function inicioDelPrimerPeriodo(db: Base, hasta: string): string {
  const dia = ymdLocalDeUtc(hasta);
  const jornada = jornadaDe(db, hasta);
  return jornada === dia ? limitesDia(dia).inicio : limitesJornada(db, jornada).inicio;
}

/**
 * The time to book for money that was paid elsewhere and is heard of later: its own, unless any till has been closed
 * since, for then no close-out would ever count it.
 */
export function enPeriodoAbierto(db: Base, instante: number, ahora: number): string {
  const cierre = db.sql.get<{ hasta: string }>`SELECT hasta FROM cierres_caja ORDER BY id DESC LIMIT 1`;
  // A closed period holds the whole of its last second.
  const abiertoDesde = cierre ? fechaDeUtc(cierre.hasta).getTime() + 1000 : 0;
  return textoUtc(new Date(instante >= abiertoDesde ? instante : ahora));
}

/** Tells of payments whether a close-out of their own till has counted them. */
export function lectorDeContados(
  db: Base,
): (pago: { caja: string | null; cuando: string; tras_cierre: number | null }) => boolean {
  const ultimos = new Map<string, FilaCierre | undefined>();
  return ({ caja, cuando, tras_cierre }) => {
    const ultimo = ultimos.getOrInsertComputed(unaCaja(caja), (suya) => obtenerUltimoCierre(db, suya));
    return !!ultimo && (tras_cierre === null ? cuando <= ultimo.hasta : tras_cierre < ultimo.id);
  };
}

export const leerCierre = (db: Base, id: unknown): FilaCierre | undefined =>
  db.sql.get<FilaCierre>`SELECT * FROM cierres_caja WHERE id = ${Number(id)}`;

export const obtenerUltimoCierre = (db: Base, caja: string): FilaCierre | undefined =>
  db.sql.get<FilaCierre>`SELECT * FROM cierres_caja WHERE caja = ${caja} ORDER BY id DESC LIMIT 1`;

const ultimoCambioEnBilletes = (db: Base, caja: string): number | null =>
  db.sql.get<{ cambio_billetes: number }>`SELECT cambio_billetes FROM cierres_caja
    WHERE caja = ${caja} AND cambio_billetes IS NOT NULL ORDER BY id DESC LIMIT 1`?.cambio_billetes ?? null;

/** Every payment counts in its own till when it was made, also while the rest of its bill is open. */
export function resumenPeriodo(db: Base, periodo: PeriodoDeCaja): ResumenVentas {
  const { caja, desde, hasta, tras } = periodo;
  const cobrado = db.sql.all<{ metodo: MetodoPago; importe: number; enteros: number }>`
    SELECT metodo, sum(importe) AS importe, count(*) FILTER (WHERE cobro_id IS NULL) AS enteros FROM (
      SELECT metodo, importe, cobro_id FROM cobrado WHERE caja = ${caja} AND cuando > ${desde} AND cuando <= ${hasta}
      UNION ALL SELECT metodo, importe, cobro_id FROM cobrado
      WHERE tras_cierre = ${tras} AND NOT (caja = ${caja} AND cuando > ${desde} AND cuando <= ${hasta}))
    GROUP BY metodo`;
  const de = (metodo: MetodoPago): number => cobrado.find((suma) => suma.metodo === metodo)?.importe ?? 0;
  const [ventasEfectivo, ventasTarjeta] = [de('efectivo'), de('tarjeta')];
  return {
    pedidosContados: cobrado.reduce(
      (pedidos, { enteros }) => pedidos + enteros,
      cuentasPartidas(db, periodo).length,
    ),
    ventasEfectivo,
    ventasTarjeta,
    ventasTotal: ventasEfectivo + ventasTarjeta,
  };
}

interface PedidoContado {
  id: number;
  created_at: string;
}

/** The orders that `resumenPeriodo` counts. */
export function pedidosContadosDelPeriodo(db: Base, periodo: PeriodoDeCaja): PedidoContado[] {
  const { caja, desde, hasta, tras } = periodo;
  const deUnaVez = db.sql.all<PedidoContado>`SELECT id, created_at FROM pedidos WHERE id IN (
    SELECT pedido_id FROM cobrado
    WHERE cobro_id IS NULL AND caja = ${caja} AND cuando > ${desde} AND cuando <= ${hasta}
    UNION ALL SELECT pedido_id FROM cobrado WHERE cobro_id IS NULL AND tras_cierre = ${tras})`;
  return [...deUnaVez, ...cuentasPartidas(db, periodo)];
}

/** The split bills settled in the period that paid something into this till, whenever that was. */
function cuentasPartidas(db: Base, { caja, desde, hasta, tras }: PeriodoDeCaja): PedidoContado[] {
  // A till left alone for months has fewer payments of its own than there are orders in its period.
  if (fechaDeUtc(hasta).getTime() - fechaDeUtc(desde).getTime() > PERIODO_LARGO_MS) {
    return db.sql.all<PedidoContado>`SELECT id, created_at FROM pedidos
      WHERE id IN (SELECT pedido_id FROM cobros_pedido WHERE coalesce(caja, 'principal') = ${caja})
        AND estado_pago = 'pagado' AND estado <> 'cancelado'
        AND ((coalesce(pagado_at, updated_at) > ${desde} AND coalesce(pagado_at, updated_at) <= ${hasta})
          OR tras_cierre = ${tras})`;
  }
  return db.sql.all<PedidoContado>`SELECT id, created_at FROM pedidos p
    WHERE estado <> 'cancelado'
      AND ((estado_pago = 'pagado' AND coalesce(pagado_at, updated_at) > ${desde}
          AND coalesce(pagado_at, updated_at) <= ${hasta})
        OR tras_cierre = ${tras})
      AND EXISTS (SELECT 1 FROM cobros_pedido c
        WHERE c.pedido_id = p.id AND coalesce(c.caja, 'principal') = ${caja})`;
}

/** The shift follows when the order was made, not when it was paid. */
export function pedidosDiaNoche(db: Base, periodo: PeriodoDeCaja): { dia: number; noche: number } {
  const horas = leerHoras(db);
  const pedidos = pedidosContadosDelPeriodo(db, periodo);
  const noche = pedidos.filter(({ created_at }) => esNoche(db, created_at, horas)).length;
  return { dia: pedidos.length - noche, noche };
}

/** Invoices belong to no till: every till's period counts them all. */
export function facturasDelPeriodo(db: Base, desde: string, hasta: string): FacturasDePeriodo {
  const filas = db.sql.all<{ estado: string; n: number }>`SELECT estado, count(*) AS n FROM fact_facturas
    WHERE emitida_at > ${desde} AND emitida_at <= ${hasta} GROUP BY estado`;
  const cuantas = (estado: string): number => filas.find((fila) => fila.estado === estado)?.n ?? 0;
  return { emitidas: cuantas('emitida'), anuladas: cuantas('anulada'), modificadas: cuantas('modificada') };
}

export const movimientosPendientes = (db: Base, { caja, desde, hasta, tras }: PeriodoDeCaja): Movimientos =>
  repartirMovimientos(
    db.sql.all<MovimientoCaja>`SELECT * FROM salidas_caja WHERE cierre_id IS NULL AND +caja = ${caja}
      AND ((created_at > ${desde} AND created_at <= ${hasta}) OR tras_cierre = ${tras}) ORDER BY created_at, id`,
  );

export const aperturasPendientes = (db: Base, { caja, desde, hasta, tras }: PeriodoDeCaja): AperturaCajon[] =>
  db.sql.all<AperturaCajon>`SELECT * FROM cajon_aperturas WHERE cierre_id IS NULL AND +caja = ${caja}
    AND ((created_at > ${desde} AND created_at <= ${hasta}) OR tras_cierre = ${tras}) ORDER BY created_at, id`;
