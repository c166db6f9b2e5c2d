import {
  type CuentaAbierta,
  ESTADOS,
  type FilaDeHistorial,
  type FilaDeReparto,
  type FilaPedido,
  type PaginaDeHistorial,
  type PedidoDeHistorial,
  type PedidoDeReparto,
  type PedidoListado,
  type Tablero,
} from '../../../../comun/tipos/pedido.ts';
import type { FormaDePago } from '../../../../comun/tipos/reparto.ts';
import { type Base, lista } from '../../../db/sqlite.ts';
import { hoyYMD, limiteDiaUtc, rangoUtc } from '../../../utils/fechas.ts';
import { alergiasDePedido } from '../../catalogo/alergenosService.ts';
import { inicioDeJornada } from '../../config/jornadaService.ts';
import { adjuntarCamareros } from '../../personal/camarerosService.ts';
import { completarPedidos, datosWebDePedidos, leerClientes, lineasDePedidos } from './pedidoCompleto.ts';

const FINALIZADOS_ANTERIORES = 100;
const MAX_FINALIZADOS = 1_000_000;

/**
 * An order never leaves the board by itself while something is still to be done or paid; only the finished
 * and paid ones of earlier days are cut to the newest `finalizados`.
 */
export function listarTablero(db: Base, { finalizados }: { finalizados?: unknown } = {}): Tablero {
  const cuantos = leerFinalizados(finalizados);
  const hoy = limiteDiaUtc(hoyYMD(), false);
  // Each part has its own index: the history grows for years, the board does not.
  const filas = db.sql.all<FilaPedido>`SELECT * FROM pedidos WHERE id IN (
      SELECT id FROM pedidos WHERE estado IN ('pendiente', 'aceptado', 'en_preparacion', 'listo', 'en_reparto')
      UNION ALL
      SELECT id FROM pedidos WHERE estado = 'entregado' AND created_at >= ${hoy}
      UNION ALL
      SELECT id FROM pedidos WHERE estado = 'entregado' AND estado_pago <> 'pagado'
      UNION ALL
      SELECT id FROM (SELECT id FROM pedidos
        WHERE estado = 'entregado' AND estado_pago = 'pagado' AND created_at < ${hoy}
        ORDER BY created_at DESC, id DESC LIMIT ${cuantos}))
    ORDER BY created_at DESC, id DESC`;
  // Paid ones as a difference: both counts are answered by an index alone.
  const { antiguos } = db.sql.get<{ antiguos: number }>`SELECT
    (SELECT count(*) FROM pedidos WHERE estado = 'entregado' AND created_at < ${hoy}) -
    (SELECT count(*) FROM pedidos WHERE estado = 'entregado' AND estado_pago <> 'pagado' AND created_at < ${hoy})
    AS antiguos` as { antiguos: number };
  return { pedidos: completarPedidos(db, filas), anteriores: Math.max(0, antiguos - cuantos) };
}

function leerFinalizados(valor: unknown): number {
  if (valor === undefined || valor === null) return FINALIZADOS_ANTERIORES;
  const numero = Number.parseInt(String(valor), 10) || 0;
  return Math.min(Math.max(numero, 0), MAX_FINALIZADOS);
}

/** Orders completed in one go, so that a list of years never holds up whoever else is being served. */
const TANDA = 250;

function* porTandas(db: Base, pedidos: { id: number }[]): Generator<FilaPedido[], void> {
  for (let i = 0; i < pedidos.length; i += TANDA) {
    const ids = pedidos.slice(i, i + TANDA).map(({ id }) => id);
    yield db.sql.all<FilaPedido>`SELECT * FROM pedidos
      WHERE id IN (SELECT value FROM json_each(${lista(ids)})) ORDER BY created_at DESC, id DESC`;
  }
}

interface FiltroDePedidos {
  estado?: string;
  estados?: string[];
  /** A local day; it only counts together with `estados`. */
  desde?: string;
  /** Adds those of this business day that were served and are not paid. */
  sinCobrar?: boolean;
}

