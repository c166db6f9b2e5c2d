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
  PedidoPagado & { repartidor_id: number };

interface Cobrado {
  total: number;
  /** Of it, what was collected in cash since the order left. */
  en_mano: number;
}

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
      p.repartidor_id,
      EXISTS (SELECT 1 FROM cobros_datafono_master c
        WHERE c.pedido_id = p.id AND c.estado = 'registrado') AS con_datafono
    FROM repartidores r CROSS JOIN pedidos p ON p.repartidor_id = r.id AND p.hora_salida >= r.turno_inicio
    WHERE r.id IN (SELECT value FROM json_each(${ids}))
      AND +p.estado IN ('en_reparto', 'entregado') AND +p.cierre_turno_id IS NULL
    ORDER BY p.hora_salida, p.id`;
  const cobrados = leerCobrado(db, filas);
  const anteriores = db.sql.all<DeOtraSalida>`SELECT r.id AS repartidor_id, sum(importe) AS a_entregar, p.id,
      p.numero_dia, p.direccion, p.total, p.estado, p.estado_pago, p.metodo_pago, p.hora_salida, p.hora_vuelta,
      p.efectivo_recibido, p.efectivo_cambio
    FROM cobrado c JOIN repartidores r ON r.id = c.en_mano_de AND cuando >= r.turno_inicio
      JOIN pedidos p ON p.id = pedido_id
    WHERE c.en_mano_de IN (SELECT value FROM json_each(${ids})) GROUP BY r.id, p.id`;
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
        cobrados,
        anteriores.filter(({ repartidor_id }) => repartidor_id === repartidor.id),
      ),
      fondo: repartidor.fondo_turno,
      propinas: pagos.totales.propinas,
      entregado: entregas.find(({ id }) => id === repartidor.id)?.importe ?? 0,
    };
    return { repartidor, liquidacion, pagos };
  });
}

const leerCobrado = (db: Base, pedidos: readonly { id: number }[]): Map<number, Cobrado> =>
  new Map(
    db.sql.all<Cobrado & { id: number }>`SELECT pedido_id AS id, sum(importe) AS total,
        coalesce(sum(importe) FILTER (WHERE metodo = 'efectivo' AND NOT antes_de_salir), 0) AS en_mano
      FROM cobrado WHERE pedido_id IN (SELECT value FROM json_each(${lista(pedidos.map(({ id }) => id))}))
      GROUP BY pedido_id`.map((cobrado) => [cobrado.id, cobrado]),
  );

function calcularLiquidacion(
  filas: readonly PedidoDeTurno[],
  cobrados: ReadonlyMap<number, Cobrado>,
  anteriores: readonly DeOtraSalida[],
) {
  let [efectivoTotal, efectivoEstimado] = [0, 0];
  const pedidos = filas.map((fila): PedidoLiquidado => {
    const { pagado_at, propina, repartidor_id, con_datafono, ...pedido } = fila;
    const cobrado = cobrados.get(fila.id) ?? { total: 0, en_mano: 0 };
    // What is unpaid on the street counts as cash until a payment says otherwise.
    const porCobrar = fila.estado === 'en_reparto' ? Math.max(0, fila.total - cobrado.total) : 0;
    const a_entregar = cobrado.en_mano + porCobrar;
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

function porHoraDePago(a: PedidoDeTurno, b: PedidoDeTurno): number {
  const [horaA, horaB] = [a, b].map((pedido) => pedido.pagado_at ?? pedido.hora_salida) as [string, string];
  return horaA === horaB ? a.id - b.id : horaA < horaB ? -1 : 1;
}
