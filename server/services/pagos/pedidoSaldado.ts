// What follows a payment that came through the central server. The money is in: none of this may fail it.
import type { FilaPedido, MetodoPago } from '../../../comun/tipos/pedido.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { mensajeDe } from '../../utils/fallo.ts';
import type { ServidorIo } from '../../utils/io.ts';
import { trasCobrar } from '../caja/cobrarPedido.ts';
import { entregarSiYaCobrado } from '../pedidos/cambios/estadosPedido.ts';
import { emitirCambios } from '../reparto/emitirReparto.ts';
import type { Log } from '../tunel/logger.ts';
import type { AvisarDeDinero } from './avisosDeDinero.ts';

export interface DependenciasDePagos {
  db: Base;
  io: ServidorIo;
  port: number;
  log: Log;
  avisarDeDinero: AvisarDeDinero;
}

interface Saldo {
  pedido: FilaPedido;
  metodo_pago: MetodoPago;
  propina: number | null;
  /** Names the payment in the log. */
  etiqueta: string;
  /** Writes the payment and whatever tells a repeat of it. */
  guardar(): void;
  /** Emits the payment's own events. */
  anunciar(): void;
}

/** One commit holds the payment, its tip and the delivery, so that no power cut leaves a paid order on the street. */
export function saldarPedido({ db, io, port, log }: DependenciasDePagos, saldo: Saldo): void {
  const { id, repartidor_id } = saldo.pedido;
  const aparte = (paso: string, trabajo: () => unknown) => {
    try {
      trabajo();
    } catch (error) {
      log.error(`${paso} del ${saldo.etiqueta}: ${mensajeDe(error)}`);
    }
  };
  transaccion(db, () => {
    saldo.guardar();
    if (saldo.propina !== null) db.sql.run`UPDATE pedidos SET propina = ${saldo.propina} WHERE id = ${id}`;
    aparte('entrega', () => transaccion(db, () => entregarSiYaCobrado(db, id)));
  });
  aparte('cambios', () => emitirCambios(io, db, { pedidosIds: [id], repartidoresIds: [repartidor_id] }));
  aparte('aviso', saldo.anunciar);
  aparte('factura', () => trasCobrar(db, io, port, { id, metodo_pago: saldo.metodo_pago }));
}
