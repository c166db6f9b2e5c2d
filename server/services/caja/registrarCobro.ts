// Collecting a part of an order. What it costs is worked out here, never taken from a screen.
import { eurosTexto } from '../../../comun/dinero.ts';
import {
  type CobroPedido,
  type EstadoPedido,
  type LineaCobrada,
  METODOS,
  type MetodoPago,
} from '../../../comun/tipos/pedido.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { numeroDe } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';
import { origenDeCobro } from '../equipos/equiposService.ts';
import { equipoActual, usuarioIdActual } from '../personal/usuarioContexto.ts';
import { estadoCuenta, type PedidoConCuenta } from './cuentaPedido.ts';
import { trasCierre } from './relojAtrasado.ts';

const MAX_COMENSAL = 60;

/** A part as it is asked for: by lines when there are any, else a free amount. Straight from the body. */
export interface ParteAPagar {
  importe?: unknown;
  lineas?: unknown;
  comensal?: unknown;
}

export interface DatosDeCobro extends ParteAPagar {
  metodo: unknown;
  origen?: CobroPedido['origen'];
  pagoId?: number | null;
  fuente?: string | null;
  masterPagoId?: string | number | null;
}

export type FilaCobro = Omit<CobroPedido, 'lineas'>;

export interface ResultadoDeCobro {
  /** Null when there was nothing to collect. */
  cobro: FilaCobro | null;
  /** True once, for the part that settles the order: invoice, release and delivery hang on it. */
  liquidada: boolean;
  pendiente: number;
  /** The same payment was told again: nothing was written. */
  repetido?: true;
}

export function registrarCobro(db: Base, pedidoId: number, datos: DatosDeCobro): ResultadoDeCobro {
  const { origen = 'manual', pagoId = null, fuente = null } = datos;
  const masterPagoId = datos.masterPagoId?.toString() ?? null;
  return transaccion(db, () => {
    const pedido = pedidoCobrable(db, pedidoId);
    const metodo = METODOS.find((conocido) => conocido === datos.metodo);
    if (!metodo) throw fallo('La forma de pago debe ser efectivo o tarjeta', 400);
    const { pendiente } = estadoCuenta(db, pedido);
    const anterior = cobroYaAnotado(db, pagoId, masterPagoId);
    if (anterior) return { cobro: anterior, liquidada: false, pendiente, repetido: true };
    const { importe, detalle } = resolverImporte(db, pedido, { ...datos, origen });
    if (importe === 0) return { cobro: null, liquidada: false, pendiente, repetido: true };

    const usuario = usuarioIdActual();
    const { equipo, caja } = origenDeCobro(db, { origen, fuente, equipo: equipoActual() });
    const tras = trasCierre(db, caja);
    const cobro = db.sql
      .get<FilaCobro>`INSERT INTO cobros_pedido (pedido_id, importe, metodo, origen, pago_id,
        comensal, detalle_json, usuario_id, fuente, master_pago_id, equipo, caja, tras_cierre)
      VALUES (${pedido.id}, ${importe}, ${metodo}, ${origen}, ${pagoId}, ${nombreDeComensal(datos.comensal)},
        ${detalle && JSON.stringify(detalle)}, ${usuario}, ${fuente},
        ${masterPagoId}, ${equipo}, ${caja}, ${tras})
      RETURNING *` as FilaCobro;
    const queda = pendiente - importe;
    if (queda > 0) db.sql.run`UPDATE pedidos SET updated_at = datetime('now') WHERE id = ${pedido.id}`;
    else saldar(db, pedido.id, usuario, tras);
    return { cobro, liquidada: queda <= 0, pendiente: Math.max(0, queda) };
  });
}

/** What is left of a split bill, as one more part. */
export function cobrarPendiente(
  db: Base,
  pedidoId: number,
  metodo: MetodoPago = 'efectivo',
): ResultadoDeCobro {
  return transaccion(db, () => {
    const pedido = leerPedido(db, pedidoId);
    const { pendiente } = estadoCuenta(db, pedido);
    if (!pendiente) return { cobro: null, liquidada: pedido.estado_pago === 'pagado', pendiente: 0 };
    return registrarCobro(db, pedidoId, { importe: pendiente, metodo, comensal: 'Resto de la cuenta' });
  });
}

type PedidoACobrar = PedidoConCuenta & { estado: EstadoPedido };

function leerPedido(db: Base, pedidoId: number): PedidoACobrar {
  const pedido = db.sql.get<PedidoACobrar>`SELECT id, total, estado, estado_pago FROM pedidos
    WHERE id = ${pedidoId}`;
  if (!pedido) throw fallo('pedido no encontrado', 404);
  return pedido;
}

