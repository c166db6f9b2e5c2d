// Which tables there are, and which ones an open order holds.
import { useMemo } from 'react';
import { normalizarMesa, type ZonaConMesas, zonasDeConfig } from '../../../comun/mesas.ts';
import type { EstadoPedido, PedidoListado } from '../../../comun/tipos/pedido.ts';
import { usarAjustes } from '../ajustes/ajustes.ts';
import { usarDatos } from '../servidor/usarDatos.ts';
import { usarEvento } from '../servidor/usarEvento.ts';

/** States in which an order keeps its table and its pager. */
export const ESTADOS_ABIERTOS: readonly EstadoPedido[] = ['pendiente', 'aceptado', 'en_preparacion', 'listo'];

export type PedidoDeMesa = Pick<
  PedidoListado,
  'id' | 'tipo' | 'estado' | 'origen' | 'cocina_retenida' | 'mesa_numero' | 'created_at'
>;

/** A kiosk order that nobody has paid yet: for the house it does not exist so far. */
export const esperaEnKiosko = (pedido: Pick<PedidoListado, 'origen' | 'cocina_retenida'>): boolean =>
  Boolean(pedido.cocina_retenida) && pedido.origen === 'kiosko';

export const ocupaMesa = (pedido: PedidoDeMesa): boolean =>
  pedido.tipo === 'mesa' && ESTADOS_ABIERTOS.includes(pedido.estado) && !esperaEnKiosko(pedido);

export function usarZonasMesas(): ZonaConMesas[] {
  const ajustes = usarAjustes();
  return useMemo(() => zonasDeConfig((clave) => ajustes[clave]), [ajustes]);
}

export const usarMesasAbiertas = (): readonly PedidoListado[] => usarPedidosDeMesa().pedidos;

/** The open table orders, kept current; `cambiar` takes an order's new version, or none for a deleted one. */
export function usarPedidosDeMesa() {
  const { datos, cargando, poner } = usarDatos(async (api) =>
    (await api.getPedidos(ESTADOS_ABIERTOS)).filter(ocupaMesa),
  );
  const cambiar = (id: number, pedido?: PedidoListado) =>
    poner((antes = []) => [
      ...antes.filter((otro) => otro.id !== id),
      ...(pedido && ocupaMesa(pedido) ? [pedido] : []),
    ]);
  usarEvento('pedido:nuevo', (pedido) => cambiar(pedido.id, pedido));
  usarEvento('pedido:actualizado', (pedido) => cambiar(pedido.id, pedido));
  usarEvento('pedido:eliminado', ({ pedido_id }) => cambiar(pedido_id));
  return { pedidos: datos ?? NINGUNO, cargando, cambiar };
}

const NINGUNO: readonly PedidoListado[] = [];

/** The latest order on each table code. */
export function pedidosPorMesa<P extends PedidoDeMesa>(pedidos: readonly P[]): Map<string, P> {
  const porMesa = new Map<string, P>();
  for (const pedido of pedidos) {
    const codigo = normalizarMesa(pedido.mesa_numero);
    if (pedido.tipo !== 'mesa' || !codigo) continue;
    const otro = porMesa.get(codigo);
    if (!otro || pedido.created_at > otro.created_at) porMesa.set(codigo, pedido);
  }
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

/** Every table of every zone with its order, and the taken codes that no zone has. */
export function mesasDeZonas<P extends PedidoDeMesa>(zonas: readonly ZonaConMesas[], pedidos: readonly P[]) {
  const ocupadas = pedidosPorMesa(pedidos);
  const deZonas = new Set(zonas.flatMap(({ mesas }) => mesas));
  return {
    zonas: zonas.map((zona) => ({
      ...zona,
      mesas: zona.mesas.map((codigo) => ({ codigo, pedido: ocupadas.get(codigo) })),
    })),
    otras: [...ocupadas]
      .filter(([codigo]) => !deZonas.has(codigo))
      .map(([codigo, pedido]) => ({ codigo, pedido }))
      .sort((a, b) => porCodigo.compare(a.codigo, b.codigo)),
  };
}
