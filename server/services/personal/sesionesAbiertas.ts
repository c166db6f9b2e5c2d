// Where the sessions are kept: in the base and, while its disk is full, in memory, so that whoever logs in can read.
import type { Base } from '../../db/sqlite.ts';
import { crearReserva } from '../../utils/reserva.ts';

interface SesionAbierta {
  token_hash: string;
  usuario_id: number;
  dispositivo: string | null;
  creada_en: number;
  ultimo_uso: number;
  elevada_hasta: number;
}

/** Null: closed, though its row is still there. */
const reserva = crearReserva<SesionAbierta | null>();

export function leerSesion(db: Base, token_hash: string): SesionAbierta | null {
  const reservada = reserva.de(db).get(token_hash);
  if (reservada !== undefined) return reservada;
  return (
    db.sql.get<SesionAbierta>`SELECT token_hash, usuario_id, dispositivo, creada_en, ultimo_uso, elevada_hasta
      FROM sesiones_usuario WHERE token_hash = ${token_hash}` ?? null
  );
}

export const guardarSesion = (db: Base, sesion: SesionAbierta): void =>
  reserva.guardar(
    db,
    sesion.token_hash,
    sesion,
    () => db.sql.run`INSERT INTO sesiones_usuario
        (token_hash, usuario_id, dispositivo, creada_en, ultimo_uso, elevada_hasta)
      VALUES (${sesion.token_hash}, ${sesion.usuario_id}, ${sesion.dispositivo}, ${sesion.creada_en},
        ${sesion.ultimo_uso}, ${sesion.elevada_hasta})
      ON CONFLICT (token_hash) DO UPDATE
      SET ultimo_uso = excluded.ultimo_uso, elevada_hasta = excluded.elevada_hasta`,
  );

export const borrarSesion = (db: Base, token_hash: string): void =>
  reserva.guardar(
    db,
    token_hash,
    null,
    () => db.sql.run`DELETE FROM sesiones_usuario WHERE token_hash = ${token_hash}`,
  );

/** Part of a save of that user. */
export function borrarSesionesDe(db: Base, usuarioId: number): void {
  db.sql.run`DELETE FROM sesiones_usuario WHERE usuario_id = ${usuarioId}`;
  const reservadas = reserva.de(db);
  for (const [clave, sesion] of reservadas) if (sesion?.usuario_id === usuarioId) reservadas.delete(clave);
}
