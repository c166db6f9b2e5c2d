// The versions of the office's records, from the moment they are built until the central server has them.
import { type Base, lista, transaccion } from '../../db/sqlite.ts';
import { leerJson, type Registro } from '../../utils/json.ts';
import { getConfig, setConfig } from '../config/configService.ts';
import { aIsoZ } from '../tunel/protocolo/protocolo.ts';
import { pedirHistorico } from './marcas.ts';
import {
  idConPasado,
  type PasadoDeRegistro,
  type RegistroDeOficina,
  TIPOS,
  type TipoDeRegistro,
} from './oficinaPayloads.ts';

/** In characters; the central server takes bodies of up to 12 MB. */
const MAX_BYTES_LOTE = 8 * 1024 * 1024;
const DIAS_CONSERVAR_CONFIRMADOS = 14;
/** What a long catch-up leaves goes over several cycles. */
const MAX_PURGADOS = 500;

export interface Cambio {
  seq: number;
  registro_id: string;
  payload: string;
}

/** It replaces the record's pending version. A record that is as it was makes no change. */
export function guardarCambio(db: Base, { tipo, id, item }: RegistroDeOficina, ahora: number): void {
  const payload = JSON.stringify(item);
  if (ultimaVersion(db, tipo, id) === payload) return;
  db.sql.run`DELETE FROM oficina_cambios INDEXED BY idx_oficina_cambios_registro
    WHERE tipo = ${tipo} AND registro_id = ${id} AND estado = 'pendiente'`;
  db.sql.run`INSERT INTO oficina_cambios (seq, tipo, registro_id, payload)
    VALUES (${siguienteSeq(db, ahora)}, ${tipo}, ${id}, ${payload})`;
}

const ultimaVersion = (db: Base, tipo: TipoDeRegistro, id: string): string | undefined =>
  db.sql.get<Cambio>`SELECT payload FROM oficina_cambios WHERE tipo = ${tipo} AND registro_id = ${id}
    ORDER BY seq DESC LIMIT 1`?.payload;

export function pasadoDe(db: Base, marca: string, ref: string): PasadoDeRegistro {
  const suyo = idConPasado(marca, ref);
  if (!suyo) return {};
  return {
    anterior: leerJson<Registro>(ultimaVersion(db, ...suyo)),
    enviada:
      marca === 'venta' && !!db.sql.get`SELECT 1 FROM oficina_ventas_enviadas WHERE id = ${Number(ref)}`,
  };
}

const ultimoSeq = (db: Base): number =>
  Math.max(
    Number(getConfig(db, 'oficina_seq_ultimo')) || 0,
    db.sql.get<{ seq: number | null }>`SELECT max(seq) AS seq FROM oficina_cambios`?.seq ?? 0,
  );

/** It follows the clock, so that a base restored from an old copy does not give its numbers again. */
function siguienteSeq(db: Base, ahora: number): number {
  const seq = Math.max(ultimoSeq(db) + 1, Math.floor(ahora / 1000));
  setConfig(db, 'oficina_seq_ultimo', seq);
  return seq;
}

/** The oldest pending changes that fit one request; the first goes whatever its size. */
export function proximoLote(db: Base, tipo: TipoDeRegistro, limite: number): Cambio[] {
  let largo = 0;
  return db.sql.all<Cambio>`SELECT seq, registro_id, payload FROM oficina_cambios
    WHERE tipo = ${tipo} AND estado = 'pendiente' ORDER BY seq LIMIT ${limite}`.filter(({ payload }, i) => {
    largo += payload.length;
    return i === 0 || largo <= MAX_BYTES_LOTE;
  });
}

/** Always by `seq`: a newer version of the record may have replaced the one that is in flight. */
const seqs = (cambios: readonly Cambio[]): string => lista(cambios.map(({ seq }) => seq));

/** Before the request leaves: from here on the central server may have them, whether it answers or not. */
export function anotarEnvio(db: Base, lote: readonly Cambio[], ahora: number): void {
  transaccion(db, () => {
    db.sql.run`UPDATE oficina_cambios SET enviado_at = ${aIsoZ(ahora)}
      WHERE seq IN (SELECT value FROM json_each(${seqs(lote)})) AND enviado_at IS NULL`;
    db.sql.run`INSERT OR IGNORE INTO oficina_ventas_enviadas (id)
      SELECT CAST(substr(value, 3) AS INTEGER) FROM json_each(${lista(lote.map((uno) => uno.registro_id))})
      WHERE value GLOB 'T-*'`;
  });
}

