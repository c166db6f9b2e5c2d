// A close-out ends the open period of one till. Its row is written once and never changed.
import type {
  AperturaCajon,
  CierreCaja,
  CierreConDetalle,
  MovimientoCaja,
} from '../../../comun/tipos/caja.ts';
import { PRINCIPAL, TODAS } from '../../../comun/tipos/equipo.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { nowUtc } from '../../utils/fechas.ts';
import { jornadaDe, limitesDeDias } from '../config/jornadaService.ts';
import { cajaDe, cajaElegida } from '../equipos/equiposService.ts';
import { registrar as auditar } from '../facturacion/auditoria.ts';
import { equipoActual, usuarioActual } from '../personal/usuarioContexto.ts';
import { type Arqueado, calcularArqueo, detalleDeCierre, leerEfectivo, vacio } from './arqueoService.ts';
import { fotoDelPeriodo } from './informesCierreService.ts';
import { invitacionesDelPeriodo } from './invitacionesCaja.ts';
import { repartirMovimientos } from './movimientosCaja.ts';
import {
  type FilaCierre,
  facturasDelPeriodo,
  leerCierre,
  movimientosPendientes,
  pedidosDiaNoche,
  periodoPendiente,
  resumenPeriodo,
} from './periodosCaja.ts';

interface DatosCierre {
  /** Float in the drawer at the start of the period. */
  efectivoInicial?: unknown;
  efectivoContado?: unknown;
  notas?: unknown;
  caja?: unknown;
  /** Units by face value; replaces `efectivoContado`. */
  recuento?: unknown;
  cambioBilletes?: unknown;
  /** Start of the period that was counted; when given, no other period is closed. */
  desde?: unknown;
}

/** Waits until the running second is over and gives it: nothing can be written in it any more. */
export async function segundoTerminado(): Promise<string> {
  const segundo = nowUtc();
  while (nowUtc() === segundo) {
    await new Promise((seguir) => setTimeout(seguir, 1000 - (Date.now() % 1000)));
  }
  return segundo;
}

export const crearCierre = (db: Base, datos: DatosCierre): CierreCaja => prepararCierre(db, datos)(nowUtc());

/**
 * Checks what was counted; the function it gives closes the period at `hasta`. That second has to be over:
 * money taken later in it would be in no close-out.
 */
export function prepararCierre(db: Base, datos: DatosCierre): (hasta: string) => CierreCaja {
  const arqueo = datos.recuento === undefined ? null : calcularArqueo(datos.recuento, datos.cambioBilletes);
  const contado = arqueo?.contado ?? exigirContado(datos.efectivoContado);
  const inicial = leerFondo(datos.efectivoInicial);
  const caja = datos.caja ? cajaElegida(db, datos.caja) : cajaDe(db, equipoActual() ?? PRINCIPAL);
  const { notas, desde } = datos;
  return (hasta) => cerrar(db, { caja, desde, hasta, contado, inicial, arqueo, notas });
}

interface CierreComprobado {
  caja: string;
  desde: unknown;
  hasta: string;
  contado: number;
  inicial: number;
  arqueo: Arqueado | null;
  notas: unknown;
}

function cerrar(db: Base, datos: CierreComprobado): CierreCaja {
  const { caja, contado, inicial, arqueo } = datos;
  return transaccion(db, () => {
    const { desde, hasta, ultimo } = periodoPendiente(db, caja, datos.hasta);
    const tras = ultimo?.id ?? null;
    // Another device may have closed the till meanwhile: the same cash is not closed twice.
    if (datos.desde && datos.desde !== desde) {
      throw fallo('Ese periodo de la caja ya ha terminado. Revisa sus cifras antes de cerrar otra vez.', 409);
    }
    const periodo = { caja, desde, hasta, tras };
    const ventas = resumenPeriodo(db, periodo);
    const { totalSalidas, totalEntradas, totalEntregas } = movimientosPendientes(db, periodo);
    // What drivers hand over is not added: their cash orders are cash sales already.
    const esperado = inicial + ventas.ventasEfectivo + totalEntradas - totalSalidas;
    const turnos = pedidosDiaNoche(db, periodo);
    const { lastInsertRowid: id } = db.sql.run`INSERT INTO cierres_caja (desde, hasta, caja, pedidos_contados,
        ventas_efectivo, ventas_tarjeta, ventas_total, efectivo_inicial, efectivo_esperado, efectivo_contado,
        descuadre, notas, total_salidas, total_entradas, total_entregas, usuario_nombre, recuento_json,
        cambio_billetes, cambio_apertura, retirado, pedidos_dia, pedidos_noche, jornada, informe_json)
      VALUES (${desde}, ${hasta}, ${caja}, ${ventas.pedidosContados}, ${ventas.ventasEfectivo},
        ${ventas.ventasTarjeta}, ${ventas.ventasTotal}, ${inicial}, ${esperado}, ${contado},
        ${contado - esperado}, ${vacio(datos.notas) ? null : String(datos.notas)}, ${totalSalidas},
        ${totalEntradas}, ${totalEntregas}, ${usuarioActual()?.nombre ?? null}, ${recuentoEnTexto(arqueo)},
        ${arqueo?.cambioBilletes ?? null}, ${arqueo?.cambioApertura ?? null}, ${arqueo?.retirado ?? null},
        ${turnos.dia}, ${turnos.noche}, ${jornadaDe(db, hasta)}, ${foto(db, { ...periodo, cobrado: ventas.ventasTotal })})`;
    db.sql.run`UPDATE salidas_caja SET cierre_id = ${id} WHERE cierre_id IS NULL AND +caja = ${caja}
      AND ((created_at > ${desde} AND created_at <= ${hasta}) OR tras_cierre = ${tras})`;
    db.sql.run`UPDATE cajon_aperturas SET cierre_id = ${id} WHERE cierre_id IS NULL AND +caja = ${caja}
      AND ((created_at > ${desde} AND created_at <= ${hasta}) OR tras_cierre = ${tras})`;
    anotarCierre(db, id, desde, hasta);
    return paraEnsenar(leerCierre(db, id) as FilaCierre);
  });
}

