// The trail of everything that was done with invoices.
import type { FilaFactura, RegistroAuditoria } from '../../../comun/tipos/factura.ts';
import { type Base, lista } from '../../db/sqlite.ts';
import { leerJson } from '../../utils/json.ts';
import { usuarioActual } from '../personal/usuarioContexto.ts';
import { limpiarOpcional } from './textos.ts';

/**
 * Stored as they are in `accion`: after renaming one, the rows already written would keep the old
 * word.
 */
export type AccionFactura =
  | 'emitir'
  | 'diferida'
  | 'completa'
  | 'editar'
  | 'rectificar'
  | 'anular'
  | 'devolucion'
  | 'rehacer'
  | 'sin_factura'
  | 'imprimir'
  | 'enviar'
  | 'ajustes'
  | 'iva'
  | 'cierre';

interface DatosDeAuditoria {
  motivo?: unknown;
  antes?: unknown;
  despues?: unknown;
}

/** `factura` is null for an action that concerns no single invoice. */
export function registrar(
  db: Base,
  accion: AccionFactura,
  factura: Pick<FilaFactura, 'id' | 'numero_texto'> | null,
  { motivo, antes, despues }: DatosDeAuditoria = {},
): void {
  // Where there is no current user, both user columns stay null and the action is still recorded.
  const usuario = usuarioActual();
  // The invoice number and the user's name are copied beside their ids, so the row can be read
  // without looking either up. Called inside a transaction, as `anular` does, it is undone along
  // with the rest if that fails.
  db.sql.run`INSERT INTO fact_auditoria (factura_id, numero_texto, accion, usuario_id, usuario_nombre, motivo,
      antes_json, despues_json)
    VALUES (${factura?.id ?? null}, ${factura?.numero_texto ?? null}, ${accion}, ${usuario?.id ?? null},
      ${usuario?.nombre ?? null}, ${limpiarOpcional(motivo, 300)}, ${aJson(antes)}, ${aJson(despues)})`;
}

/** The same row for each of these invoices, in their order, by one statement. */
export function registrarEnVarias(
  db: Base,
  accion: AccionFactura,
  ids: readonly number[],
  { motivo, despues }: Omit<DatosDeAuditoria, 'antes'>,
): void {
  const usuario = usuarioActual();
  // In SQLite, CROSS JOIN keeps the list as the outer loop, which gives the rows the order of
  // `ids`: with [7, 3], the row of 7 is inserted first. `historial` sorts by that row id. An id
  // without an invoice adds no row, and a repeated one adds two.
  db.sql.run`INSERT INTO fact_auditoria (factura_id, numero_texto, accion, usuario_id, usuario_nombre, motivo,
      despues_json)
    SELECT f.id, f.numero_texto, ${accion}, ${usuario?.id ?? null}, ${usuario?.nombre ?? null},
      ${limpiarOpcional(motivo, 300)}, ${aJson(despues)}
    FROM json_each(${lista(ids)}) e CROSS JOIN fact_facturas f ON f.id = e.value`;
}

/**
 * Nothing to store becomes SQL NULL, not the text "null"; 0, false and an empty text are kept as
 * JSON.
 */
const aJson = (valor: unknown): string | null =>
  valor === undefined || valor === null ? null : JSON.stringify(valor);

/** Newest first. */
export const historial = (db: Base, facturaId: number): RegistroAuditoria[] =>
  db.sql.all<
    Omit<RegistroAuditoria, 'antes' | 'despues'> & { antes_json: string | null; despues_json: string | null }
  >`SELECT * FROM fact_auditoria WHERE factura_id = ${facturaId} ORDER BY id DESC`.map(
    ({ antes_json, despues_json, ...fila }) => ({
      ...fila,
      antes: leerJson(antes_json),
      despues: leerJson(despues_json),
    }),
  );
