// The waiters' clock: a personal code of 4 to 8 digits says who it is, without a session.
import { randomBytes, randomInt, scryptSync } from 'node:crypto';
import { compararNombres } from '../../../comun/orden.ts';
import {
  type CamareroQueFicha,
  type CodigoDeCamarero,
  codigoPersonalValido,
  type EstadoCamarero,
  type FichajeCamarero,
  type TipoFichajeCamarero,
} from '../../../comun/tipos/fichaje.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { sinValor } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';
import { asegurarGseq } from '../config/secuencias.ts';
import { obtenerCamarero } from './camarerosService.ts';
import { instante, pasaDeTurno, siguienteId } from './registroHorario.ts';
import { bloqueado, exigirSinBloqueo } from './sesionesService.ts';
import { BLOQUEO_MS } from './usuariosService.ts';

const MAX_FALLOS = 5;

interface Intento {
  fallos: number;
  /** End of the lock in epoch milliseconds; 0 when there is none. */
  hasta: number;
}

interface ResultadoDeFichaje {
  fichaje: FichajeCamarero;
  estado: EstadoCamarero;
}

interface PeticionConCodigo {
  codigo: unknown;
  /** Without it, what comes next for the waiter. */
  tipo?: unknown;
  equipo?: string | null;
}

export function ficharConCodigo(
  db: Base,
  { codigo, tipo, equipo }: PeticionConCodigo,
  ahora = Date.now(),
): ResultadoDeFichaje {
  const intentos = intentosDe.getOrInsertComputed(db, () => new Map());
  const origen = equipo || 'principal';
  exigirSinBloqueo(intentos.get(origen)?.hasta ?? 0, ahora);
  const camarero = codigoPersonalValido(codigo) ? camareroConCodigo(db, String(codigo)) : undefined;
  if (!camarero) throw anotarFallo(intentos, origen, ahora);
  intentos.delete(origen);
  return transaccion(db, () => {
    const siguiente = exigirSiguiente(estadoDe(db, camarero.id, ahora), tipo);
    const { lastInsertRowid: seq } = db.sql.run`
      INSERT INTO fichajes_camareros (id, camarero_id, camarero_nombre, tipo, fecha_hora, equipo)
      VALUES (${siguienteId(db, 'fichajes_camareros', 'FCC', ahora)}, ${camarero.id}, ${camarero.nombre},
        ${siguiente}, ${instante(ahora)}, ${equipo?.slice(0, 60) || null})`;
    const fichaje = db.sql.get<FichajeCamarero>`
      SELECT id, seq, camarero_id, camarero_nombre, tipo, fecha_hora, equipo, metodo
      FROM fichajes_camareros WHERE seq = ${seq}` as FichajeCamarero;
    return { fichaje, estado: estadoDe(db, camarero.id, ahora) };
  });
}

const estadoDe = (db: Base, camareroId: number, ahora: number): EstadoCamarero =>
  estadoTras(
    db.sql.get<Ultimo>`SELECT tipo, fecha_hora FROM fichajes_camareros WHERE camarero_id = ${camareroId}
      ORDER BY seq DESC LIMIT 1`,
    ahora,
  );

export const listaEstados = (db: Base, ahora = Date.now()): CamareroQueFicha[] =>
  db.sql.all<{ id: number; nombre: string; codigo: number } & Ultimo>`
      SELECT c.id, c.nombre, c.codigo_hash IS NOT NULL AS codigo, f.tipo, f.fecha_hora
      FROM camareros c
      LEFT JOIN fichajes_camareros f
        ON f.seq = (SELECT max(seq) FROM fichajes_camareros WHERE camarero_id = c.id)
      WHERE c.activo = 1`
    .sort((a, b) => compararNombres(a.nombre, b.nombre) || a.id - b.id)
    .map((fila) => ({
      camarero_id: fila.id,
      nombre: fila.nombre,
      tiene_codigo: fila.codigo === 1,
      ...estadoTras(fila, ahora),
    }));

export function ponerCodigo(db: Base, id: number, codigo: unknown): CodigoDeCamarero {
  return transaccion(db, () => {
    const { nombre, activo } = obtenerCamarero(db, id);
    if (!activo) throw fallo('Ese camarero está dado de baja', 409);
    if (!codigoPersonalValido(codigo)) throw fallo('El código debe tener de 4 a 8 números', 400);
    const hash = hashCodigo(db, String(codigo));
    if (db.sql.get`SELECT 1 FROM camareros WHERE codigo_hash = ${hash} AND activo = 1 AND id <> ${id}`)
      throw fallo('Ese código ya lo usa otro camarero. Elige uno distinto.', 409);
    db.sql.run`UPDATE camareros SET codigo_hash = NULL WHERE codigo_hash = ${hash} AND activo = 0`;
    db.sql.run`UPDATE camareros SET codigo_hash = ${hash}, updated_at = datetime('now') WHERE id = ${id}`;
    return { camarero_id: id, nombre, tiene_codigo: true };
  });
}