/** Without the report snapshot, which is heavy and read apart. */
function paraEnsenar(fila: FilaCierre): CierreCaja {
  const { informe_json: _foto, recuento_json: _recuento, ...cierre } = fila;
  return { ...cierre, recuento: detalleDeCierre(fila) };
}

/** Newest first. With days, every close-out that ended in them, whatever the limit. */
export function listarCierres(
  db: Base,
  {
    limite = 50,
    caja,
    desde,
    hasta,
  }: { limite?: number; caja?: string | null; desde?: unknown; hasta?: unknown } = {},
): CierreCaja[] {
  const deCaja = caja || TODAS;
  const conDias = !!(desde || hasta);
  const { inicio, fin } = conDias ? limitesDeDias(desde, hasta) : { inicio: '', fin: '9999' };
  return db.sql.all<FilaCierre>`SELECT * FROM cierres_caja
    WHERE hasta >= ${inicio} AND hasta < ${fin} AND (${deCaja} = 'todas' OR caja = ${deCaja})
    ORDER BY id DESC LIMIT ${conDias ? -1 : limite}`.map(paraEnsenar);
}

export function cierreConSalidas(db: Base, fila: FilaCierre): CierreConDetalle {
  const { entradas, entregas, salidas } = repartirMovimientos(
    db.sql
      .all<MovimientoCaja>`SELECT * FROM salidas_caja WHERE cierre_id = ${fila.id} ORDER BY created_at, id`,
  );
  return {
    ...paraEnsenar(fila),
    salidas,
    entradas,
    entregas,
    aperturas: db.sql.all<AperturaCajon>`SELECT * FROM cajon_aperturas
      WHERE cierre_id = ${fila.id} ORDER BY created_at, id`,
    facturas: facturasDelPeriodo(db, fila.desde, fila.hasta),
    invitaciones: invitacionesDelPeriodo(db, fila.desde, fila.hasta, fila.caja),
  };
}

function exigirContado(valor: unknown): number {
  const contado = leerEfectivo(valor);
  if (contado === null) throw fallo('Indica el efectivo contado (en céntimos)', 400);
  return contado;
}

function leerFondo(valor: unknown): number {
  const fondo = vacio(valor) ? 0 : leerEfectivo(valor);
  if (fondo === null) throw fallo('Indica el fondo inicial (en céntimos)', 400);
  return fondo;
}

const recuentoEnTexto = (arqueo: Arqueado | null): string | null => arqueo && JSON.stringify(arqueo.recuento);

/** A report that cannot be built never stops a close-out: it is worked out again when somebody asks for it. */
function foto(db: Base, periodo: Parameters<typeof fotoDelPeriodo>[1]): string | null {
  try {
    return JSON.stringify(fotoDelPeriodo(db, periodo));
  } catch (error) {
    console.error('[caja] no se pudo guardar la foto de los informes del cierre:', (error as Error).message);
    return null;
  }
}

/** From here on the period's own invoices are no longer edited. */
function anotarCierre(db: Base, id: number, desde: string, hasta: string): void {
  const facturas = facturasDelPeriodo(db, desde, hasta);
  auditar(db, 'cierre', null, {
    motivo: `Cierre de caja n.º ${id}: ${facturas.emitidas} factura(s) en vigor ya no se editan directamente (se rectifican)`,
    despues: { cierre_id: id, desde, hasta, ...facturas },
  });
}
