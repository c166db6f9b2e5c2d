// The change feed: for each type, the items beyond the reader's cursor, by rising `seq`.
import type { Base } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import type { Registro } from '../../utils/json.ts';
import { cursorDe } from '../config/secuencias.ts';
import type { TipoDeRegistro } from '../oficina/oficinaPayloads.ts';
import { cursorMax, listarDesde } from '../personal/fichajesService.ts';
import { cursorMovimientos, listarMovimientosDesde } from '../stock/intercambio.ts';
import { consolidar } from './consolidar.ts';
import { itemDeCaja, itemDeMerma } from './registros/apuntes.ts';

const MAX_LIMITE = 500;

/**
 * `leer` must return items with `seq` above `desde`, in rising order and at most `cuantos` of
 * them, because listar takes its next cursor from the last one it sends.
 */
interface Fuente {
  leer(db: Base, desde: number, cuantos: number): { seq: number }[];
  cursor(db: Base): number;
}

/**
 * The payload is spread first so that the column's `seq` wins over one stored inside it. On an
 * empty type max() gives null, which the cursor reads as 0.
 */
const deCambios = (tipo: TipoDeRegistro): Fuente => ({
  leer: (db, desde, cuantos) =>
    db.sql.all<{ seq: number; payload: string }>`SELECT seq, payload FROM gestion_cambios
      WHERE tipo = ${tipo} AND seq > ${desde} ORDER BY seq LIMIT ${cuantos}`.map(({ seq, payload }) => ({
      ...JSON.parse(payload),
      seq,
    })),
  cursor: (db) =>
    db.sql.get<{ seq: number | null }>`SELECT max(seq) AS seq FROM gestion_cambios WHERE tipo = ${tipo}`
      ?.seq ?? 0,
});

/** A deleted row comes again from its snapshot, under its own id and a new number. */
function conEliminadas<F>(contador: string, tabla: string, item: (db: Base, fila: F) => Registro): Fuente {
  // The live table and its `_eliminadas` twin must draw their numbers from one counter, or the
  // merge below would have no common order.
  const eliminadas = `${tabla}_eliminadas`;
  return {
    leer(db, desde, cuantos) {
      // Reading `cuantos` rows from both tables is enough for any mix. With a limit of 3, live
      // rows 5, 8, 9 and deleted rows 6, 7, 10 give 5, 6, 7, and the next page goes on from 7 with
      // 8. Table names cannot be bound as parameters, so they are written into the text and must
      // come from the constants in FUENTES.
      const filas = (de: string) =>
        db.prepare(`SELECT * FROM ${de} WHERE gseq > ? ORDER BY gseq LIMIT ?`).all(desde, cuantos);
      return [
        ...filas(tabla).map((fila) => ({ ...fila, eliminada: false })),
        ...filas(eliminadas).map(({ datos_json, gseq }) => ({
          ...JSON.parse(String(datos_json)),
          gseq,
          eliminada: true,
        })),
      ]
        .sort((a, b) => a.gseq - b.gseq)
        .slice(0, cuantos)
        .map((fila) => ({ ...item(db, fila), seq: fila.gseq }));
    },
    cursor: (db) => cursorDe(db, contador, [tabla, eliminadas]),
  };
}

/**
 * The keys are the accepted values of `tipo`, the list in the error message and the keys of
 * `cursores`, so a new entry appears in all three.
 */
const FUENTES = new Map<string, Fuente>([
  ['ventas', deCambios('ventas')],
  ['cierres', deCambios('cierres')],
  ['anulaciones', deCambios('anulaciones')],
  ['descuentos', deCambios('descuentos')],
  ['fichajes', { leer: listarDesde, cursor: cursorMax }],
  ['stock', { leer: listarMovimientosDesde, cursor: cursorMovimientos }],
  ['facturas', deCambios('facturas')],
  ['mermas', conEliminadas('mermas', 'mermas', itemDeMerma)],
  ['caja', conEliminadas('caja', 'salidas_caja', itemDeCaja)],
]);

/** It takes the query as it came: a parameter given twice is a list, and is refused. */
export async function listar(db: Base, { tipo, desde = '0', limite = '200' }: Registro) {
  const fuente = typeof tipo === 'string' && FUENTES.get(tipo);
  if (!fuente)
    throw fallo(`tipo debe ser uno de: ${[...FUENTES.keys()].join(', ')}.`, 400, 'TIPO_DESCONOCIDO');
  // Fifteen digits stay below the largest integer that a JavaScript number holds exactly, so the
  // cursor loses nothing in Number().
  if (typeof desde !== 'string' || !/^\d{1,15}$/.test(desde))
    throw fallo('desde debe ser un número entero mayor o igual que 0.', 400, 'DESDE_INVALIDO');
  // A malformed limit becomes 0, which the range check below refuses with the same error as a
  // limit out of range.
  const cuantos = typeof limite === 'string' && /^\d{1,6}$/.test(limite) ? Number(limite) : 0;
  if (cuantos < 1 || cuantos > MAX_LIMITE)
    throw fallo(`limite debe estar entre 1 y ${MAX_LIMITE}.`, 400, 'LIMITE_INVALIDO');

  // It comes after the checks, so a refused query costs no work, and before the reading, so the
  // page includes what it brings in.
  await consolidar(db);
  // One item more than asked shows whether others follow. For a limit of 200 it reads up to 201:
  // if all come, 200 are sent and `hay_mas` is true. The extra one is not lost, as `siguiente` is
  // the number of the last item sent.
  const leidos = fuente.leer(db, Number(desde), cuantos + 1);
  const items = leidos.slice(0, cuantos);
  // On an empty page `siguiente` repeats `desde`, so the reader's cursor never moves back.
  return {
    ok: true,
    tipo,
    items,
    siguiente: items.at(-1)?.seq ?? Number(desde),
    hay_mas: leidos.length > cuantos,
    cursor_max: fuente.cursor(db),
  };
}

/**
 * It does not consolidate by itself; estadoParaGestion does so before calling it.
 */
export const cursores = (db: Base) =>
  Object.fromEntries([...FUENTES].map(([tipo, fuente]) => [tipo, { cursor: fuente.cursor(db) }]));