/** In batches, newest first. */
export function* listarPedidosCompletos(
  db: Base,
  { estado, estados, desde, sinCobrar = false }: FiltroDePedidos = {},
): Generator<PedidoListado[], void> {
  const elegidos = estados?.length ? estados : estado ? [estado] : ESTADOS;
  const inicio = estados?.length && desde ? limiteDiaUtc(desde, false) : '';
  const pedidos = db.sql.all<{ id: number }>`SELECT id, created_at FROM pedidos
      WHERE estado IN (SELECT value FROM json_each(${lista(elegidos)})) AND created_at >= ${inicio}
    UNION SELECT id, created_at FROM pedidos
      WHERE estado = 'entregado' AND estado_pago <> 'pagado' AND created_at >= ${sinCobrar ? inicioDeJornada(db) : null}
    ORDER BY created_at DESC, id DESC`;
  for (const filas of porTandas(db, pedidos)) yield completarPedidos(db, filas);
}

interface Dias {
  desde?: string;
  hasta?: string;
}

/** Every order of those local days, cancelled ones included; in batches, newest first. */
export function* listarHistorial(
  db: Base,
  { desde, hasta }: Dias = {},
): Generator<PedidoDeHistorial[], void> {
  const { desdeUtc, hastaUtc } = rangoUtc(desde, hasta);
  const pedidos = db.sql.all<{ id: number }>`SELECT id FROM pedidos
    WHERE created_at BETWEEN ${desdeUtc} AND ${hastaUtc} ORDER BY created_at DESC, id DESC`;
  for (const filas of porTandas(db, pedidos)) {
    yield adjuntarCamareros(
      db,
      conDatosWeb(db, filas).map((pedido) => ({ ...pedido, camarero_nombre: null })),
    );
  }
}

/** The first `tope` orders of that list, of one origin or of all. */
export function paginaDeHistorial(
  db: Base,
  { desde, hasta, origen = null, tope }: Dias & { origen?: string | null; tope: number },
): PaginaDeHistorial {
  const { desdeUtc, hastaUtc } = rangoUtc(desde, hasta);
  const sumas = db.sql.get<Omit<PaginaDeHistorial, 'pedidos'>>`SELECT count(*) AS cuantos,
      coalesce(sum(total) FILTER (WHERE estado <> 'cancelado'), 0) AS facturado
    FROM pedidos WHERE created_at BETWEEN ${desdeUtc} AND ${hastaUtc} AND (${origen} IS NULL OR origen = ${origen})`;
  const filas = db.sql.all<FilaPedido>`SELECT * FROM pedidos
    WHERE created_at BETWEEN ${desdeUtc} AND ${hastaUtc} AND (${origen} IS NULL OR origen = ${origen})
    ORDER BY created_at DESC, id DESC LIMIT ${tope}`;
  return { cuantos: 0, facturado: 0, ...sumas, pedidos: conDatosWeb(db, filas).map(filaDeHistorial) };
}

const filaDeHistorial = (pedido: Omit<PedidoDeHistorial, 'camarero_nombre'>): FilaDeHistorial => {
  const { id, created_at, tipo, mesa_numero, evento, evento_nombre, origen, direccion, total, estado } =
    pedido;
  const { cliente, web } = pedido;
  return {
    ...{ id, created_at, tipo, mesa_numero, evento, evento_nombre, origen, direccion, total, estado },
    items: pedido.items.map(({ producto_nombre, cantidad, notas }) => ({ producto_nombre, cantidad, notas })),
    cliente: cliente && { nombre: cliente.nombre, telefono: cliente.telefono },
    web: web && { codigo: web.codigo, devolucion_pendiente: web.devolucion_pendiente },
  };
};

/**
 * Delivery orders, in batches: the delivered ones, latest change first, or with `todos` every one, newest first.
 */
