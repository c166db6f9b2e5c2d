// Events wait here until the central server has confirmed them; it knows a repeated one by its `event_id`.
import { randomUUID } from 'node:crypto';
import { type Base, lista } from '../../../db/sqlite.ts';
import { esRegistro, leerJson } from '../../../utils/json.ts';
import { intentar } from '../../../utils/segundoPlano.ts';
import { aIsoZ } from './protocolo.ts';

const MAX_COLA = 2000;
const COLA_TRAS_PODA = 1500;
const MAX_DETALLES_CHARS = 2000;
const RE_TIPO_EVENTO = /^[a-z][a-z0-9_]{0,39}$/;
const RE_CLAVE_SECRETA = /token|secret|password|passwd|authorization|bearer|api[_-]?key/i;
const SEVERIDADES = ['info', 'warning', 'error'] as const;

type Severidad = (typeof SEVERIDADES)[number];

export interface DatosDeEvento {
  severidad?: Severidad;
  duracionS?: number | null;
  detalles?: unknown;
  ocurridoEn?: Date | number | string;
}

export interface EventoMaster {
  event_id: string;
  type: string;
  severity: Severidad;
  occurred_at: string;
  duration_s?: number;
  details?: unknown;
}

export interface EventoPendiente {
  id: number;
  evento: EventoMaster;
}

/** Gives the `event_id`, or null when the base failed: an event is never worth failing its cause for. */
export function encolar(db: Base, datos: DatosDeEvento & { tipo: string }): string | null {
  const { tipo, duracionS = null } = datos;
  if (!RE_TIPO_EVENTO.test(tipo)) throw new Error(`tipo de evento no válido: ${tipo}`);
  const guardar = () => {
    const eventId = randomUUID();
    db.sql.run`INSERT INTO cola_eventos_master (event_id, tipo, severidad, ocurrido_en, duracion_s, detalles)
      VALUES (${eventId}, ${tipo}, ${SEVERIDADES.find((una) => una === datos.severidad) ?? 'info'},
        ${aIsoZ(datos.ocurridoEn) ?? aIsoZ(new Date())},
        ${Number.isInteger(duracionS) && Number(duracionS) >= 0 ? duracionS : null},
        ${limpiarDetalles(datos.detalles)})`;
    if (contar(db) > MAX_COLA) {
      db.sql.run`DELETE FROM cola_eventos_master
        WHERE id NOT IN (SELECT id FROM cola_eventos_master ORDER BY id DESC LIMIT ${COLA_TRAS_PODA})`;
    }
    return eventId;
  };
  return intentar('[tunel] no se pudo guardar el evento en la cola:', guardar) ?? null;
}

type Fila = Omit<EventoMaster, 'duration_s' | 'details'> & {
  id: number;
  duracion_s: number | null;
  detalles: string | null;
};

export const pendientes = (db: Base, limite: number): EventoPendiente[] =>
  db.sql.all<Fila>`SELECT id, event_id, tipo AS type, severidad AS severity, ocurrido_en AS occurred_at,
      duracion_s, detalles
    FROM cola_eventos_master ORDER BY id LIMIT ${limite}`.map(({ id, duracion_s, detalles, ...evento }) => ({
    id,
    evento: {
      ...evento,
      ...(duracion_s === null ? {} : { duration_s: duracion_s }),
      ...(detalles ? { details: leerJson(detalles) } : {}),
    },
  }));

export function marcarEnviados(db: Base, ids: readonly number[]): void {
  db.sql.run`DELETE FROM cola_eventos_master WHERE id IN (SELECT value FROM json_each(${lista(ids)}))`;
}

export const contar = (db: Base): number =>
  db.sql.get<{ n: number }>`SELECT count(*) AS n FROM cola_eventos_master`?.n ?? 0;

function limpiarDetalles(detalles: unknown): string | null {
  if (detalles === null || detalles === undefined) return null;
  const texto = JSON.stringify(limpiar(detalles, 0));
  // Wrapping escapes every quote again, so the first cut may still be too long.
  let resultado = texto;
  for (let largo = 1960; resultado.length > MAX_DETALLES_CHARS; largo -= 20) {
    resultado = JSON.stringify({ message: texto.slice(0, largo) });
  }
  return resultado;
}

function limpiar(valor: unknown, profundidad: number): unknown {
  if (profundidad >= 5) return '…';
  if (typeof valor === 'string') return valor.length > 300 ? `${valor.slice(0, 300)}…` : valor;
  if (Array.isArray(valor)) return valor.slice(0, 20).map((uno) => limpiar(uno, profundidad + 1));
  if (!esRegistro(valor)) return valor;
  return Object.fromEntries(
    Object.entries(valor).map(([clave, uno]) => [
      clave,
      RE_CLAVE_SECRETA.test(clave) ? '***' : limpiar(uno, profundidad + 1),
    ]),
  );
}
