// Three optional PINs for delicate actions, apart from the users. A kind without a PIN protects nothing.
import type { EstadoSupervisores, TipoPin } from '../../../comun/tipos/supervisores.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { sinValor } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';
import { leerJson } from '../../utils/json.ts';
import { quedanDe } from '../../utils/reloj.ts';
import { type Intentos, intentosSinAnotar } from './intentos.ts';
import { hashSecreto, validarPin, verificarSecreto } from './secretos.ts';

const TIPOS: readonly TipoPin[] = ['supervisor', 'invitaciones', 'facturas'];
const MAX_FALLOS = 5;
const BLOQUEO_MS = 300_000;
/**
 * How many reset orders are remembered to recognise a repeated one; the oldest id drops out first.
 */
const MAX_APLICADOS = 30;

const NOMBRES: Record<TipoPin, string> = {
  supervisor: 'de supervisor',
  invitaciones: 'de invitaciones',
  facturas: 'de facturas',
};

/** To be awaited before the first write of a protected route: without `await` it protects nothing. */
export const exigirEnPeticion = (
  db: Base,
  req: { headers: Record<string, unknown> },
  tipo: TipoPin,
  ahora = Date.now(),
): Promise<true> => exigirPin(db, tipo, req.headers[`x-pin-${tipo}`], ahora);

/**
 * Either resolves to true or throws, so callers need not look at the result.
 */
export async function exigirPin(db: Base, tipo: TipoPin, pin: unknown, ahora = Date.now()): Promise<true> {
  // The type also forms the keys of the settings, so it is checked at run time before anything is
  // read.
  if (!TIPOS.includes(tipo)) throw fallo('Tipo de PIN no válido (supervisor, invitaciones o facturas)', 400);
  const hash = leer(db, `pin_${tipo}`);
  if (!hash) return true;
  // A missing PIN is no failed attempt: it is answered before the lock is looked at and leaves the
  // count as it was.
  if (sinValor(pin)) throw fallo(`Hace falta el PIN ${NOMBRES[tipo]}`, 403, 'PIN_REQUERIDO', { pin: tipo });
  const antes = leerIntentos(db, tipo);
  const quedan = quedanDe(BLOQUEO_MS, antes.bloqueo, ahora);
  // While locked, even the right PIN is refused, without deriving anything and without lengthening
  // the lock.
  if (quedan) throw bloqueado(tipo, quedan);
  // A malformed PIN skips the costly derivation but still counts as a failure below.
  const coincide = validarPin(pin) && (await verificarSecreto(pin, hash));
  // Other requests ran meanwhile: their failures count, and the PIN may be another one now.
  const { fallos, bloqueo } = leerIntentos(db, tipo);
  // An expired lock stays stored, so being non-zero proves nothing; a value different from the
  // earlier one means that another request has just locked it.
  if (bloqueo && bloqueo !== antes.bloqueo) throw bloqueado(tipo, BLOQUEO_MS);
  // If the PIN was replaced during the check, the old one no longer opens and counts as a failure.
  if (coincide && leer(db, `pin_${tipo}`) === hash) {
    if (fallos) anotar(db, tipo, { fallos: 0, bloqueo });
    return true;
  }
  // With 3 failures stored, this one makes 4 and leaves 1 attempt; the next one goes on to the
  // lock.
  if (fallos + 1 < MAX_FALLOS) {
    anotar(db, tipo, { fallos: fallos + 1, bloqueo });
    throw fallo('PIN incorrecto', 403, 'PIN_INCORRECTO', {
      pin: tipo,
      intentos_restantes: MAX_FALLOS - fallos - 1,
    });
  }
  // The count returns to 0 along with the lock, so there are five attempts again once it ends.
  anotar(db, tipo, { fallos: 0, bloqueo: ahora + BLOQUEO_MS });
  console.warn(
    `[supervisor] PIN incorrecto ${MAX_FALLOS} veces seguidas: bloqueado ${BLOQUEO_MS / 60_000} min`,
  );
  throw bloqueado(tipo, BLOQUEO_MS);
}

