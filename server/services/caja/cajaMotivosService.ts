// Reasons typed by hand for cash movements and drawer openings, remembered to be picked the next time.
import { clave, colapsar } from '../../../comun/nombres.ts';
import { type MotivoCaja, TIPOS_APERTURA, type TipoApertura } from '../../../comun/tipos/caja.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';

const MAX_TEXTO = 120;

/** Entries first, then exits, then openings without money; each kind in Spanish alphabetical order. */
export function listar(db: Base): MotivoCaja[] {
  const orden = new Intl.Collator('es', { sensitivity: 'base' });
  return db.sql.all<MotivoCaja>`SELECT id, tipo, texto FROM caja_motivos`.sort(
    (a, b) =>
      TIPOS_APERTURA.indexOf(a.tipo) - TIPOS_APERTURA.indexOf(b.tipo) ||
      orden.compare(a.texto, b.texto) ||
      a.id - b.id,
  );
}

/** Saves a reason, or how an existing one is written now. */
export function guardar(db: Base, tipo: TipoApertura, motivo: unknown): MotivoCaja & { nuevo: boolean } {
  if (!TIPOS_APERTURA.includes(tipo)) throw fallo('Tipo de motivo no válido', 400);
  const texto = colapsar(motivo);
  if (!texto) throw fallo('Escribe el motivo', 400);
  if (texto.length > MAX_TEXTO) throw fallo(`El motivo admite hasta ${MAX_TEXTO} caracteres`, 400);
  const nuevo = !estaGuardado(db, tipo, texto);
  const { id } = db.sql.get<{ id: number }>`INSERT INTO caja_motivos (tipo, texto, clave)
    VALUES (${tipo}, ${texto}, ${clave(texto)})
    ON CONFLICT (tipo, clave) DO UPDATE SET texto = excluded.texto RETURNING id` as { id: number };
  return { id, tipo, texto, nuevo };
}

export const estaGuardado = (db: Base, tipo: string, texto: unknown): boolean =>
  db.sql.get`SELECT 1 FROM caja_motivos WHERE tipo = ${tipo} AND clave = ${clave(texto)}` !== undefined;

/** What was recorded with it keeps its text. */
export function borrar(db: Base, id: unknown): MotivoCaja {
  return transaccion(db, () => {
    const motivo = db.sql
      .get<MotivoCaja>`DELETE FROM caja_motivos WHERE id = ${Number(id)} RETURNING id, tipo, texto`;
    if (!motivo) throw fallo('Ese motivo ya no está guardado', 404);
    return motivo;
  });
}
