// Which calls the voice agents turn away, and the record of them. `area` is the agent's prefix in the log.
import type { LlamadaRechazada, MotivoDeRechazo } from '../../../comun/tipos/telefono.ts';
import type { Base } from '../../db/sqlite.ts';
import { intentar } from '../../utils/segundoPlano.ts';
import { evaluar } from './telefonoService.ts';

const LISTA_POR_DEFECTO = 50;
const LISTA_MAXIMA = 500;

export interface Rechazo {
  numero: string | null;
  motivo: MotivoDeRechazo;
  pendientes: number;
}

/** Null takes the call, and so does a doubt: a filter that fails must not cost an order. */
export function decidirRechazo(db: Base, area: string, telefono: unknown): Rechazo | null {
  const linea = intentar(`${area} no se pudo comprobar la saturación (se atiende la llamada):`, () =>
    evaluar(db),
  );
  if (!linea || linea.estado === 'abierto') return null;
  const numero = String(telefono ?? '').trim() || null;
  return { numero, motivo: linea.pausa ? 'pausa' : 'saturado', pendientes: linea.pendientes };
}

/** It runs after the answer and never fails; `suceso` is how the log words it. */
export function registrarRechazo(
  db: Base,
  area: string,
  suceso: string,
  { numero, motivo, pendientes }: Rechazo,
): void {
  intentar(`${area} no se pudo registrar el rechazo:`, () => {
    db.sql.run`INSERT INTO llamadas_rechazadas (numero, motivo, pendientes)
      VALUES (${numero}, ${motivo}, ${pendientes})`;
    console.log(`${area} ${suceso} (${motivo}, ${pendientes} pendientes): ${numero ?? 'número desconocido'}`);
  });
}

/** The newest first. */
export function listarRechazos(db: Base, limite: unknown): LlamadaRechazada[] {
  const pedidas = Number.parseInt(String(limite), 10) || LISTA_POR_DEFECTO;
  return db.sql.all<LlamadaRechazada>`SELECT id, numero, motivo, pendientes, created_at
    FROM llamadas_rechazadas ORDER BY id DESC LIMIT ${Math.min(Math.max(pedidas, 1), LISTA_MAXIMA)}`;
}
