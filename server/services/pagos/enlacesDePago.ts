// Links to the central server's card-payment page, for the QR of a delivery order.
import { randomUUID } from 'node:crypto';
import type { Base } from '../../db/sqlite.ts';
import { sinValor } from '../../utils/entradas.ts';
import { mensajeDe } from '../../utils/fallo.ts';
import type { Registro } from '../../utils/json.ts';
import { conTope, type Reloj } from '../../utils/reloj.ts';
import { estadoDePago } from '../caja/cuentaPedido.ts';
import type { RepartoMaster } from '../reparto/repartoMaster.ts';
import type { Log } from '../tunel/logger.ts';
import type { ClienteMaster } from '../tunel/protocolo/masterCliente.ts';
import { comoTexto } from './importesDelMaster.ts';

/** A ticket waits no longer than this for its link. */
const TOPE_ENLACE_MS = 4000;
const MAX_URL = 500;

const ANULADO = 'Anulado: el pedido lo cobró el repartidor ';

export interface DependenciasDeEnlaces extends Pick<RepartoMaster, 'sincronizarPedido'> {
  db: Base;
  cliente: Pick<ClienteMaster, 'enlacePago'>;
  log: Log;
  reloj: Reloj;
  /** The last heartbeat failed. */
  sinConexion(): boolean;
}

interface Enlace {
  url: string;
  pago_ref: string;
  reutilizado?: true;
}

export function crearEnlacesDePago(dependencias: DependenciasDeEnlaces) {
  const { db, cliente, log, reloj, sincronizarPedido, sinConexion } = dependencias;
  const pendienteDe = (pedidoId: number): number => estadoDePago(db, pedidoId)?.pendiente ?? 0;

  /** For exactly what the order has pending. It never fails: without a link the callers go on. */
  async function solicitarEnlace({ id }: { id: number }): Promise<Enlace | null> {
    try {
      const importe = pendienteDe(id);
      if (!importe) return null;
      const guardado = vigente(id, importe);
      if (guardado || sinConexion()) return guardado;
      const respuesta = await conTope(reloj, TOPE_ENLACE_MS, (corte) =>
        Promise.race([
          pedir(id),
          new Promise<null>((rendirse) => corte.addEventListener('abort', () => rendirse(null))),
        ]),
      );
      // The order may have been paid or changed during the wait.
      return respuesta && pendienteDe(id) === importe ? guardar(id, importe, respuesta) : null;
    } catch (error) {
      log.warn(`no se pudo pedir el enlace de pago: ${mensajeDe(error)}`);
      return null;
    }
  }

  /** Printing a ticket again never makes a second payment. */
  function vigente(pedidoId: number, importe: number): Enlace | null {
    const fila = db.sql.get<Enlace & { caduca: string | null }>`SELECT url, pago_ref, caduca FROM pagos_master
      WHERE pedido_id = ${pedidoId} AND estado = 'enlace' AND importe = ${importe} AND url IS NOT NULL
      ORDER BY id DESC`;
    if (!fila || (fila.caduca && !(Date.parse(fila.caduca) > reloj.ahora()))) return null;
    return { url: fila.url, pago_ref: fila.pago_ref, reutilizado: true };
  }

  /** The central server takes the link's amount from the order as it has it, so the order goes first. */
  async function pedir(pedidoId: number): Promise<Registro | null> {
    const envio = await sincronizarPedido(pedidoId, { forzar: true, formaPago: 'online' });
    if (envio !== 'ok' && envio !== 'omitido') return null;
    const { ok, json } = await cliente.enlacePago(pedidoId);
    return ok ? (json ?? {}) : null;
  }

  function guardar(pedidoId: number, importe: number, { url, pago_id, expira }: Registro): Enlace | null {
    if (typeof url !== 'string' || url.length > MAX_URL || !/^https:\/\/\S+$/i.test(url)) {
      log.warn('el master devolvió un enlace de pago no válido');
      return null;
    }
    const pago_ref = `pago-${randomUUID()}`;
    db.sql.run`INSERT INTO pagos_master (pago_ref, pedido_id, importe, master_pago_id, url, caduca)
      VALUES (${pago_ref}, ${pedidoId}, ${importe}, ${sinValor(pago_id) ? null : comoTexto(pago_id)}, ${url},
        ${typeof expira === 'string' ? expira : null})`;
    return { url, pago_ref };
  }

  return { solicitarEnlace };
}

/** The driver has charged the order `como` («en efectivo»): its links are never printed again. */
export function anularEnlacesDePago(db: Base, pedidoId: number, como: string): void {
  db.sql.run`UPDATE pagos_master SET url = NULL, caduca = datetime('now'), detalle = ${ANULADO + como},
    updated_at = datetime('now') WHERE pedido_id = ${pedidoId} AND estado = 'enlace' AND url IS NOT NULL`;
}

/** How the driver charged the order of a voided link, from the link's note; null for any other. */
export const comoLoCobro = (detalle: string | null): string | null =>
  detalle?.startsWith(ANULADO) ? detalle.slice(ANULADO.length) : null;
