// Which tables there are, which ones an open order holds, and which ones still owe.
import { useMemo } from 'react';
import { normalizarMesa, type ZonaConMesas, zonasDeConfig } from '../../../comun/mesas.ts';
import type { EstadoPedido, PedidoListado } from '../../../comun/tipos/pedido.ts';
import { usarAjustes } from '../ajustes/ajustes.ts';
import { usarDatos } from '../servidor/usarDatos.ts';
import { usarEvento } from '../servidor/usarEvento.ts';

/** States in which an order keeps its table and its pager taken. */
export const ESTADOS_ABIERTOS: readonly EstadoPedido[] = ['pendiente', 'aceptado', 'en_preparacion', 'listo'];

export type PedidoDeMesa = Pick<
  PedidoListado,
  | 'id'
  | 'tipo'
  | 'estado'
  | 'estado_pago'
  | 'pendiente'
  | 'origen'
  | 'cocina_retenida'
  | 'mesa_numero'
  | 'created_at'
  | 'de_esta_jornada'
>;

/** A kiosk order that nobody has paid yet: for the house it does not exist so far. */
export const esperaEnKiosko = (pedido: Pick<PedidoListado, 'origen' | 'cocina_retenida'>): boolean =>
  Boolean(pedido.cocina_retenida) && pedido.origen === 'kiosko';

export const ocupaMesa = (pedido: PedidoDeMesa): boolean =>
  pedido.tipo === 'mesa' && ESTADOS_ABIERTOS.includes(pedido.estado) && !esperaEnKiosko(pedido);

/** Served in this business day, and still to be paid. An older principal does not say which day it was. */
export const quedaSinCobrar = (
  pedido: Pick<PedidoListado, 'estado' | 'estado_pago' | 'pendiente' | 'de_esta_jornada'>,
): boolean =>
  pedido.estado === 'entregado' &&
  pedido.estado_pago !== 'pagado' &&
  pedido.pendiente > 0 &&
  pedido.de_esta_jornada === true;

/** A table is free for the next guests once it is served, yet its unpaid bill stays in sight. */
const estaEnElPlano = (pedido: PedidoDeMesa): boolean =>
  ocupaMesa(pedido) || (pedido.tipo === 'mesa' && quedaSinCobrar(pedido));

export function usarZonasMesas(): ZonaConMesas[] {
  const ajustes = usarAjustes();
  return useMemo(() => zonasDeConfig((clave) => ajustes[clave]), [ajustes]);
}

/** The open table orders. */
export function usarMesasAbiertas() {
  const { pedidos, cargando } = usarPedidosDeMesa();
  return { abiertos: useMemo(() => pedidos.filter(ocupaMesa), [pedidos]), cargando };
}

/** The orders on the plan, kept current; `cambiar` takes an order's new version, or none for a deleted one. */
export function usarPedidosDeMesa() {
  const { datos, cargando, poner } = usarDatos(async (api) =>
    (await api.getPedidos(ESTADOS_ABIERTOS, { sinCobrar: true })).filter(estaEnElPlano),
  );
  const cambiar = (id: number, pedido?: PedidoListado) =>
    poner((antes = []) => [
      ...antes.filter((otro) => otro.id !== id),
      ...(pedido && estaEnElPlano(pedido) ? [pedido] : []),
    ]);
  usarEvento('pedido:nuevo', (pedido) => cambiar(pedido.id, pedido));
  usarEvento('pedido:actualizado', (pedido) => cambiar(pedido.id, pedido));
  usarEvento('pedido:eliminado', ({ pedido_id }) => cambiar(pedido_id));
  return { pedidos: datos ?? NINGUNO, cargando, cambiar };
}

const NINGUNO: readonly PedidoListado[] = [];

/** The orders on each table code, the oldest first. */
export function pedidosPorMesa<P extends PedidoDeMesa>(pedidos: readonly P[]): Map<string, P[]> {
  const porMesa = Map.groupBy(
    pedidos.filter(({ tipo }) => tipo === 'mesa').toSorted((a, b) => a.id - b.id),
    ({ mesa_numero }) => normalizarMesa(mesa_numero),
  );
  porMesa.delete('');
  return porMesa;
}

/** The zones with their free tables; the order `ignorarPedidoId` takes none. */
export function mesasLibres(
  zonas: readonly ZonaConMesas[],
  pedidos: readonly PedidoDeMesa[],
  ignorarPedidoId?: number | null,
): ZonaConMesas[] {
  const ocupadas = pedidosPorMesa(pedidos.filter(({ id }) => id !== ignorarPedidoId));
  return zonas
    .map((zona) => ({ ...zona, mesas: zona.mesas.filter((codigo) => !ocupadas.has(codigo)) }))
    .filter(({ mesas }) => mesas.length > 0);
}

const porCodigo = new Intl.Collator('es', { numeric: true });

/** Every table of every zone with its orders, and the codes with orders that no zone has. */
export function mesasDeZonas<P extends PedidoDeMesa>(zonas: readonly ZonaConMesas[], pedidos: readonly P[]) {
  const porMesa = pedidosPorMesa(pedidos);
  const deZonas = new Set(zonas.flatMap(({ mesas }) => mesas));
  return {
    zonas: zonas.map((zona) => ({
      ...zona,
      mesas: zona.mesas.map((codigo) => ({ codigo, pedidos: porMesa.get(codigo) ?? [] })),
    })),
    otras: [...porMesa]
      .filter(([codigo]) => !deZonas.has(codigo))
      .map(([codigo, pedidos]) => ({ codigo, pedidos }))
      .sort((a, b) => porCodigo.compare(a.codigo, b.codigo)),
  };
}
