// Displays on the local network: each pairs once, by a short-lived code, with one till.
import { randomBytes, randomInt } from 'node:crypto';
import type {
  AjustesDePantalla,
  CodigoDePantalla,
  PantallaEmparejada,
} from '../../../comun/tipos/pantallaCliente.ts';
import type { Base } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { fechaDeUtc, textoUtc } from '../../utils/fechas.ts';
import type { Registro } from '../../utils/json.ts';
import { quedanDe, type Reloj } from '../../utils/reloj.ts';
import { anotarSiCabe } from '../../utils/segundoPlano.ts';
import { listarEquipos } from '../equipos/equiposService.ts';
import { hashToken } from '../equipos/terminalesService.ts';
import { textoHasta } from './valores.ts';

/**
 * Keeps pending codes, failed attempts and blocks in memory, so a restart forgets them, while
 * paired displays live in the database. A till's code is exchanged once for a random token, and
 * that token identifies the display from then on. Expired entries are cleared at the start of
 * creating or using a code, with no timer, so the later steps can take whatever is still in the
 * maps as current.
 */
const MINUTO_MS = 60_000;
const MINUTOS_DE_CODIGO = 10;
const MAX_FALLOS = 5;
const MEMORIA_DE_FALLOS_MS = 10 * MINUTO_MS;

export function crearEmparejamiento(db: Base, reloj: Reloj) {
  const codigos = new Map<string, { caja: string; nombre: string; hasta: number }>();
  // Requests without a known address share the null key, and so share one block.
  const bloqueos = new Map<string | null, { hasta: number }>();
  let fallos: { ip: string | null; hasta: number }[] = [];

  function crearCodigo(datos: Registro): CodigoDePantalla {
    const caja = cajasConPantalla(db).find(({ id }) => id === datos.caja)?.id;
    if (!caja) throw fallo('Esa caja no existe', 404);
    olvidarLoCaducado();
    let codigo: string;
    // Leading zeros are kept, so 42 becomes '000042'. A code still pending is drawn again, since
    // reusing it would overwrite the other display's pairing.
    do codigo = String(randomInt(1_000_000)).padStart(6, '0');
    while (codigos.has(codigo));
    const hasta = reloj.ahora() + MINUTOS_DE_CODIGO * MINUTO_MS;
    codigos.set(codigo, { caja, nombre: textoHasta(datos.nombre, 60) || 'Pantalla', hasta });
    return { codigo, caja, caduca: new Date(hasta).toISOString(), minutos: MINUTOS_DE_CODIGO };
  }

  // The block is checked before the code, so even a correct code is refused while it lasts. An
  // expired code has just been deleted and fails exactly like an unknown one.
  function emparejar(escrito: unknown, ip: string | null): { token: string } {
    olvidarLoCaducado();
    if (bloqueos.has(ip)) throw fallo('Demasiados intentos. Espera un minuto.', 429, 'DEMASIADOS_INTENTOS');
    // Spaces are dropped so that '123 456' matches '123456'.
    const codigo = textoHasta(escrito, 20).replaceAll(' ', '');
    const pendiente = codigos.get(codigo);
    if (!pendiente) {
      apuntarFallo(ip);
      throw fallo('Código incorrecto o caducado.', 400, 'CODIGO_INVALIDO');
    }
    // The table gets only the hash; the token itself leaves here once and cannot be read back
    // later.
    const token = `pnt_${randomBytes(32).toString('base64url')}`;
    db.sql.run`INSERT INTO pantallas_cliente (nombre, caja, token_hash)
      VALUES (${pendiente.nombre}, ${pendiente.caja}, ${hashToken(token)})`;
    // Deleted after the insert, so a failed insert leaves the code usable.
    codigos.delete(codigo);
    return { token };
  }

  // Counts this address's failures as the total minus those of others: with 7 noted and 2 from
  // elsewhere, 5 reaches the limit and blocks it for a minute. Its failures are then erased, so it
  // starts from zero after the block.
  function apuntarFallo(ip: string | null): void {
    fallos.push({ ip, hasta: reloj.ahora() + MEMORIA_DE_FALLOS_MS });
    const ajenos = fallos.filter((otro) => otro.ip !== ip);
    if (fallos.length - ajenos.length < MAX_FALLOS) return;
    fallos = ajenos;
    bloqueos.set(ip, { hasta: reloj.ahora() + MINUTO_MS });
  }

  function olvidarLoCaducado(): void {
    const ahora = reloj.ahora();
    for (const [codigo, { hasta }] of codigos) if (hasta <= ahora) codigos.delete(codigo);
    for (const [ip, { hasta }] of bloqueos) if (!quedanDe(MINUTO_MS, hasta, ahora)) bloqueos.delete(ip);
    fallos = fallos.filter(({ hasta }) => hasta > ahora);
  }

  /** The display that holds this token; it is noted as seen, at most once a minute. */
  function reconocer(token: string, ip: string | null): PantallaEmparejada | undefined {
    const fila = db.sql
      .get<PantallaEmparejada>`SELECT * FROM pantallas_cliente WHERE token_hash = ${hashToken(token)}`;
    // A display never seen counts as seen at time 0, so its first question is noted.
    const vista = fila?.ultimo_visto ? fechaDeUtc(fila.ultimo_visto).getTime() : 0;
    if (fila && reloj.ahora() - vista >= MINUTO_MS) {
      anotarSiCabe(
        () => db.sql
          .run`UPDATE pantallas_cliente SET ultimo_visto = ${textoUtc(new Date(reloj.ahora()))}, ultima_ip = ${ip}
          WHERE id = ${fila.id}`,
      );
    }
    // The row was read before the note, so it carries the previous `ultimo_visto` and `ultima_ip`.
    return fila;
  }

  return { crearCodigo, emparejar, reconocer };
}

/** Every working device, also one whose money is counted in another's till. */
export const cajasConPantalla = (db: Base): AjustesDePantalla['cajas'] =>
  listarEquipos(db)
    .filter(({ estado }) => estado === 'activo')
    .map(({ id, nombre }) => ({ id, nombre }));

/**
 * Columns are named so that `token_hash` stays out of the list.
 */
export const listarPantallas = (db: Base): PantallaEmparejada[] =>
  db.sql
    .all<PantallaEmparejada>`SELECT id, nombre, caja, ultimo_visto, ultima_ip, created_at FROM pantallas_cliente ORDER BY id`;

/**
 * Once the row is gone its token matches nothing, and the display's next question is answered as
 * not paired. Zero changed rows means the id did not exist.
 */
export function olvidarPantalla(db: Base, id: number): void {
  if (!db.sql.run`DELETE FROM pantallas_cliente WHERE id = ${id}`.changes)
    throw fallo('Esa pantalla no existe', 404);
}
