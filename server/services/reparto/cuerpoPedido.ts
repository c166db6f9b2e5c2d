// A delivery order as the central server's delivery web wants it.
import { numeroDePedido } from '../../../comun/numeroDePedido.ts';
import type { EstadoPedido, PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';
import { isoDeUtc } from '../../utils/fechas.ts';
import { recortar } from '../../utils/recortar.ts';

const MAX_CENTIMOS = 1_000_000;
const MAX_LINEAS = 100;
const MAX_CANTIDAD = 999;

/** Those that the central server tells apart; it calls every other state pending. */
export const ESTADOS_DE_CALLE: readonly EstadoPedido[] = ['en_reparto', 'entregado', 'cancelado'];

/** Amounts are euros. Two bodies are compared as JSON texts, so the order of the fields matters. */
export interface CuerpoPedido {
  numero: string;
  repartidor: { id: string; nombre: string } | null;
  direccion: string | null;
  importe: number;
  forma_pago: string;
  estado: EstadoPedido;
  hora: string;
  cliente: { nombre: string | null; telefono: string | null } | null;
  lineas: { producto: string; cantidad: number; nota?: string }[];
  /** Null tells the central server to forget it. */
  paga_con?: number | null;
  pagado?: true;
  hora_pago?: string;
}

/** Only with such an amount does the central server take an order whole. */
export const importeAdmitido = ({ importe }: CuerpoPedido): boolean =>
  importe > 0 && importe <= MAX_CENTIMOS / 100;

/** A payment link is made for this very amount. */
export function cuerpoPedido(db: Base, pedido: PedidoCompleto, formaPago?: string): CuerpoPedido {
  const centimos = pedido.pendiente || pedido.total;
  const pagaCon = pedido.paga_con ?? 0;
  return {
    numero: String(numeroDePedido(pedido)),
    repartidor: repartidorParaMaster(db, pedido.repartidor_id),
    direccion: recortar(pedido.direccion, 300) || null,
    importe: centimos / 100,
    forma_pago: formaPago ?? (tuvoEnlace(db, pedido.id) ? 'online' : (pedido.metodo_pago ?? 'efectivo')),
    estado: ESTADOS_DE_CALLE.includes(pedido.estado) ? pedido.estado : 'pendiente',
    hora: isoDeUtc(pedido.created_at),
    cliente: clienteParaMaster(pedido),
    lineas: pedido.items.slice(0, MAX_LINEAS).map(({ producto_nombre, cantidad, notas }) => ({
      producto: recortar(producto_nombre, 120) || 'Producto',
      cantidad: cantidad > 0 && cantidad <= MAX_CANTIDAD ? cantidad : 1,
      ...(recortar(notas, 200) ? { nota: recortar(notas, 200) } : {}),
    })),
    ...(pagaCon >= centimos && pagaCon <= MAX_CENTIMOS && { paga_con: pagaCon / 100 }),
    ...(pedido.estado_pago === 'pagado' && {
      pagado: true,
      hora_pago: isoDeUtc(pedido.pagado_at ?? pedido.updated_at),
    }),
  };
}

export const tuvoEnlace = (db: Base, pedidoId: number): boolean =>
  !!db.sql.get`SELECT 1 FROM pagos_master WHERE pedido_id = ${pedidoId} LIMIT 1`;

/** What the short update carries. */
export type CuerpoCorto = Pick<CuerpoPedido, 'estado'> & {
  [C in 'repartidor' | 'pagado' | 'hora_pago']?: CuerpoPedido[C] | undefined;
};

/** That, and the rest, which only a full update can change. */
export const partirCuerpo = ({
  estado,
  repartidor,
  pagado,
  hora_pago,
  ...resto
}: CuerpoPedido): { corto: CuerpoCorto; resto: string } => ({
  corto: { estado, repartidor, pagado, hora_pago },
  resto: JSON.stringify(resto),
});

/**
 * Under the id with which he can log into the delivery web: his user's, or else his access's. Nobody logs in with
 * one that is switched off, or whose PIN the central server never got.
 */
function repartidorParaMaster(db: Base, repartidorId: number | null): CuerpoPedido['repartidor'] {
  if (!repartidorId) return null;
  const identidad = db.sql.get<{ id: string; usuario: string | null }>`
    SELECT u.uuid AS id, nombre AS usuario, activo AND pin_bcrypt IS NOT NULL AS entra, activo, u.id AS orden
    FROM usuarios u LEFT JOIN usuarios_pin_master USING (uuid)
    WHERE repartidor_id = ${repartidorId} AND rol = 'repartidor'
    UNION ALL SELECT uuid, NULL, activo, 0, NULL FROM acceso_web_reparto WHERE repartidor_id = ${repartidorId}
    ORDER BY entra DESC, activo DESC, orden NULLS LAST`;
  const nombre =
    identidad?.usuario ??
    db.sql.get<{ nombre: string }>`SELECT nombre FROM repartidores WHERE id = ${repartidorId}`?.nombre;
  return {
    id: identidad?.id ?? `r${repartidorId}`,
    nombre: recortar(nombre, 80) || `Repartidor ${repartidorId}`,
  };
}

function clienteParaMaster({ cliente }: PedidoCompleto): CuerpoPedido['cliente'] {
  const nombre = recortar(cliente?.nombre, 80) || null;
  const telefono = /^[\d+ ()./-]{3,30}$/.exec(cliente?.telefono?.trim() ?? '')?.[0] ?? null;
  return nombre || telefono ? { nombre, telefono } : null;
}
