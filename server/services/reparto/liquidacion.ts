// What a driver owes for his open shift: the cash of his orders that no till took before they left. What the
// customer gave and the tip never count.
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

type PedidoDeTurno = Omit<PedidoLiquidado, 'efectivo' | 'a_entregar' | 'estimado'> &
  PedidoPagado & {
    repartidor_id: number;
    pagado_antes_de_salir: number;
    /** What was collected in parts, and how much of it in cash since it left; null when nothing was. */
    en_partes: number | null;
    en_partes_suyo: number | null;
  };

export const turnoDe = (db: Base, repartidor: FilaRepartidor): Turno =>
  turnosDe(db, [repartidor])[0] as Turno;

/** Cash that he collected for an order which has come back since, and may be with somebody else now. */
type DeOtraSalida = Omit<PedidoLiquidado, 'efectivo' | 'a_entregar' | 'estimado'> & {
  repartidor_id: number;
  a_entregar: number;
};

/** The same few queries however many drivers; one without an open shift has zeros. */
export function turnosDe(db: Base, repartidores: readonly FilaRepartidor[]): Turno[] {
  const ids = lista(repartidores.map(({ id }) => id));
  // The plus keeps the planner off the index by state, which holds every order that a driver ever delivered.
  const filas = db.sql
    .all<PedidoDeTurno>`SELECT p.id, p.numero_dia, p.direccion, p.total, p.estado, p.estado_pago,
      p.metodo_pago, p.hora_salida, p.hora_vuelta, p.efectivo_recibido, p.efectivo_cambio, p.pagado_at, p.propina,
      p.repartidor_id, p.pagado_antes_de_salir,
      (SELECT sum(importe) FROM cobros_pedido WHERE pedido_id = p.id) AS en_partes,
      (SELECT sum(importe) FROM cobros_pedido
        WHERE pedido_id = p.id AND metodo = 'efectivo' AND NOT antes_de_salir) AS en_partes_suyo,
      EXISTS (SELECT 1 FROM cobros_datafono_master c
        WHERE c.pedido_id = p.id AND c.estado = 'registrado') AS con_datafono
    FROM repartidores r CROSS JOIN pedidos p ON p.repartidor_id = r.id AND p.hora_salida >= r.turno_inicio
    WHERE r.id IN (SELECT value FROM json_each(${ids}))
      AND +p.estado IN ('en_reparto', 'entregado') AND +p.cierre_turno_id IS NULL
    ORDER BY p.hora_salida, p.id`;
  const anteriores = db.sql.all<DeOtraSalida>`WITH en_mano AS (
      SELECT en_mano_de AS quien, pedido_id, importe, created_at AS cuando FROM cobros_pedido
        WHERE en_mano_de IS NOT NULL
      UNION ALL SELECT en_mano_de, id, total, pagado_at FROM pedidos WHERE en_mano_de IS NOT NULL)
    SELECT r.id AS repartidor_id, sum(importe) AS a_entregar, p.id, p.numero_dia, p.direccion, p.total, p.estado,
      p.estado_pago, p.metodo_pago, p.hora_salida, p.hora_vuelta, p.efectivo_recibido, p.efectivo_cambio
    FROM en_mano JOIN repartidores r ON r.id = quien AND cuando >= r.turno_inicio
      JOIN pedidos p ON p.id = pedido_id AND p.estado <> 'cancelado'
    WHERE r.id IN (SELECT value FROM json_each(${ids})) GROUP BY r.id, p.id`;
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
      ...calcularLiquidacion(
        pedidos,
        anteriores.filter(({ repartidor_id }) => repartidor_id === repartidor.id),
      ),
      fondo: repartidor.fondo_turno,
      propinas: pagos.totales.propinas,
      entregado: entregas.find(({ id }) => id === repartidor.id)?.importe ?? 0,
    };
    return { repartidor, liquidacion, pagos };
  });
}

function calcularLiquidacion(filas: readonly PedidoDeTurno[], anteriores: readonly DeOtraSalida[]) {
  let [efectivoTotal, efectivoEstimado] = [0, 0];
  const pedidos = filas.map((fila): PedidoLiquidado => {
    const { pagado_at, propina, repartidor_id, con_datafono, ...resto } = fila;
    const { pagado_antes_de_salir, en_partes, en_partes_suyo, ...pedido } = resto;
    const porCobrar = porCobrarEnLaCalle(fila);
    const a_entregar = efectivoCobrado(fila) + porCobrar;
    efectivoTotal += a_entregar;
    efectivoEstimado += porCobrar;
    return { ...pedido, efectivo: a_entregar > 0, a_entregar, estimado: porCobrar > 0 };
  });
  for (const { repartidor_id, a_entregar, ...pedido } of anteriores) {
    const suyo = pedidos.find(({ id }) => id === pedido.id);
    if (suyo) Object.assign(suyo, { efectivo: true, a_entregar: (suyo.a_entregar ?? 0) + a_entregar });
    else pedidos.push({ ...pedido, efectivo: true, a_entregar, estimado: false });
    efectivoTotal += a_entregar;
  }
  return { pedidos, pedidosContados: pedidos.length, efectivoTotal, efectivoEstimado };
}

function efectivoCobrado(fila: PedidoDeTurno): number {
  const { total, estado_pago, metodo_pago, pagado_antes_de_salir, en_partes, en_partes_suyo } = fila;
  if (en_partes !== null) return en_partes_suyo ?? 0;
  return estado_pago === 'pagado' && metodo_pago === 'efectivo' && !pagado_antes_de_salir ? total : 0;
}

/** What is unpaid on the street counts as cash until a payment says otherwise. */
const porCobrarEnLaCalle = ({ total, estado, estado_pago, en_partes }: PedidoDeTurno): number =>
  estado === 'en_reparto' && estado_pago !== 'pagado' ? Math.max(0, total - (en_partes ?? 0)) : 0;

function porHoraDePago(a: PedidoDeTurno, b: PedidoDeTurno): number {
  const [horaA, horaB] = [a, b].map((pedido) => pedido.pagado_at ?? pedido.hora_salida) as [string, string];
  return horaA === horaB ? a.id - b.id : horaA < horaB ? -1 : 1;
}
