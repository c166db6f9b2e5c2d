// What a driver owes for his open shift. The cash of an order is its total: never what was given, nor the tip.
import type {
  FilaRepartidor,
  LiquidacionDeTurno,
  PedidoLiquidado,
  ResumenDePagos,
} from '../../../comun/tipos/reparto.ts';
import { type Base, lista } from '../../db/sqlite.ts';
import { type PedidoPagado, resumirPagos } from './pagosRepartidor.ts';

interface Turno {
  repartidor: FilaRepartidor;
  liquidacion: LiquidacionDeTurno;
  pagos: ResumenDePagos;
}

type PedidoDeTurno = Omit<PedidoLiquidado, 'efectivo' | 'estimado'> &
  PedidoPagado & { repartidor_id: number };

export const turnoDe = (db: Base, repartidor: FilaRepartidor): Turno =>
  turnosDe(db, [repartidor])[0] as Turno;

/** Two queries however many drivers; one without an open shift has zeros. */
export function turnosDe(db: Base, repartidores: readonly FilaRepartidor[]): Turno[] {
  const ids = lista(repartidores.map(({ id }) => id));
  // The plus keeps the planner off the index by state, which holds every order that a driver ever delivered.
  const filas = db.sql
    .all<PedidoDeTurno>`SELECT p.id, p.numero_dia, p.direccion, p.total, p.estado, p.estado_pago,
      p.metodo_pago, p.hora_salida, p.hora_vuelta, p.efectivo_recibido, p.efectivo_cambio, p.pagado_at, p.propina,
      p.repartidor_id, EXISTS (SELECT 1 FROM cobros_datafono_master c
        WHERE c.pedido_id = p.id AND c.estado = 'registrado') AS con_datafono
    FROM repartidores r CROSS JOIN pedidos p ON p.repartidor_id = r.id AND p.hora_salida >= r.turno_inicio
    WHERE r.id IN (SELECT value FROM json_each(${ids}))
      AND +p.estado IN ('en_reparto', 'entregado') AND +p.cierre_turno_id IS NULL
    ORDER BY p.hora_salida, p.id`;
  const entregas = db.sql.all<{ id: number; importe: number }>`SELECT r.id, sum(s.importe) AS importe
    FROM repartidores r CROSS JOIN salidas_caja s ON s.repartidor_id = r.id AND s.created_at >= r.turno_inicio
    WHERE r.id IN (SELECT value FROM json_each(${ids})) AND s.tipo = 'entrada' GROUP BY r.id`;
  const pedidosDe = Map.groupBy(filas, ({ repartidor_id }) => repartidor_id);

  return repartidores.map((repartidor) => {
    const pedidos = pedidosDe.get(repartidor.id) ?? [];
    const pagos = resumirPagos(
      pedidos.filter(({ estado_pago }) => estado_pago === 'pagado').sort(porHoraDePago),
    );
    const liquidacion: LiquidacionDeTurno = {
      repartidor_id: repartidor.id,
      nombre: repartidor.nombre,
      desde: repartidor.turno_inicio,
      ...calcularLiquidacion(pedidos),
      fondo: repartidor.fondo_turno,
      propinas: pagos.totales.propinas,
      entregado: entregas.find(({ id }) => id === repartidor.id)?.importe ?? 0,
    };
    return { repartidor, liquidacion, pagos };
  });
}

/** What is unpaid on the street counts as cash until a payment says otherwise. */
function calcularLiquidacion(filas: readonly PedidoDeTurno[]) {
  const pedidos = filas.map(
    ({ pagado_at, propina, repartidor_id, con_datafono, ...pedido }): PedidoLiquidado => {
      const estimado = pedido.estado === 'en_reparto' && pedido.estado_pago !== 'pagado';
      const cobrado = pedido.estado === 'entregado' && pedido.metodo_pago === 'efectivo';
      return { ...pedido, efectivo: cobrado || estimado, estimado };
    },
  );
  const sumar = (marca: 'efectivo' | 'estimado') =>
    pedidos.reduce((suma, pedido) => suma + (pedido[marca] ? pedido.total : 0), 0);
  return {
    pedidos,
    pedidosContados: pedidos.length,
    efectivoTotal: sumar('efectivo'),
    efectivoEstimado: sumar('estimado'),
  };
}

function porHoraDePago(a: PedidoDeTurno, b: PedidoDeTurno): number {
  const [horaA, horaB] = [a, b].map((pedido) => pedido.pagado_at ?? pedido.hora_salida) as [string, string];
  return horaA === horaB ? a.id - b.id : horaA < horaB ? -1 : 1;
}
