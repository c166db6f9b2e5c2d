// Working time of the users, clocked with their own PIN and without a session.
import {
  type EstadoDeTrabajo,
  type EstadoFichaje,
  ETIQUETAS_FICHAJE,
  type Fichaje,
  type FichajeCamarero,
  type TipoFichaje,
  type UsuarioQueFicha,
} from '../../../comun/tipos/fichaje.ts';
import type { Usuario } from '../../../comun/tipos/usuario.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { asegurarGseq, cursorDe } from '../config/secuencias.ts';
import { lectorDeNombres } from '../equipos/equiposService.ts';
import { instante, leerFiltro, leerLimite, siguienteId } from './registroHorario.ts';
import { identificar } from './sesionesService.ts';

/**
 * The request's `tipo` arrives as unknown, so `fichar` looks it up here and goes on with the typed
 * value it finds.
 */
const TIPOS: readonly TipoFichaje[] = ['entrada', 'salida', 'pausa_inicio', 'pausa_fin'];

/**
 * A user's state is not stored: it follows from the type of the last record alone.
 */
const ESTADO_TRAS: Record<TipoFichaje, EstadoDeTrabajo> = {
  entrada: 'trabajando',
  salida: 'fuera',
  pausa_inicio: 'pausa',
  pausa_fin: 'trabajando',
};

/**
 * What may follow in each state, and the words that explain a refusal. A break may end with
 * `salida` directly, without a `pausa_fin`. `estadoTras` hands out these same arrays, so nobody
 * may change them.
 */
const ESTADOS: Record<EstadoDeTrabajo, { acciones: TipoFichaje[]; situacion: string }> = {
  fuera: { acciones: ['entrada'], situacion: 'no has fichado la entrada' },
  trabajando: { acciones: ['pausa_inicio', 'salida'], situacion: 'ya estás trabajando' },
  pausa: { acciones: ['pausa_fin', 'salida'], situacion: 'estás en pausa' },
};

interface FilaFichaje {
  id: string;
  usuario_id: number;
  usuario_nombre: string;
  tipo: TipoFichaje;
  fecha_hora: string;
  terminal: string | null;
  origen: string;
  gseq: number;
}

type FilaDeCamarero = FichajeCamarero & { gseq: number };

/**
 * Both are null for a user without records, because of the LEFT JOIN in `listaEstados`.
 */
interface Ultimo {
  tipo: TipoFichaje | null;
  fecha_hora: string | null;
}

interface PeticionDeFichaje {
  usuarioId: number;
  pin: unknown;
  tipo: unknown;
  /** Name of the device. */
  terminal?: string | null;
}

/**
 * The PIN is checked first, outside the transaction, because that check is asynchronous. A wrong
 * PIN therefore counts as a failure even when `tipo` is not valid either.
 */
export async function fichar(
  db: Base,
  { usuarioId, pin, tipo, terminal }: PeticionDeFichaje,
  ahora = Date.now(),
): Promise<{ fichaje: Fichaje; estado: EstadoFichaje }> {
  const usuario = await identificar(db, usuarioId, pin, ahora);
  const pedido = TIPOS.find((t) => t === tipo);
  if (!pedido) throw fallo('Elige qué quieres fichar: entrada, pausa, fin de pausa o salida', 400);
  return transaccion(db, () => {
    // Read in the transaction that inserts: another clock-in may have been stored while the PIN
    // was being checked. Of two simultaneous `entrada` requests, the second finds `trabajando` and
    // gets the 409.
    const { estado, acciones } = estadoDe(db, usuario.id);
    if (!acciones.includes(pedido)) throw noPermitido(pedido, estado);
    const { lastInsertRowid: seq } = db.sql.run`
      INSERT INTO fichajes (id, usuario_id, usuario_nombre, tipo, fecha_hora, terminal)
      VALUES (${siguienteId(db, 'fichajes', 'FCH', ahora)}, ${usuario.id}, ${usuario.nombre}, ${pedido},
        ${instante(ahora)}, ${terminal?.slice(0, 60) || null})`;
    // The insert gives no `gseq` or `origen`, and `forma` needs both, so the row is read back.
    const fila = db.sql.get<FilaFichaje>`SELECT * FROM fichajes WHERE seq = ${seq}` as FilaFichaje;
    return { fichaje: forma(fila), estado: estadoDe(db, usuario.id) };
  });
}

/**
 * The last record is the one with the highest `seq`, not the latest hour, so setting the clock
 * back does not alter anybody's state.
 */
const estadoDe = (db: Base, usuarioId: number): EstadoFichaje =>
  estadoTras(
    db.sql.get<Ultimo>`SELECT tipo, fecha_hora FROM fichajes WHERE usuario_id = ${usuarioId}
      ORDER BY seq DESC LIMIT 1`,
  );

export const listaEstados = (db: Base): UsuarioQueFicha[] =>
  db.sql.all<Usuario & Ultimo>`SELECT u.id, u.nombre, u.rol, f.tipo, f.fecha_hora
      FROM usuarios u
      LEFT JOIN fichajes f ON f.seq = (SELECT max(seq) FROM fichajes WHERE usuario_id = u.id)
      WHERE u.activo = 1 ORDER BY u.nombre`.map((fila) => ({
    usuario_id: fila.id,
    nombre: fila.nombre,
    rol: fila.rol,
    ...estadoTras(fila),
  }));