export const confirmar = (db: Base, cambios: readonly Cambio[], ahora: number): void =>
  void db.sql.run`UPDATE oficina_cambios
    SET estado = 'confirmado', confirmado_at = ${aIsoZ(ahora)}, ultimo_error = NULL
    WHERE seq IN (SELECT value FROM json_each(${seqs(cambios)}))`;

export const anotarIntento = (db: Base, cambios: readonly Cambio[], error: string | null = null): void =>
  void db.sql.run`UPDATE oficina_cambios
    SET intentos = intentos + 1, ultimo_error = coalesce(${error}, ultimo_error)
    WHERE seq IN (SELECT value FROM json_each(${seqs(cambios)}))`;

/** They hold up nothing any more; their records go again when they change. */
export const apartar = (db: Base, cambios: readonly Cambio[], motivo: string): void =>
  void db.sql.run`UPDATE oficina_cambios SET estado = 'rechazado', ultimo_error = ${motivo.slice(0, 300)}
    WHERE seq IN (SELECT value FROM json_each(${seqs(cambios)}))`;

/**
 * Takes the greatest `seq` that the central server has of a kind as the truth. True when it has less than it
 * once confirmed, and the kind's whole history is to go again.
 */
export function aceptarCursor(db: Base, tipo: TipoDeRegistro, cursor: number, ahora: number): boolean {
  // After a restore the central server may be ahead even of the clock, and would ignore what comes as old.
  if (cursor > ultimoSeq(db)) setConfig(db, 'oficina_seq_ultimo', cursor);
  if (cursor < ultimoConfirmado(db, tipo)) {
    db.sql.run`DELETE FROM oficina_cambios WHERE tipo = ${tipo}`;
    pedirHistorico(db, tipo);
    return true;
  }
  db.sql.run`UPDATE oficina_cambios
    SET estado = 'confirmado', confirmado_at = ${aIsoZ(ahora)}, ultimo_error = NULL
    WHERE tipo = ${tipo} AND estado = 'pendiente' AND seq <= ${cursor} AND enviado_at IS NOT NULL`;
  const atrasados = db.sql.all<Cambio>`SELECT seq FROM oficina_cambios
    WHERE tipo = ${tipo} AND estado = 'pendiente' AND seq <= ${cursor} ORDER BY seq`;
  for (const { seq } of atrasados) {
    db.sql.run`UPDATE oficina_cambios SET seq = ${siguienteSeq(db, ahora)} WHERE seq = ${seq}`;
  }
  return false;
}

const ultimoConfirmado = (db: Base, tipo: TipoDeRegistro): number =>
  db.sql.get<{ seq: number | null }>`SELECT max(seq) AS seq FROM oficina_cambios
    WHERE tipo = ${tipo} AND estado = 'confirmado'`?.seq ?? 0;

/** Changes that wait to be sent, and marks that wait to become one. */
export const contarPendientes = (db: Base): number =>
  db.sql.get<{
    n: number;
  }>`SELECT (SELECT count(*) FROM oficina_marcas) + (SELECT count(*) FROM oficina_cambios
    WHERE tipo IN (SELECT value FROM json_each(${lista(TIPOS)})) AND estado = 'pendiente') AS n`?.n ?? 0;

/**
 * The newest confirmed change of each kind stays: by it a central server that was emptied is noticed. So does the
 * newest of each discount: once its line is gone, nothing else says what is to be taken back.
 */
export function purgarConfirmados(db: Base, ahora: number): void {
  const limite = aIsoZ(ahora - DIAS_CONSERVAR_CONFIRMADOS * 86_400_000);
  const ultimos = lista(TIPOS.map((tipo) => ultimoConfirmado(db, tipo)));
  db.sql.run`DELETE FROM oficina_cambios WHERE seq IN (
    SELECT seq FROM oficina_cambios c WHERE estado = 'confirmado' AND confirmado_at < ${limite}
      AND seq NOT IN (SELECT value FROM json_each(${ultimos}))
      AND (tipo <> 'descuentos' OR EXISTS (SELECT 1 FROM oficina_cambios nuevo
        WHERE nuevo.tipo = c.tipo AND nuevo.registro_id = c.registro_id AND nuevo.seq > c.seq))
    ORDER BY confirmado_at LIMIT ${MAX_PURGADOS})`;
}