/** It goes into the handover permits, so that a terminal can check the PIN without the principal. */
export const verificadorPinSupervisor = (db: Base): string | null => leer(db, 'pin_supervisor');

export const tienePin = (db: Base, tipo: TipoPin): boolean => Boolean(leer(db, `pin_${tipo}`));

export const estado = (db: Base): EstadoSupervisores => ({
  supervisor: { configurado: tienePin(db, 'supervisor'), restablecido_en: leer(db, 'restablecido_en') },
  invitaciones: { configurado: tienePin(db, 'invitaciones') },
  facturas: { configurado: tienePin(db, 'facturas') },
});

/**
 * The new PIN's format is checked first, so a malformed one costs no attempt. While there is no
 * supervisor PIN, `exigirPin` lets the call through, which is how the first one gets set.
 */
export async function ponerSupervisor(
  db: Base,
  pin: unknown,
  pinActual: unknown,
  ahora = Date.now(),
): Promise<{ ok: true } & EstadoSupervisores> {
  exigirPinNuevo(pin);
  await exigirPin(db, 'supervisor', pinActual, ahora);
  // `guardarPin` opens its own transaction inside this one, so `transaccion` has to allow nesting.
  return transaccion(db, () => ({ ok: true, ...guardarPin(db, 'supervisor', pin) }));
}

export async function ponerPin(
  db: Base,
  tipo: unknown,
  pin: unknown,
  pinSupervisor: unknown,
  ahora = Date.now(),
): Promise<EstadoSupervisores> {
  const secundario = exigirSecundario(tipo);
  // Without this, `exigirPin` would pass for lack of a supervisor PIN and anybody could set the
  // others.
  if (!tienePin(db, 'supervisor'))
    throw fallo('Primero pon el PIN de supervisor: con él se cambian los demás', 409, 'SUPERVISOR_REQUERIDO');
  await exigirPin(db, 'supervisor', pinSupervisor, ahora);
  exigirPinNuevo(pin);
  return guardarPin(db, secundario, pin);
}

/**
 * The supervisor PIN cannot be removed this way, as `exigirSecundario` refuses it. Once removed, a
 * kind asks for nothing in `exigirPin`.
 */
export async function quitarPin(
  db: Base,
  tipo: unknown,
  pinSupervisor: unknown,
  ahora = Date.now(),
): Promise<EstadoSupervisores> {
  const secundario = exigirSecundario(tipo);
  await exigirPin(db, 'supervisor', pinSupervisor, ahora);
  return guardarPin(db, secundario, null);
}

/**
 * A bad order is answered, not thrown; `motivo` comes only with `invalido`.
 */
interface ResultadoDeOrden {
  resultado: 'aplicado' | 'repetido' | 'caducado' | 'invalido';
  motivo?: string;
}

/** A forgotten supervisor PIN is replaced from the central server; a repeated order changes nothing. */
export function restablecerDesdeMaster(db: Base, orden: unknown, ahora = Date.now()): ResultadoDeOrden {
  const { id, pin, expira } = (orden ?? {}) as { id?: unknown; pin?: unknown; expira?: unknown };
  const invalido = (motivo: string): ResultadoDeOrden => ({ resultado: 'invalido', motivo });
  if (typeof id !== 'string' || !id || id.length > 40) return invalido('id no válido');
  const aplicados = reseteosAplicados(db);
  // Looked at before the expiry, so an applied order that is sent again later answers `repetido`
  // and not `caducado`.
  if (aplicados.includes(id)) return { resultado: 'repetido' };
  if (!validarPin(pin)) return invalido('el PIN debe tener 4 cifras');
  // An order without `expira` does not expire.
  if (expira !== undefined && expira !== null) {
    const fin = Date.parse(String(expira));
    if (Number.isNaN(fin)) return invalido('expira no es una fecha válida');
    if (fin < ahora) return { resultado: 'caducado' };
  }
  // The PIN and the order's id are stored together: if only the PIN were kept, a repeat of the
  // order would set it again over a later change.
  return transaccion(db, () => {
    guardarPin(db, 'supervisor', pin);
    guardar(db, {
      restablecido_en: new Date(ahora).toISOString(),
      reseteos_aplicados: JSON.stringify([...aplicados, id].slice(-MAX_APLICADOS)),
    });
    return { resultado: 'aplicado' };
  });
}