interface FiltroDeFichajes {
  desde?: unknown;
  hasta?: unknown;
  usuarioId?: unknown;
  limite?: unknown;
}

/** Newest first. A bare day is a UTC day. */
export function listar(db: Base, { desde, hasta, usuarioId, limite }: FiltroDeFichajes = {}): Fichaje[] {
  const usuario = leerFiltro(usuarioId);
  // Dates are compared as texts. `~` sorts after any digit, so without a readable `hasta` there is
  // no upper limit.
  return db.sql.all<FilaFichaje>`SELECT * FROM fichajes
      WHERE fecha_hora >= ${leerInstante(desde, 'T00:00:00Z') ?? ''}
        AND fecha_hora <= ${leerInstante(hasta, 'T23:59:59Z') ?? '~'}
        AND (${usuario} IS NULL OR usuario_id = ${usuario})
      ORDER BY seq DESC LIMIT ${leerLimite(limite, 200, 1000)}`.map(forma);
}

/** The management web's reading: users' and waiters' clock-ins together, in the order they were numbered. */
export function listarDesde(db: Base, desde: unknown, limite?: unknown): Fichaje[] {
  // The last number the caller already has; what is no number reads from the beginning.
  const cursor = Number(desde) || 0;
  const cuantos = leerLimite(limite, 200);
  // Each table is asked for the full amount, since the next rows may all come from one of them.
  // With a limit of 2, users 5 and 8 and waiters 6 and 7 give 5 and 6; from cursor 6, the next
  // call gives 7 and 8. Cutting before sorting could skip numbers for good.
  const deUsuarios = db.sql.all<FilaFichaje>`SELECT * FROM fichajes WHERE gseq > ${cursor}
    ORDER BY gseq LIMIT ${cuantos}`;
  const deCamareros = db.sql.all<FilaDeCamarero>`SELECT * FROM fichajes_camareros WHERE gseq > ${cursor}
    ORDER BY gseq LIMIT ${cuantos}`;
  const nombrar = lectorDeNombres(db);
  return [...deUsuarios.map(forma), ...deCamareros.map((fila) => formaCamarero(fila, nombrar))]
    .sort((a, b) => a.seq - b.seq)
    .slice(0, cuantos);
}

export const cursorMax = (db: Base): number => cursorDe(db, 'fichajes', ['fichajes', 'fichajes_camareros']);

/** Users' rows had been sent with their own `seq`, so they keep it as their number. */
export const asegurarEsquema = (db: Base): void => asegurarGseq(db, 'fichajes', 'fichajes');

/**
 * No row and a row of nulls mean the same: `fuera`, with `entrada` as the only action.
 */
function estadoTras(ultimo: Ultimo | undefined): EstadoFichaje {
  const estado = ultimo?.tipo ? ESTADO_TRAS[ultimo.tipo] : 'fuera';
  return { estado, desde: ultimo?.fecha_hora ?? null, acciones: ESTADOS[estado].acciones };
}

function noPermitido(tipo: TipoFichaje, estado: EstadoDeTrabajo): Error {
  const { acciones, situacion } = ESTADOS[estado];
  const etiqueta = (t: TipoFichaje) => ETIQUETAS_FICHAJE[t].toLowerCase();
  const toca = acciones.map(etiqueta).join(' o ');
  return fallo(
    `No se puede fichar «${etiqueta(tipo)}»: ${situacion}. Ahora toca ${toca}.`,
    409,
    'FICHAJE_NO_PERMITIDO',
  );
}

/**
 * The `seq` sent out is `gseq`, the numbering shared with the waiters, not the table's own `seq`.
 * The prefix keeps user 7 (`u7`) apart from waiter 7 (`c7`).
 */
const forma = (fila: FilaFichaje): Fichaje => ({
  id: fila.id,
  seq: fila.gseq,
  empleado_id: `u${fila.usuario_id}`,
  empleado_nombre: fila.usuario_nombre,
  tipo: fila.tipo,
  fecha_hora: fila.fecha_hora,
  ...(fila.terminal ? { terminal: fila.terminal } : {}),
  origen: fila.origen,
});

/**
 * Same shape as `forma`: the device goes out by its name and `metodo` takes the place of `origen`.
 */
const formaCamarero = (fila: FilaDeCamarero, nombrar: (equipo: string) => string): Fichaje => ({
  id: fila.id,
  seq: fila.gseq,
  empleado_id: `c${fila.camarero_id}`,
  empleado_nombre: fila.camarero_nombre,
  tipo: fila.tipo,
  fecha_hora: fila.fecha_hora,
  ...(fila.equipo ? { terminal: nombrar(fila.equipo) } : {}),
  origen: fila.metodo,
});

/**
 * A bare day takes the hour given by the caller; any other date is converted to UTC, so
 * 10:00+01:00 becomes 09:00. Null when it cannot be read.
 */
function leerInstante(valor: unknown, horaDelDia: string): string | null {
  const texto = String(valor ?? '').trim();
  if (/^\d{4}-\d{2}-\d{2}$/.test(texto)) return texto + horaDelDia;
  const ms = Date.parse(texto);
  return Number.isNaN(ms) ? null : instante(ms);
}
