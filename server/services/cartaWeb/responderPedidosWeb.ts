// The staff's answer to a web order. Nothing changes here until the service has taken it.
import { type DevolucionPendiente, MAX_MOTIVO_WEB, MINUTOS_WEB } from '../../../comun/tipos/cartaWeb.ts';
import type { FilaFactura } from '../../../comun/tipos/factura.ts';
import type { FilaLinea, PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import { type Base, guardarSinMas, transaccion } from '../../db/sqlite.ts';
import { numeroDe, sinValor, textoOpcional } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';
import { recortar } from '../../utils/recortar.ts';
import { anular } from '../facturacion/anular.ts';
import { vigenteDePedido, vigenteSinPedido } from '../facturacion/registroFacturas.ts';
import { apuntarDevolucionWeb } from '../pedidos/borrados/devolucionWeb.ts';
import { cambiarPedido } from '../pedidos/cambios/cambiarPedido.ts';
import { actualizarEstado } from '../pedidos/cambios/estadosPedido.ts';
import { moverStockDeLinea } from '../pedidos/lineas/stockDePedido.ts';
import type { ClienteCartaWeb } from './cartaWebCliente.ts';
import { type FilaWeb, leerFila } from './pedidosWeb.ts';

export async function aceptarPedidoWeb(
  db: Base,
  cliente: ClienteCartaWeb,
  pedidoId: number,
  minutosPedidos: unknown,
): Promise<PedidoCompleto> {
  const fila = exigirAceptable(filaDe(db, pedidoId));
  const minutos = leerMinutos(minutosPedidos);
  const { tiempo_estimado_min } = await cliente.aceptar(idEnLaTienda(db, fila, cliente), minutos);
  const prometidos = Math.round(numeroDe(tiempo_estimado_min)) || minutos;
  // Another screen may have answered, or deleted the order, during the wait.
  exigirAceptable(filaDe(db, pedidoId));
  return cambiarPedido(db, pedidoId, ({ estado }) => {
    db.sql.run`UPDATE pedidos_web SET estado_web = 'aceptado', minutos = ${prometidos}, ack_pendiente = 0,
      updated_at = datetime('now') WHERE id = ${fila.id}`;
    if (estado === 'pendiente') actualizarEstado(db, pedidoId, 'en_preparacion');
  });
}

export async function rechazarPedidoWeb(
  db: Base,
  cliente: ClienteCartaWeb,
  pedidoId: number,
  motivoEscrito: unknown,
): Promise<PedidoCompleto> {
  const fila = exigirRechazable(filaDe(db, pedidoId));
  const motivo = recortar(textoOpcional(motivoEscrito, 'El motivo'), MAX_MOTIVO_WEB) || null;
  const factura = vigenteDePedido(db, pedidoId);
  await cliente.rechazar(idEnLaTienda(db, fila, cliente), motivo);
  const pedido = transaccion(db, () => {
    const { estado_web, pedido_id } = exigirRechazable(leerFila(db, fila.id));
    // A second rejection gives back neither the money nor the stock again.
    const primero = estado_web === 'recibido';
    if (primero) {
      // What is owed for an order that was deleted during the wait was written down then.
      if (pedido_id !== null) apuntarDevolucionWeb(db, [pedido_id]);
      db.sql.run`UPDATE pedidos_web SET estado_web = 'rechazado', ack_pendiente = 0,
        motivo_rechazo = ${motivo}, updated_at = datetime('now') WHERE id = ${fila.id}`;
    }
    if (pedido_id === null) {
      anularFactura(db, factura && vigenteSinPedido(db, factura.id), motivo);
      return null;
    }
    return cambiarPedido(db, pedido_id, ({ id, estado }) => {
      anularFactura(db, vigenteDePedido(db, id), motivo);
      if (estado === 'cancelado') return;
      if (primero) devolverStock(db, id);
      actualizarEstado(db, id, 'cancelado');
    });
  });
  if (!pedido)
    throw fallo('El pedido se ha borrado mientras se rechazaba: su devolución queda pendiente', 404);
  return pedido;
}

/** The money goes back through the card gateway's portal: none leaves a till. */
function anularFactura(db: Base, factura: FilaFactura | null | undefined, motivo: string | null): void {
  if (!factura) return;
  anular(db, factura.id, { motivo: ['Pedido web rechazado', motivo].filter(Boolean).join(': ') });
}

export const listarDevolucionesPendientes = (db: Base): DevolucionPendiente[] =>
  db.sql.all<DevolucionPendiente>`SELECT id, externo_id, codigo, pedido_id, total, motivo_rechazo, updated_at
    FROM pedidos_web WHERE devolucion_pendiente = 1 ORDER BY id`;

/**
 * The service is not told: the money goes back through the card gateway's portal. Two shops may have used one id:
 * `filaId` says which refund is meant, and without it that is the older one.
 */
export function marcarDevolucionHecha(db: Base, externoId: number, filaId: unknown): void {
  const id = sinValor(filaId) ? null : numeroDe(filaId) || 0;
  guardarSinMas(db, () => {
    const { changes } = db.sql
      .run`UPDATE pedidos_web SET devolucion_pendiente = 0, devuelto = 1, updated_at = datetime('now')
      WHERE id = (SELECT min(id) FROM pedidos_web
        WHERE externo_id = ${externoId} AND devolucion_pendiente = 1 AND id = coalesce(${id}, id))`;
    if (!changes) throw fallo('No hay ninguna devolución pendiente con ese id', 404);
  });
}

function filaDe(db: Base, pedidoId: number): FilaWeb {
  const fila = db.sql.get<FilaWeb>`SELECT * FROM pedidos_web WHERE pedido_id = ${pedidoId}`;
  if (!fila) throw fallo('Este pedido no es de la web', 404);
  return fila;
}

/** Where a later shop has used the same id, the answer would reach another customer. */
function idEnLaTienda(db: Base, { id, externo_id }: FilaWeb, { destino }: ClienteCartaWeb): number {
  const vigente = db.sql.get<{ id: number }>`SELECT id FROM pedidos_web WHERE externo_id = ${externo_id}
    ORDER BY destino = ${destino} DESC, id DESC LIMIT 1`;
  if (vigente?.id === id) return externo_id;
  throw fallo(
    'Este pedido llegó de otra tienda web: no se puede responder con la URL y el token de ahora',
    409,
  );
}

function exigirAceptable(fila: FilaWeb): FilaWeb {
  if (fila.estado_web === 'rechazado') throw fallo('Este pedido ya se rechazó', 409);
  return fila;
}

function exigirRechazable(fila: FilaWeb): FilaWeb {
  if (fila.estado_web === 'aceptado') throw fallo('Este pedido ya se aceptó: no se puede rechazar', 409);
  return fila;
}

/** Null leaves it to the shop's usual time at the service. */
function leerMinutos(valor: unknown): number | null {
  if (sinValor(valor)) return null;
  const minutos = Math.round(numeroDe(valor));
  const { min, max } = MINUTOS_WEB;
  if (minutos >= min && minutos <= max) return minutos;
  throw fallo(`Los minutos deben estar entre ${min} y ${max}`, 400);
}

function devolverStock(db: Base, pedidoId: number): void {
  const lineas = db.sql.all<FilaLinea>`SELECT * FROM items_pedido WHERE pedido_id = ${pedidoId}`;
  for (const linea of lineas) moverStockDeLinea(db, linea, linea.cantidad);
  db.sql.run`UPDATE pedidos_web SET stock_devuelto = 1 WHERE pedido_id = ${pedidoId}`;
}
