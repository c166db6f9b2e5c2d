/*
 * Keeps settings as text rows in `configuracion`, encrypting those saved as secret with the cipher
 * registered for that database. A cipher must be registered before a secret is written or read;
 * plain settings work without one. Reading follows the row's own `cifrado` flag, so callers need
 * not know which settings are secret. `getConfig` turns a failed decryption into null, while
 * `revelarValor` gives the reason, on which the masked list and the secret's state rely.
 */
import type { EntradaConfig, ValorRevelado } from '../../../comun/tipos/ajustes.ts';
import type { Base } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';

/** The per-user encryption that the desktop shell lends; a server without one keeps no secrets. */
export interface Cifrado {
  /**
   * Asked again at each use, so a registered cipher may still count as absent.
   */
  disponible(): boolean;
  cifrar(texto: string): Buffer;
  descifrar(datos: Buffer): string;
}

/**
 * `ilegible` covers both a missing cipher and a value that the present one cannot decrypt.
 */
export type EstadoSecreto = 'guardado' | 'sin_valor' | 'ilegible';

interface Fila {
  clave: string;
  valor: string | null;
  cifrado: number;
}

const MASCARA = '••••••••';
const SIN_CIFRADO = 'El cifrado de claves no está disponible en este equipo.';
const OTRA_INSTALACION =
  'No se pudo leer la clave guardada — seguramente se guardó desde otra instalación o cuenta de Windows distinta a la actual. Vuelve a escribirla y guarda para solucionarlo.';

const cifrados = new WeakMap<Base, Cifrado>();
/**
 * Holds stored ciphertexts, not setting names, so a secret saved anew is tried again.
 */
const legibles = new WeakMap<Base, Set<Fila['valor']>>();

export function usarCifrado(db: Base, cifrado: Cifrado): void {
  cifrados.set(db, cifrado);
}

/** Another base that was written on this PC. */
export function usarElCifradoDe(otra: Base, db: Base): void {
  const cifrado = cifrados.get(db);
  if (cifrado) usarCifrado(otra, cifrado);
}

const cifradoDe = (db: Base): Cifrado | null => {
  const cifrado = cifrados.get(db);
  return cifrado?.disponible() ? cifrado : null;
};

const leerFila = (db: Base, clave: string): Fila | undefined =>
  db.sql.get<Fila>`SELECT clave, valor, cifrado FROM configuracion WHERE clave = ${clave}`;

export function getConfig(db: Base, clave: string): string | null {
  const fila = leerFila(db, clave);
  if (!fila) return null;
  // Plain rows leave here, before any cipher is looked for.
  if (!fila.cifrado) return fila.valor;
  const cifrado = cifradoDe(db);
  if (!cifrado) return null;
  try {
    return cifrado.descifrar(Buffer.from(fila.valor ?? '', 'base64'));
  } catch (error) {
    console.error(
      `[config] no se pudo descifrar "${clave}" (¿otra cuenta/instalación de Windows?):`,
      (error as Error).message,
    );
    return null;
  }
}

/**
 * The flag is rewritten with the value: saving an encrypted setting again without `secret` leaves
 * it plain.
 */
export function setConfig(
  db: Base,
  clave: string,
  valor: string | number | null | undefined,
  { secret = false }: { secret?: boolean } = {},
): void {
  let texto = valor === null || valor === undefined ? '' : String(valor);
  // An empty secret is stored plain with flag 0, so a secret can be cleared even where no cipher
  // is available.
  const secreto = secret && texto !== '';
  if (secreto) {
    const cifrado = cifradoDe(db);
    // Thrown before the insert, so the earlier value stays.
    if (!cifrado) throw fallo(SIN_CIFRADO, 503);
    texto = cifrado.cifrar(texto).toString('base64');
  }
  db.sql.run`INSERT INTO configuracion (clave, valor, cifrado, updated_at)
    VALUES (${clave}, ${texto}, ${secreto ? 1 : 0}, datetime('now'))
    ON CONFLICT (clave) DO UPDATE
    SET valor = excluded.valor, cifrado = excluded.cifrado, updated_at = excluded.updated_at`;
}

export const esSecreto = (db: Base, clave: string): boolean => leerFila(db, clave)?.cifrado === 1;

export function borrarConfig(db: Base, clave: string): void {
  db.sql.run`DELETE FROM configuracion WHERE clave = ${clave}`;
}

/** `ocultas` are masked like secrets, though they are stored plain. */
export function getAllConfig(db: Base, ocultas: readonly string[] = []): EntradaConfig[] {
  return db.sql.all<Fila>`SELECT clave, valor, cifrado FROM configuracion`.map((fila) => ({
    clave: fila.clave,
    cifrado: fila.cifrado === 1,
    valor: fila.cifrado || ocultas.includes(fila.clave) ? MASCARA : fila.valor,
    ...(fila.cifrado && !seDescifra(db, fila) ? { ilegible: true } : {}),
  }));
}

/** Every screen keeps asking for the list, and decrypting is a call to the system: a success is remembered. */
function seDescifra(db: Base, { clave, valor }: Fila): boolean {
  const conocidos = legibles.get(db) ?? new Set();
  // Failures are not remembered: once the cipher becomes available, the next listing finds the
  // value readable.
  if (!conocidos.has(valor) && revelarValor(db, clave).error) return false;
  legibles.set(db, conocidos.add(valor));
  return true;
}

export function revelarValor(db: Base, clave: string): ValorRevelado {
  const fila = leerFila(db, clave);
  // A setting without a row gives an empty value and no error, just like one stored empty.
  if (!fila?.cifrado) return { valor: fila?.valor ?? '' };
  const cifrado = cifradoDe(db);
  if (!cifrado) return { valor: '', error: SIN_CIFRADO };
  try {
    return { valor: cifrado.descifrar(Buffer.from(fila.valor ?? '', 'base64')) };
  } catch {
    return { valor: '', error: OTRA_INSTALACION };
  }
}

export function estadoSecreto(db: Base, clave: string): EstadoSecreto {
  // An empty stored value is settled here without decrypting. Below, a secret that decrypts to
  // empty text also counts as `sin_valor`.
  if (!leerFila(db, clave)?.valor) return 'sin_valor';
  const { valor, error } = revelarValor(db, clave);
  if (error) return 'ilegible';
  return valor ? 'guardado' : 'sin_valor';
}