export function pedidoCobrable(db: Base, pedidoId: number): PedidoACobrar {
  const pedido = leerPedido(db, pedidoId);
  if (pedido.estado === 'cancelado') throw fallo('El pedido está cancelado', 409);
  if (pedido.estado_pago === 'pagado') throw fallo('Este pedido ya está cobrado', 409);
  return pedido;
}

export const nombreDeComensal = (valor: unknown): string | null =>
  typeof valor === 'string' ? valor.trim().slice(0, MAX_COMENSAL) || null : null;

const cobroYaAnotado = (
  db: Base,
  pagoId: number | null,
  masterPagoId: string | null,
): FilaCobro | undefined =>
  db.sql.get<FilaCobro>`SELECT * FROM cobros_pedido WHERE pago_id = ${pagoId}` ??
  db.sql.get<FilaCobro>`SELECT * FROM cobros_pedido WHERE master_pago_id = ${masterPagoId}`;

/** The method that carried more money names the order's; a tie is cash. */
function saldar(db: Base, pedidoId: number, usuario: number | null, tras: number | null): void {
  db.sql.run`UPDATE pedidos SET estado_pago = 'pagado', pagado_at = datetime('now'), tras_cierre = ${tras},
      metodo_pago = (SELECT iif(sum(iif(metodo = 'tarjeta', importe, -importe)) > 0, 'tarjeta', 'efectivo')
        FROM cobros_pedido WHERE pedido_id = ${pedidoId}),
      cobrado_usuario_id = coalesce(${usuario}, cobrado_usuario_id), updated_at = datetime('now')
    WHERE id = ${pedidoId}`;
}

interface ImporteDeParte {
  importe: number;
  /** The lines it pays; null for a free amount. */
  detalle: LineaCobrada[] | null;
}

/** The amount of a part against the account as it stands. */
export function resolverImporte(
  db: Base,
  pedido: PedidoConCuenta,
  { importe, lineas, origen = 'manual' }: ParteAPagar & { origen?: CobroPedido['origen'] },
): ImporteDeParte {
  const { pendiente, unidades_pagadas } = estadoCuenta(db, pedido);
  const demasiado = () =>
    fallo(`Solo quedan por cobrar ${eurosTexto(pendiente)}: no se puede cobrar más`, 409);
  if (Array.isArray(lineas) && lineas.length) {
    const detalle = lineasElegidas(db, pedido.id, lineas, unidades_pagadas);
    const suma = detalle.reduce((total, linea) => total + linea.importe, 0);
    if (suma <= 0) throw fallo('Las líneas elegidas no tienen importe que cobrar', 400);
    if (suma > pendiente) throw demasiado();
    return { importe: suma, detalle };
  }
  const centimos = Math.round(numeroDe(importe));
  if (!Number.isFinite(centimos) || centimos <= 0) {
    throw fallo('El importe a cobrar debe ser mayor que cero', 400);
  }
  if (centimos <= pendiente) return { importe: centimos, detalle: null };
  // Money that the customer has already paid online is never refused.
  if (origen === 'redsys') return { importe: pendiente, detalle: null };
  throw demasiado();
}

function lineasElegidas(
  db: Base,
  pedidoId: number,
  elegidas: unknown[],
  pagadas: Record<number, number>,
): LineaCobrada[] {
  const filas = db.sql.all<{ id: number; cantidad: number; precio_unitario: number; producto: string }>`
    SELECT i.id, i.cantidad, i.precio_unitario, p.nombre AS producto
    FROM items_pedido i JOIN productos p ON p.id = i.producto_id WHERE i.pedido_id = ${pedidoId}`;
  const lineas = new Map(filas.map((fila) => [fila.id, fila]));
  const pedidas = new Map<number, number>();
  for (const elegida of elegidas) {
    const { item_id, unidades } = (elegida ?? {}) as { item_id?: unknown; unidades?: unknown };
    const id = numeroDe(item_id);
    if (!lineas.has(id)) throw fallo('Una de las líneas elegidas no es de este pedido', 400);
    const cuantas = numeroDe(unidades);
    if (!Number.isInteger(cuantas) || cuantas < 1) {
      throw fallo('Las unidades a cobrar deben ser un número entero mayor que cero', 400);
    }
    pedidas.set(id, (pedidas.get(id) ?? 0) + cuantas);
  }
  return [...pedidas].map(([id, unidades]) => {
    const { cantidad, precio_unitario, producto } = lineas.get(id) as (typeof filas)[number];
    const libres = cantidad - (pagadas[id] ?? 0);
    if (unidades > libres) throw fallo(`De "${producto}" solo quedan ${libres} por cobrar`, 409);
    return { item_id: id, producto, unidades, importe: precio_unitario * unidades };
  });
}