export function quitarCodigo(db: Base, id: number): CodigoDeCamarero {
  return transaccion(db, () => {
    const { nombre } = obtenerCamarero(db, id);
    db.sql.run`UPDATE camareros SET codigo_hash = NULL, updated_at = datetime('now') WHERE id = ${id}`;
    return { camarero_id: id, nombre, tiene_codigo: false };
  });
}

/** A code that nobody holds; it stays free until it is set. Null when luck does not find one. */
export function sugerirCodigo(db: Base, largo = 4): string | null {
  const usados = new Set(
    db.sql.all<{
      hash: string;
    }>`SELECT codigo_hash AS hash FROM camareros WHERE activo = 1 AND codigo_hash IS NOT NULL`.map(
      ({ hash }) => hash,
    ),
  );
  for (let intento = 0; intento < 200; intento++) {
    const codigo = String(randomInt(10 ** largo)).padStart(largo, '0');
    if (!usados.has(hashCodigo(db, codigo))) return codigo;
  }
  return null;
}

/** None of the waiters' clock-ins had been sent before they were numbered: all get new numbers. */
export const asegurarEsquema = (db: Base): void =>
  asegurarGseq(db, 'fichajes_camareros', 'fichajes', { relleno: 'nuevo' });

interface Ultimo {
  tipo: TipoFichajeCamarero | null;
  fecha_hora: string | null;
}

/** Whoever forgot to clock out is out, since nobody knows when. */
function estadoTras(ultimo: Ultimo | undefined, ahora: number): EstadoCamarero {
  const { tipo = null, fecha_hora = null } = ultimo ?? {};
  const olvidada = tipo === 'entrada' && fecha_hora !== null && pasaDeTurno(fecha_hora, ahora);
  const dentro = tipo === 'entrada' && !olvidada;
  return {
    estado: dentro ? 'dentro' : 'fuera',
    desde: olvidada ? null : fecha_hora,
    siguiente: dentro ? 'salida' : 'entrada',
  };
}

function exigirSiguiente({ siguiente }: EstadoCamarero, tipo: unknown): TipoFichajeCamarero {
  if (sinValor(tipo) || tipo === siguiente) return siguiente;
  if (tipo !== 'entrada' && tipo !== 'salida')
    throw fallo('El tipo de fichaje debe ser «entrada» o «salida»', 400);
  const mensaje =
    siguiente === 'salida'
      ? 'Ya has fichado la entrada: ahora toca la salida.'
      : 'No has fichado la entrada: ahora toca la entrada.';
  throw fallo(mensaje, 409, 'FICHAJE_NO_PERMITIDO');
}

const camareroConCodigo = (db: Base, codigo: string): { id: number; nombre: string } | undefined =>
  db.sql.get`SELECT id, nombre FROM camareros WHERE codigo_hash = ${hashCodigo(db, codigo)} AND activo = 1`;

/** One salt for all the codes, so that the hash of a typed code can be looked up. */
const hashCodigo = (db: Base, codigo: string): string =>
  scryptSync(codigo, salDe(db), 32, { N: 4096, r: 8, p: 1 }).toString('hex');

function salDe(db: Base): string {
  const guardada = db.sql.get<{ valor: string }>`
    SELECT valor FROM fichajes_camareros_ajustes WHERE clave = 'sal_codigos'`;
  if (guardada) return guardada.valor;
  const nueva = randomBytes(24).toString('hex');
  db.sql.run`INSERT INTO fichajes_camareros_ajustes (clave, valor) VALUES ('sal_codigos', ${nueva})`;
  return nueva;
}

/** Wrong codes of each device, whoever was meant; a restart forgets them. */
const intentosDe = new WeakMap<Base, Map<string, Intento>>();

function anotarFallo(intentos: Map<string, Intento>, origen: string, ahora: number): Error {
  const fallos = (intentos.get(origen)?.fallos ?? 0) + 1;
  if (fallos >= MAX_FALLOS) {
    intentos.set(origen, { fallos: 0, hasta: ahora + BLOQUEO_MS });
    return bloqueado(BLOQUEO_MS);
  }
  intentos.set(origen, { fallos, hasta: 0 });
  return fallo('Código incorrecto', 401, 'CODIGO_INCORRECTO', { intentos_restantes: MAX_FALLOS - fallos });
}
