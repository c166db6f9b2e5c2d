// What the drivers tab makes of the board's orders.
import type { FilaPedido } from '../../../comun/tipos/pedido.ts';
import { ESTADOS_PRE_SALIDA, type Repartidor } from '../../../comun/tipos/reparto.ts';

type Pedido = Pick<
  FilaPedido,
  'id' | 'tipo' | 'estado' | 'estado_pago' | 'repartidor_id' | 'created_at' | 'hora_salida'
>;

/** Those on the street, oldest first, and those that a driver delivered, newest first. */
export function listasRepartos<P extends Pedido>(pedidos: readonly P[]): { enCurso: P[]; entregados: P[] } {
  const repartos = pedidos
    .filter(({ tipo }) => tipo === 'delivery')
    .sort((a, b) => (a.created_at === b.created_at ? a.id - b.id : a.created_at < b.created_at ? -1 : 1));
  return {
    enCurso: repartos.filter(({ estado }) => estado === 'en_reparto'),
    entregados: repartos.filter(({ estado, hora_salida }) => estado === 'entregado' && hora_salida).reverse(),
  };
}

/** `sinCobrar` counts what he delivered unpaid in this shift only. */
export function cuentasDe({ id, turno_inicio }: Repartidor, pedidos: readonly Pedido[]) {
  const suyos = pedidos.filter(({ tipo, repartidor_id }) => tipo === 'delivery' && repartidor_id === id);
  const deEsteTurno = ({ hora_salida }: Pedido) => !!hora_salida && hora_salida >= (turno_inicio ?? '');
  return {
    porSalir: suyos.filter(({ estado }) => ESTADOS_PRE_SALIDA.includes(estado)).length,
    enLaCalle: suyos.filter(({ estado }) => estado === 'en_reparto').length,
    sinCobrar: suyos.filter(
      (uno) => uno.estado === 'entregado' && uno.estado_pago !== 'pagado' && deEsteTurno(uno),
    ).length,
  };
}
