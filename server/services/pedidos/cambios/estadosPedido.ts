import {
  ESTADOS,
  type EstadoPedido,
  type FilaPedido,
  type PedidoCompleto,
} from '../../../../comun/tipos/pedido.ts';
import { ESTADOS_PRE_SALIDA } from '../../../../comun/tipos/reparto.ts';
import type { Base } from '../../../db/sqlite.ts';
import { fallo } from '../../../utils/fallo.ts';
import { exigirPendienteVisto, tieneCobros } from '../../caja/cuentaPedido.ts';
import { reponerEfectivo, retirarEfectivo } from '../../caja/devoluciones.ts';
import { cobrarPendiente } from '../../caja/registrarCobro.ts';
import { aplicarCobro } from '../../caja/reglaPago.ts';
import { cocinasConImpresora } from '../../cocinas/cocinasService.ts';
import { exigirPrincipal } from '../../equipos/enlaceMaster.ts';
import { apuntarAlPreparar } from '../../impresion/momentosImpresion.ts';
import { reactivarPedido, registrarPedidos } from '../borrados/anulacionesService.ts';
import { apuntarDevolucionWeb, retirarDevolucionWeb } from '../borrados/devolucionWeb.ts';
import { getPedidoCompleto } from '../lectura/pedidoCompleto.ts';
import { quitarAvisadorAjeno } from './avisadoresService.ts';
import { cambiarPedido } from './cambiarPedido.ts';
import { apuntarEfectivoEnCaja, apuntarVuelta, sincronizarRepartidor } from './liberarRepartidor.ts';
import { encolarAviso } from './notificacionesService.ts';

export function actualizarEstado(db: Base, pedidoId: number, estado: unknown): PedidoCompleto {
  const nuevo = ESTADOS.find((conocido) => conocido === estado);
  if (!nuevo) throw fallo('estado inválido', 400);
  return cambiarPedido(db, pedidoId, (pedido) => {
    const { id, estado: anterior, repartidor_id } = pedido;
    if (nuevo === 'en_reparto' && anterior !== 'en_reparto') {
      throw fallo('Un pedido pasa a "En reparto" desde el botón "Salir a repartir" de su repartidor', 400);
    }
    const vuelve = nuevo !== 'cancelado' && anterior === 'cancelado';
    if (nuevo === 'cancelado' && anterior !== 'cancelado') {
      registrarPedidos(db, 'cancelado', [{ pedido_id: id }]);
      retirarEfectivo(db, [id]);
      apuntarDevolucionWeb(db, [id]);
    }
    if (vuelve) reactivarPedido(db, id);
    db.sql.run`UPDATE pedidos
      SET estado = ${nuevo}, estado_actualizado_en = datetime('now'), updated_at = datetime('now')
      WHERE id = ${id}`;
    if (vuelve) {
      reponerEfectivo(db, id);
      retirarDevolucionWeb(db, id);
    }
    if (esDeCocina(nuevo) && !esDeCocina(anterior)) {
      apuntarVuelta(db, id);
      quitarAvisadorAjeno(db, pedido);
    }
    if (esDeCocina(anterior) && !esDeCocina(nuevo)) apuntarEfectivoEnCaja(db, [id]);
    if (repartidor_id && (anterior === 'en_reparto' || anterior === 'entregado')) {
      sincronizarRepartidor(db, repartidor_id);
    }
    if (nuevo === 'en_preparacion') apuntarAlPreparar(db, id);
    if (nuevo === 'listo') encolarAviso(db, pedido);
  });
}

/**
 * Units that were added to these lines have to be cooked. A kitchen with a printer gets them on paper; one without
 * looks at the orders to be prepared, so a finished one joins them again. What has left the house does not come back.
 */
export function volverACocina(db: Base, pedidoId: number, lineas: readonly number[]): void {
  const { estado, tipo, items } = getPedidoCompleto(db, pedidoId) as PedidoCompleto;
  if (estado !== 'listo' && !(estado === 'entregado' && tipo !== 'delivery')) return;
  const conImpresora: number[] = cocinasConImpresora(db).map(({ id }) => id);
  const faltaVerla = items.some(
    ({ id, cocina }) => lineas.includes(id) && cocina !== null && !conImpresora.includes(cocina),
  );
  if (faltaVerla) actualizarEstado(db, pedidoId, 'pendiente');
}

const esDeCocina = (estado: EstadoPedido): boolean => ESTADOS_PRE_SALIDA.includes(estado);

/**
 * A paid order that was on its way, or waiting at the counter, is finished. Call it after every payment,
 * inside the payment's own transaction. Tells whether it moved.
 */
export function entregarSiYaCobrado(db: Base, pedidoId: number): boolean {
  const pedido = db.sql.get<FilaPedido>`SELECT * FROM pedidos WHERE id = ${pedidoId}`;
  if (pedido?.estado_pago !== 'pagado') return false;
  const { tipo, estado, repartidor_id } = pedido;
  const termina =
    (tipo === 'delivery' && estado === 'en_reparto') ||
    (tipo === 'recogida' && (estado === 'en_preparacion' || estado === 'listo'));
  if (termina) {
    db.sql.run`UPDATE pedidos SET estado = 'entregado',
      hora_vuelta = CASE WHEN tipo = 'delivery' THEN coalesce(hora_vuelta, datetime('now')) ELSE hora_vuelta END,
      estado_actualizado_en = datetime('now'), updated_at = datetime('now') WHERE id = ${pedidoId}`;
  }
  // Also when it stays: it may have been the driver's last order to be charged.
  if (tipo === 'delivery' && repartidor_id) sincronizarRepartidor(db, repartidor_id);
  return termina;
}

/** Cash taken by hand: the whole order, or what is left of a split bill. `visto` is what the screen showed as due. */
export function marcarPagado(db: Base, pedidoId: number, visto?: unknown): PedidoCompleto {
  exigirPrincipal(db);
  return cambiarPedido(db, pedidoId, (pedido) => {
    const { id, estado, estado_pago } = pedido;
    if (estado === 'cancelado') throw fallo('El pedido está cancelado', 409);
    exigirPendienteVisto(db, pedido, visto);
    if (estado_pago !== 'pagado' && tieneCobros(db, id)) cobrarPendiente(db, id, 'efectivo');
    else aplicarCobro(db, id, { redsysConfirmado: false });
    entregarSiYaCobrado(db, id);
  });
}
