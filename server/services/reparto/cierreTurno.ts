// The close-out of a driver's shift: a snapshot of his settlement, after which its orders never count again.
import type { CierreDeTurno, LiquidacionDeTurno, PedidoLiquidado } from '../../../comun/tipos/reparto.ts';
import { type Base, lista, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { nowUtc } from '../../utils/fechas.ts';
import { leerJson } from '../../utils/json.ts';
import { turnoDe } from './liquidacion.ts';
import { exigirSinPedidos, obtener } from './repartidoresService.ts';

/** It books nothing in any till: the cash that he hands in is entered there. */
export function cierreTurno(db: Base, id: number): CierreDeTurno {
  const repartidor = obtener(db, id);
  if (!repartidor.turno_inicio) throw fallo('No tiene un turno abierto.', 409);
  exigirSinPedidos(db, repartidor, 'Tiene pedidos asignados sin repartir: reasígnalos primero.');
  const { liquidacion } = turnoDe(db, repartidor);
  const { desde, pedidos, efectivoTotal, fondo, propinas, entregado } = liquidacion;
  const hasta = nowUtc();
  return transaccion(db, () => {
    const { lastInsertRowid: cierre_id } = db.sql
      .run`INSERT INTO cierres_turno_repartidor (repartidor_id, desde,
        hasta, pedidos_contados, efectivo_total, fondo, propina_efectivo, propina_tarjeta, detalle_json, entregado)
      VALUES (${id}, ${desde}, ${hasta}, ${pedidos.length}, ${efectivoTotal}, ${fondo}, ${propinas.efectivo},
        ${propinas.tarjeta}, ${JSON.stringify(pedidos)}, ${entregado})`;
    // `updated_at` stays: lists and statistics date an order by it.
    db.sql.run`UPDATE pedidos SET cierre_turno_id = ${cierre_id}
      WHERE repartidor_id = ${id} AND id IN (SELECT value FROM json_each(${lista(pedidos.map((pedido) => pedido.id))}))`;
    db.sql.run`UPDATE repartidores SET estado_turno = 'fuera_turno', turno_inicio = NULL, fondo_turno = 0,
      updated_at = ${hasta} WHERE id = ${id}`;
    return { cierre_id, hasta, ...liquidacion };
  });
}

export const liquidacion = (db: Base, id: number): LiquidacionDeTurno =>
  turnoDe(db, obtener(db, id)).liquidacion;

interface FilaCierre {
  repartidor_id: number;
  desde: string;
  hasta: string;
  efectivo_total: number;
  fondo: number;
  propina_efectivo: number;
  propina_tarjeta: number;
  detalle_json: string | null;
}

/** The figures as they were at the close-out, for its sheet. */
export function getCierre(db: Base, cierreId: number) {
  const fila = db.sql.get<FilaCierre>`SELECT * FROM cierres_turno_repartidor WHERE id = ${cierreId}`;
  if (!fila) throw fallo('cierre de turno no encontrado', 404);
  const { repartidor_id, desde, hasta, fondo, propina_efectivo: efectivo, propina_tarjeta: tarjeta } = fila;
  return {
    ...{ repartidor_id, desde, hasta, fondo },
    pedidos: leerJson<PedidoLiquidado[]>(fila.detalle_json) ?? [],
    efectivoTotal: fila.efectivo_total,
    propinas: { efectivo, tarjeta, total: efectivo + tarjeta },
  };
}
