// A line taken off an order stays beside it, so that the kitchen is told and it can be brought back.
import { esProductoDeSistema } from '../../../../comun/filasDeSistema.ts';
import type { FilaLinea, LineaAnulada, PedidoCompleto } from '../../../../comun/tipos/pedido.ts';
import type { Producto } from '../../../../comun/tipos/producto.ts';
import type { Base } from '../../../db/sqlite.ts';
import { fallo } from '../../../utils/fallo.ts';
import { usuarioActual } from '../../personal/usuarioContexto.ts';
import { marcarRescatada, registrarLinea } from '../borrados/anulacionesService.ts';
import { cambiarPedido, exigirSinPagar } from '../cambios/cambiarPedido.ts';
import { volverACocina } from '../cambios/estadosPedido.ts';
import { precioDeCarta, recalcularTotal } from '../precio/consumoPersonal.ts';
import { insertarLinea } from './lineaNueva.ts';
import { moverStockDeLinea } from './stockDePedido.ts';

/** Runs inside the caller's transaction. */
export function anularLinea(db: Base, linea: FilaLinea): void {
  const anuladoId = guardarAnulada(db, linea);
  registrarLinea(db, { item: linea, anuladoId });
  db.sql.run`DELETE FROM items_pedido WHERE id = ${linea.id}`;
  moverStockDeLinea(db, linea, linea.cantidad);
  recalcularTotal(db, linea.pedido_id);
}

/** Keeps the menu price: a line brought back is discounted again only if the order still is. A gift stays one. */
const guardarAnulada = (db: Base, linea: FilaLinea): number =>
  db.sql.run`INSERT INTO items_anulados
      (pedido_id, producto_id, cantidad, precio_unitario, notas, detalle_json, usuario_nombre, pendiente_cocina,
        adelantado_cocina, invitacion_tipo, precio_original, invitacion_usuario_id, invitacion_motivo)
    VALUES (${linea.pedido_id}, ${linea.producto_id}, ${linea.cantidad}, ${precioDeCarta(linea)}, ${linea.notas},
      ${linea.detalle_json}, ${usuarioActual()?.nombre ?? null}, ${linea.pendiente_cocina},
      ${linea.adelantado_cocina}, ${linea.invitacion_tipo}, ${linea.precio_original}, ${linea.invitacion_usuario_id}, ${linea.invitacion_motivo})`
    .lastInsertRowid;

export function rescatarItemAnulado(db: Base, pedidoId: number, anuladoId: number): PedidoCompleto {
  return cambiarPedido(db, pedidoId, (pedido) => {
    const { id, estado } = pedido;
    const anulada = db.sql.get<LineaAnulada>`SELECT * FROM items_anulados
      WHERE id = ${anuladoId} AND pedido_id = ${id}`;
    if (!anulada) throw fallo('esa línea anulada no existe (puede que ya se haya rescatado)', 404);
    if (estado === 'cancelado') {
      throw fallo('El pedido está cancelado: no se pueden rescatar sus líneas', 409);
    }
    exigirSinPagar(db, pedido, 'rescatar productos');
    const producto = db.sql.get<Producto>`SELECT * FROM productos WHERE id = ${anulada.producto_id}`;
    if (!producto || producto.eliminado) {
      throw fallo('Ese producto ya no existe en la carta: no se puede rescatar', 409);
    }
    // The products behind extra costs and phone dishes are never on sale by themselves.
    if (!producto.disponible && !esProductoDeSistema(producto.nombre)) {
      throw fallo(`"${producto.nombre}" no está disponible ahora mismo: no se puede rescatar`, 409);
    }
    const { cantidad, impreso } = anulada;
    // A kitchen that was told to drop it has to be asked again; any other one for what it never had.
    const pendiente_cocina = impreso ? cantidad : anulada.pendiente_cocina;
    const linea = insertarLinea(db, id, { ...anulada, pendiente_cocina });
    moverStockDeLinea(db, anulada, -cantidad);
    db.sql.run`DELETE FROM items_anulados WHERE id = ${anulada.id}`;
    marcarRescatada(db, anulada.id);
    recalcularTotal(db, id);
    if (pendiente_cocina) volverACocina(db, id, [linea]);
  });
}
