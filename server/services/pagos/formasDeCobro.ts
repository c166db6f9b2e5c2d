// A driver's payment as the central server tells it, and all that differs between cash and the card terminal.
import type { MetodoPago } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';
import { esRegistro, type Registro } from '../../utils/json.ts';
import { centimos, comoTexto, esImporte } from './importesDelMaster.ts';

/**
 * Both limits are in euros because leerCobro compares the amounts as they arrive, before centimos;
 * 10 000 itself still passes and becomes 1 000 000 cents.
 */
const IMPORTE_MAX_EUROS = 10_000;
const VUELTAS_MAX_EUROS = 100_000;

/** Amounts are cents. */
export interface Cobro {
  id: string;
  pedidoId: string;
  importe: number;
  /** What the customer gave and got back; only cash has them. */
  vueltas?: { recibido: number | null; cambio: number | null };
  /** As the central server names him. */
  repartidor: { id: unknown; nombre: string | null };
  /**
   * Kept as the text that came, cut at 40 characters and never parsed as a date; null when it is
   * no text.
   */
  confirmadoEn: string | null;
  /**
   * The whole message, for what only one form of payment reads: the card terminal takes
   * forma_pago_prevista from it.
   */
  cuerpo: Registro;
}

export interface FormaDeCobro {
  /** Completes «cobro …» in the log and in the note of a voided link. */
  como: string;
  metodo: MetodoPago;
  evento: 'reparto:cobro_efectivo' | 'reparto:cobro_datafono';
  /** How the order's account names it. */
  parte: { comensal: string; fuente: string; prefijo: string };
  /** Its row is what tells a repeat. */
  yaAnotado(db: Base, cobroId: string): boolean;
  anotar(db: Base, cobro: Cobro, fila: Anotacion): void;
}

/**
 * What the caller settles about the payment before its row is written; the rest of the row comes
 * from the Cobro.
 */
interface Anotacion {
  pedidoId: number;
  propina: number | null;
  estado: 'registrado' | 'ya_pagado';
}

export const EFECTIVO: FormaDeCobro = {
  como: 'en efectivo',
  metodo: 'efectivo',
  evento: 'reparto:cobro_efectivo',
  parte: { comensal: 'Cobro del repartidor', fuente: 'efectivo_master', prefijo: 'ef-' },
  // Each form looks only in its own table, so the same id in cash and on the card terminal counts
  // as two payments.
  yaAnotado: (db, id) => !!db.sql.get`SELECT 1 FROM cobros_efectivo_master WHERE cobro_id = ${id}`,
  anotar(db, { id, importe, vueltas, repartidor, confirmadoEn }, { pedidoId, propina, estado }) {
    db.sql.run`INSERT INTO cobros_efectivo_master (cobro_id, pedido_id, importe, recibido, cambio, propina,
        repartidor_id, repartidor_nombre, confirmado_en, estado)
      VALUES (${id}, ${pedidoId}, ${importe}, ${vueltas?.recibido ?? null}, ${vueltas?.cambio ?? null}, ${propina},
        ${idGuardado(repartidor.id)}, ${repartidor.nombre}, ${confirmadoEn}, ${estado})`;
  },
};

export const DATAFONO: FormaDeCobro = {
  como: 'con datáfono',
  metodo: 'tarjeta',
  evento: 'reparto:cobro_datafono',
  parte: { comensal: 'Datáfono del repartidor', fuente: 'datafono_master', prefijo: 'dat-' },
  yaAnotado: (db, id) => !!db.sql.get`SELECT 1 FROM cobros_datafono_master WHERE cobro_id = ${id}`,
  anotar(db, { id, importe, repartidor, confirmadoEn, cuerpo }, { pedidoId, propina, estado }) {
    db.sql.run`INSERT INTO cobros_datafono_master (cobro_id, pedido_id, importe, propina, repartidor_id,
        repartidor_nombre, confirmado_en, forma_pago_prevista, estado)
      VALUES (${id}, ${pedidoId}, ${importe}, ${propina}, ${idGuardado(repartidor.id)}, ${repartidor.nombre},
        ${confirmadoEn}, ${recortado(cuerpo.forma_pago_prevista, 30)}, ${estado})`;
  },
};

/** The payment, or what is wrong with it. */
export function leerCobro(cuerpo: unknown, { metodo }: FormaDeCobro): Cobro | string {
  if (!esRegistro(cuerpo)) return 'cuerpo no válido';
  // The defaults make a missing field equal to null. importe needs none, since esImporte refuses
  // both.
  const { cobro_id = null, pedido_id = null, importe, recibido = null, cambio = null } = cuerpo;
  const [id, pedidoId] = [comoTexto(cobro_id), comoTexto(pedido_id)];
  // null is tested apart because comoTexto turns it into the text «null», which the pattern would
  // accept as an id.
  if (cobro_id === null || !/^[\w.:-]{1,64}$/.test(id)) return 'falta cobro_id';
  if (pedido_id === null || pedidoId.length > 64) return 'falta pedido_id';
  // esImporte lets 0 through, so the second test is what refuses a payment of nothing.
  if (!esImporte(importe, IMPORTE_MAX_EUROS) || !importe) return 'importe no válido';
  const quien = esRegistro(cuerpo.repartidor) ? cuerpo.repartidor : {};
  const cobro: Cobro = {
    ...{ id, pedidoId, cuerpo, importe: centimos(importe) },
    repartidor: { id: quien.id ?? null, nombre: recortado(quien.nombre, 80) || null },
    confirmadoEn: recortado(cuerpo.confirmado_en, 40),
  };
  // A card payment ends here: a malformed recibido or cambio in it is neither checked nor a reason
  // to refuse it.
  if (metodo !== 'efectivo') return cobro;
  if (recibido !== null && !esImporte(recibido, VUELTAS_MAX_EUROS)) return 'recibido no válido';
  if (cambio !== null && !esImporte(cambio, VUELTAS_MAX_EUROS)) return 'cambio no válido';
  // The && keeps null as null and 0 as 0, so «not told» stays apart from «no change»: 20 and 7.5
  // become 2000 and 750, while a missing cambio stays null.
  return {
    ...cobro,
    vueltas: { recibido: recibido && centimos(recibido), cambio: cambio && centimos(cambio) },
  };
}

const recortado = (valor: unknown, largo: number): string | null =>
  typeof valor === 'string' ? valor.slice(0, largo) : null;

/**
 * Without the test for null, a driver with no id would be stored as the text «null».
 */
const idGuardado = (id: unknown): string | null => (id === null ? null : comoTexto(id).slice(0, 64));