function reseteosAplicados(db: Base): unknown[] {
  const ids = leerJson(leer(db, 'reseteos_aplicados'));
  return Array.isArray(ids) ? ids : [];
}

function exigirSecundario(tipo: unknown): TipoPin {
  if (tipo !== 'invitaciones' && tipo !== 'facturas')
    throw fallo('Tipo de PIN no válido (invitaciones o facturas)', 400);
  return tipo;
}

function exigirPinNuevo(pin: unknown): void {
  if (!validarPin(pin)) throw fallo('El PIN debe tener exactamente 4 cifras', 400);
}

/**
 * A count held in memory wins over the stored one, which is out of date while the disk cannot be
 * written. Missing keys count as 0.
 */
const leerIntentos = (db: Base, tipo: TipoPin): Intentos =>
  intentosSinAnotar.de(db).get(tipo) ?? {
    fallos: Number(leer(db, `fallos_${tipo}`) ?? 0),
    bloqueo: Number(leer(db, `bloqueo_${tipo}`) ?? 0),
  };

const anotar = (db: Base, tipo: TipoPin, intentos: Intentos): void =>
  intentosSinAnotar.guardar(db, tipo, intentos, () =>
    guardar(db, { [`fallos_${tipo}`]: intentos.fallos, [`bloqueo_${tipo}`]: intentos.bloqueo }),
  );

/**
 * Both figures round up: 60,500 ms gives 61 seconds and a message of 2 minutes.
 */
function bloqueado(tipo: TipoPin, ms: number): Error {
  const segundos = Math.max(1, Math.ceil(ms / 1000));
  const mensaje = `Demasiados intentos. Espera ${Math.ceil(segundos / 60)} min.`;
  return fallo(mensaje, 429, 'PIN_BLOQUEADO', { pin: tipo, segundos });
}

/** Null leaves that kind without a PIN. */
function guardarPin(db: Base, tipo: TipoPin, pin: unknown): EstadoSupervisores {
  // Hashed before the transaction opens, as the derivation blocks for a while. The PIN becomes
  // text here just as in `verificarSecreto`, so 1234 and '1234' are the same.
  const hash = pin === null ? null : hashSecreto(String(pin));
  return transaccion(db, () => {
    // A count left in memory would hide the zeros stored next, and the new PIN would inherit the
    // old lock.
    intentosSinAnotar.de(db).delete(tipo);
    guardar(db, { [`pin_${tipo}`]: hash, [`fallos_${tipo}`]: 0, [`bloqueo_${tipo}`]: 0 });
    return estado(db);
  });
}

/**
 * A missing key and a stored null read the same: not set.
 */
const leer = (db: Base, clave: string): string | null =>
  db.sql.get<{ valor: string | null }>`SELECT valor FROM supervisor_ajustes WHERE clave = ${clave}`?.valor ??
  null;

/** One statement for all the keys: a count and its lock are never stored one without the other. */
function guardar(db: Base, valores: Record<string, string | number | null>): void {
  // `json_each` turns the object into one row per key. `WHERE true` is needed because SQLite would
  // otherwise take the `ON` of `ON CONFLICT` for a join condition. Numbers are stored as text,
  // which `leerIntentos` converts back, and null stays null.
  db.sql.run`INSERT INTO supervisor_ajustes (clave, valor)
    SELECT key, CAST(value AS TEXT) FROM json_each(${JSON.stringify(valores)}) WHERE true
    ON CONFLICT (clave) DO UPDATE SET valor = excluded.valor, updated_at = datetime('now')`;
}
