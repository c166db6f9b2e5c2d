// One part of a split bill paid by card through a link: nothing is collected until the bank confirms it.
import type { LineaCobrada } from '../../../comun/tipos/pedido.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { exigirPrincipal } from '../equipos/enlaceMaster.ts';
import { estadoCuenta, type PedidoConCuenta } from './cuentaPedido.ts';
import {
  nombreDeComensal,
  type ParteAPagar,
  pedidoCobrable,
  type ResultadoDeCobro,
  registrarCobro,
  resolverImporte,
} from './registrarCobro.ts';

/** A card payment through the gateway. */
export interface FilaPago {
  id: number;
  pedido_id: number;
  proveedor: string;
  estado: 'iniciado' | 'autorizado' | 'denegado' | 'error';
  importe: number;
  /** Latest order number given to the gateway. */
  referencia_externa: string | null;
  raw_response: string | null;
  /** 1: it pays one part of a split bill. */
  parcial: number;
  detalle_json: string | null;
  comensal: string | null;
  created_at: string;
  updated_at: string;
}

/** `pendiente` is what was due before this part. */
interface CobroQr {
  pagoId: number;
  importe: number;
  pendiente: number;
}

export function prepararCobroQr(db: Base, pedidoId: number, parte: ParteAPagar): CobroQr {
  exigirPrincipal(db);
  return transaccion(db, () => {
    const pedido = pedidoCobrable(db, pedidoId);
    const { importe, detalle } = resolverImporte(db, pedido, parte);
    const { lastInsertRowid } = db.sql
      .run`INSERT INTO pagos (pedido_id, importe, parcial, detalle_json, comensal)
      VALUES (${pedido.id}, ${importe}, 1, ${detalle && JSON.stringify(detalle)},
        ${nombreDeComensal(parte.comensal)})`;
    return { pagoId: Number(lastInsertRowid), importe, pendiente: estadoCuenta(db, pedido).pendiente };
  });
}

/** The payment that a link names; a text that is no number names none. */
export const leerPago = (db: Base, id: unknown): FilaPago | undefined =>
  typeof id === 'string' && /^\d+$/.test(id)
    ? db.sql.get<FilaPago>`SELECT * FROM pagos WHERE id = ${Number(id)}`
    : undefined;

export const pagoDeParte = (db: Base, pedidoId: number, pagoId: number): FilaPago | undefined =>
  db.sql.get<FilaPago>`SELECT * FROM pagos WHERE id = ${pagoId} AND pedido_id = ${pedidoId} AND parcial = 1`;

/** Only a part that nobody has paid yet. */
export function cancelarCobroQr(db: Base, pedidoId: number, pagoId: number): void {
  db.sql.run`UPDATE pagos SET estado = 'error', updated_at = datetime('now')
    WHERE id = ${pagoId} AND pedido_id = ${pedidoId} AND parcial = 1 AND estado = 'iniciado'`;
}

type Pagable = { ok: true } | { ok: false; motivo: string };

/** Whether a part still costs what its link says; `motivo` is for the payer. */
export function comprobarPagoParcial(db: Base, pedido: PedidoConCuenta, pago: FilaPago | undefined): Pagable {
  const no = (motivo: string): Pagable => ({ ok: false, motivo });
  if (pago?.pedido_id !== pedido.id || !pago.parcial) return no('Este enlace de pago no es válido.');
  if (pedido.estado_pago === 'pagado') return no('Esta cuenta ya está pagada.');
  if (pago.estado !== 'iniciado') return no('Este enlace ya se ha usado o se ha cancelado.');
  const importe = importeActual(db, pedido, pago);
  if (importe === pago.importe) return { ok: true };
  return no(
    importe === null
      ? 'Esta parte ya no se puede pagar (la cuenta ha cambiado): pide un enlace nuevo.'
      : 'La cuenta ha cambiado: pide un enlace nuevo.',
  );
}

/** An authorised part: by its lines while they cost what was paid for them, else as a free amount. */
export function registrarCobroDePago(db: Base, pago: FilaPago): ResultadoDeCobro {
  const pedido = pedidoCobrable(db, pago.pedido_id);
  const porLineas = importeActual(db, pedido, pago) === pago.importe;
  return registrarCobro(db, pedido.id, {
    ...(porLineas ? { lineas: lineasDePago(pago) } : {}),
    importe: pago.importe,
    metodo: 'tarjeta',
    origen: 'redsys',
    pagoId: pago.id,
    comensal: pago.comensal ?? 'Pago con QR',
  });
}

/** What the part would cost now; null when it can no longer be charged. */
function importeActual(db: Base, pedido: PedidoConCuenta, pago: FilaPago): number | null {
  try {
    return resolverImporte(db, pedido, { importe: pago.importe, lineas: lineasDePago(pago) }).importe;
  } catch {
    return null;
  }
}

const lineasDePago = ({ detalle_json }: FilaPago): LineaCobrada[] | null =>
  detalle_json ? (JSON.parse(detalle_json) as LineaCobrada[]) : null;