export function* listarRepartos(
  db: Base,
  { desde, hasta, todos = false }: Dias & { todos?: boolean } = {},
): Generator<PedidoDeReparto[], void> {
  const { desdeUtc, hastaUtc } = rangoUtc(desde, hasta);
  const filas = db.sql.all<FilaPedido & { repartidor_nombre: string | null; con_datafono: number }>`
    SELECT p.*, r.nombre AS repartidor_nombre, EXISTS (SELECT 1 FROM cobros_datafono_master c
      WHERE c.pedido_id = p.id AND c.estado = 'registrado') AS con_datafono
    FROM pedidos p LEFT JOIN repartidores r ON r.id = p.repartidor_id
    WHERE p.tipo = 'delivery' AND p.created_at BETWEEN ${desdeUtc} AND ${hastaUtc}
      AND (${todos ? 1 : 0} OR p.estado = 'entregado')
    ORDER BY CASE WHEN ${todos ? 1 : 0} THEN p.created_at ELSE p.updated_at END DESC, p.id DESC`;
  for (let i = 0; i < filas.length; i += TANDA) {
    yield conLineasYCliente(db, filas.slice(i, i + TANDA)).map(({ con_datafono, ...pedido }) => ({
      ...pedido,
      forma_cobro: pedido.estado_pago === 'pagado' ? formaDePago({ ...pedido, con_datafono }) : 'pendiente',
    }));
  }
}

/** Every delivery order of those days, with what the screens use of it. */
export function* listarFilasDeReparto(db: Base, dias: Dias = {}): Generator<FilaDeReparto[], void> {
  for (const tanda of listarRepartos(db, { ...dias, todos: true })) yield tanda.map(filaDeReparto);
}

const filaDeReparto = (pedido: PedidoDeReparto): FilaDeReparto => {
  const { id, tipo, numero_dia, created_at, estado, estado_pago, metodo_pago, pago_previsto } = pedido;
  const { pagado_at, origen, direccion, notas, total, propina, hora_salida, hora_vuelta } = pedido;
  const { repartidor_nombre, forma_cobro, cliente } = pedido;
  return {
    ...{ id, tipo, numero_dia, created_at, estado, estado_pago, metodo_pago, pago_previsto },
    ...{ pagado_at, origen, direccion, notas, total, propina, hora_salida, hora_vuelta },
    ...{ repartidor_nombre, forma_cobro },
    items: pedido.items.map(({ producto_nombre, notas }) => ({ producto_nombre, notas })),
    cliente: cliente && { nombre: cliente.nombre, telefono: cliente.telefono },
  };
};

/** How a paid order was paid. `con_datafono`: a driver's card terminal has a registered payment of it. */
export function formaDePago(pedido: Pick<FilaPedido, 'metodo_pago'> & { con_datafono: number }): FormaDePago {
  if (pedido.con_datafono) return 'datafono';
  return pedido.metodo_pago === 'tarjeta' ? 'tarjeta' : 'efectivo';
}

export const listarCuentasAbiertas = (db: Base): CuentaAbierta[] =>
  db.sql.all<Omit<CuentaAbierta, 'alergias'> & Pick<FilaPedido, 'alergias'>>`
    SELECT id, numero_dia, evento, evento_nombre, mesa_numero, total, created_at, alergias
    FROM pedidos WHERE evento IS NOT NULL AND estado_pago <> 'pagado' AND estado <> 'cancelado'
    ORDER BY created_at DESC, id DESC`.map((cuenta) => ({ ...cuenta, alergias: alergiasDePedido(cuenta) }));

function conDatosWeb(db: Base, filas: FilaPedido[]) {
  const webs = datosWebDePedidos(
    db,
    filas.map(({ id }) => id),
  );
  return conLineasYCliente(db, filas).map((pedido) => ({ ...pedido, web: webs.get(pedido.id) ?? null }));
}

function conLineasYCliente<F extends FilaPedido>(db: Base, filas: F[]) {
  const lineas = lineasDePedidos(
    db,
    filas.map(({ id }) => id),
  );
  const clientes = leerClientes(db, filas);
  return filas.map((fila) => ({
    ...fila,
    items: lineas.get(fila.id) ?? [],
    cliente: clientes.get(fila.cliente_id ?? 0) ?? null,
  }));
}
