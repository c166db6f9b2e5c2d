// Pairing a terminal with a one-time code that only the central server knows.
import { colapsar } from '../../../comun/nombres.ts';
import type { Terminal } from '../../../comun/tipos/terminal.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { esRegistro } from '../../utils/json.ts';
import { nombreLocal } from '../config/datosLocal.ts';
import {
  type Conectado,
  detallar,
  type FilaTerminal,
  generarSecreto,
  generarToken,
  hashToken,
  leerTerminal,
  mismoNombre,
  retirarDuplicados,
} from '../equipos/terminalesService.ts';
import type { ClienteMaster } from '../tunel/protocolo/masterCliente.ts';
import type { ResultadoMaster } from '../tunel/protocolo/peticionMaster.ts';

/** A pairing whose answer was lost can be repeated with the same code for this long. */
const MINUTOS_REINTENTO_ALTA = 30;
const MAX_NOMBRE = 40;

/** Absent while this PC is not enrolled. */
type Cliente = Pick<ClienteMaster, 'altaTerminal' | 'comprobarTerminal'> | undefined;

interface Credenciales {
  token: string;
  /** With it the principal proves itself. */
  secreto: string;
}

interface DatosAlta {
  codigo?: unknown;
  nombre?: unknown;
  /** The terminal's machine fingerprint. */
  equipo?: unknown;
  ip?: string | null;
}

interface Alta extends Credenciales {
  terminal: Terminal;
  /** An earlier row of the same PC was used again: it keeps its till. */
  actualizado?: true;
  reintento?: true;
}

export async function altaTerminal(
  db: Base,
  cliente: Cliente,
  datos: DatosAlta,
  { conectado = () => false }: { conectado?: Conectado } = {},
): Promise<Alta> {
  const codigo = exigirCodigo(datos.codigo);
  const nombre = colapsar(datos.nombre).slice(0, MAX_NOMBRE);
  if (!nombre) {
    throw fallo('Ponle un nombre al terminal (p. ej. «Barra» o «Terraza»)', 400, 'NOMBRE_OBLIGATORIO');
  }
  if (!cliente) {
    throw fallo(
      'Este equipo no está conectado con el master: no se pueden dar de alta terminales.',
      503,
      'SIN_MASTER',
    );
  }
  const respuesta = await preguntar(() => cliente.altaTerminal(codigo, nombre));
  if (!respuesta.ok) {
    const perdida = altaPerdida(db, codigo, respuesta);
    if (perdida) return repetirAlta(db, perdida, nombre);
    throw rechazo(respuesta, {
      sinConexion:
        'No hay conexión con el master. Para dar de alta un terminal hace falta conexión; inténtalo de nuevo en un momento.',
      otro: 'El master no ha aceptado el código',
    });
  }
  const terminal = respuesta.json?.terminal;
  const masterId = esRegistro(terminal) ? terminal.id : null;
  return transaccion(db, () =>
    guardarAlta(db, {
      nombre,
      masterId: masterId === null || masterId === undefined ? null : String(masterId),
      altaHash: huellaAlta(codigo),
      equipo: huellaDeEquipo(datos.equipo),
      ip: datos.ip ?? null,
      conectado,
    }),
  );
}

interface CodigoComprobado {
  ok: true;
  valido: boolean;
  reintento?: true;
  expira: string | null;
  terminales: unknown;
  local: string;
}

/** Recognises a code without spending it. */
export async function comprobarCodigo(
  db: Base,
  cliente: Cliente,
  datos: { codigo?: unknown },
): Promise<CodigoComprobado> {
  const codigo = exigirCodigo(datos.codigo);
  if (!cliente) {
    throw fallo(
      'Este equipo no está conectado con el master: no se pueden comprobar códigos de terminal.',
      503,
      'SIN_MASTER',
    );
  }
  const respuesta = await preguntar(() => cliente.comprobarTerminal(codigo));
  const local = nombreLocal(db);
  if (respuesta.ok) {
    const { valido, expira, terminales } = respuesta.json ?? {};
    return {
      ok: true,
      valido: valido !== false,
      expira: typeof expira === 'string' ? expira : null,
      terminales: terminales ?? null,
      local,
    };
  }
  if (altaPerdida(db, codigo, respuesta)) {
    return { ok: true, valido: true, reintento: true, expira: null, terminales: null, local };
  }
  throw rechazo(respuesta, {
    sinConexion: 'No hay conexión con el master. Inténtalo de nuevo en un momento.',
    otro: 'El master no ha reconocido el código',
  });
}

function exigirCodigo(valor: unknown): string {
  const codigo = colapsar(valor)
    .replace(/[\s-]+/g, '')
    .toUpperCase();
  if (!codigo) throw fallo('Escribe el código que te ha dado el master', 400, 'CODIGO_INVALIDO');
  return codigo;
}

/** The code itself is never stored. */
const huellaAlta = (codigo: string): string => hashToken(`terminal-alta:${codigo}`);

const huellaDeEquipo = (equipo: unknown): string | null =>
  typeof equipo === 'string' && /^[0-9a-f]{8,64}$/i.test(equipo) ? equipo.toLowerCase() : null;

// ---- What the central server answered

async function preguntar(llamada: () => Promise<ResultadoMaster>): Promise<ResultadoMaster> {
  try {
    return await llamada();
  } catch (error) {
    throw fallo(`No se pudo hablar con el master: ${(error as Error).message}`, 503, 'SIN_MASTER');
  }
}

const ESTADOS_ERROR_MASTER: Readonly<Record<string, string>> = {
  CODIGO_INVALIDO: 'Ese código no es válido. Comprueba que lo has escrito igual que en el master.',
  CODIGO_CADUCADO: 'Ese código ha caducado (valen 24 horas). Genera uno nuevo en el master.',
  CODIGO_USADO: 'Ese código ya se ha usado. Genera uno nuevo en el master.',
};

function rechazo(
  respuesta: ResultadoMaster,
  { sinConexion, otro }: { sinConexion: string; otro: string },
): Error {
  const { status, error } = respuesta;
  if (status === 429) {
    return fallo(
      'Demasiados códigos incorrectos seguidos. Espera un rato antes de volver a intentarlo.',
      429,
      'RATE_LIMITED',
    );
  }
  if (!status || status >= 500) return fallo(sinConexion, 503, 'SIN_MASTER');
  const codigo = error?.code || 'CODIGO_INVALIDO';
  const conocido = error?.code && ESTADOS_ERROR_MASTER[error.code];
  return fallo(conocido || error?.message || otro, 400, codigo);
}

// ---- The register

/** The terminal that this used code paired, when the answer never reached it. */
function altaPerdida(db: Base, codigo: string, respuesta: ResultadoMaster): FilaTerminal | undefined {
  if (respuesta.error?.code !== 'CODIGO_USADO') return undefined;
  return db.sql.get<FilaTerminal>`SELECT * FROM terminales
    WHERE alta_hash = ${huellaAlta(codigo)} AND estado = 'activo' AND ultimo_visto IS NULL
      AND created_at >= datetime('now', ${`-${MINUTOS_REINTENTO_ALTA} minutes`})`;
}

function repetirAlta(db: Base, { id }: FilaTerminal, nombre: string): Alta {
  const nuevas = generarCredenciales();
  db.sql.run`UPDATE terminales SET token_hash = ${hashToken(nuevas.token)}, secreto = ${nuevas.secreto},
    nombre = ${nombre} WHERE id = ${id}`;
  return { ...nuevas, terminal: terminalDe(db, id), reintento: true };
}

const generarCredenciales = (): Credenciales => ({ token: generarToken(), secreto: generarSecreto() });

interface Nueva {
  nombre: string;
  masterId: string | null;
  altaHash: string;
  equipo: string | null;
  ip: string | null;
  conectado: Conectado;
}

function guardarAlta(db: Base, nueva: Nueva): Alta {
  const { nombre, masterId, altaHash, equipo, conectado } = nueva;
  const anterior = buscarAnterior(db, nueva);
  const conEseId = db.sql.get<{ id: number }>`SELECT id FROM terminales WHERE master_id = ${masterId}`;
  if (conEseId && conEseId.id !== anterior?.id) {
    throw fallo('Ese terminal ya está dado de alta en este local.', 409, 'CODIGO_USADO');
  }
  const nuevas = generarCredenciales();
  const tokenHash = hashToken(nuevas.token);
  if (!anterior) {
    const { lastInsertRowid } = db.sql
      .run`INSERT INTO terminales (master_id, nombre, token_hash, secreto, alta_hash, equipo)
      VALUES (${masterId}, ${nombre}, ${tokenHash}, ${nuevas.secreto}, ${altaHash}, ${equipo})`;
    return { ...nuevas, terminal: terminalDe(db, lastInsertRowid) };
  }
  db.sql.run`UPDATE terminales SET master_id = ${masterId}, nombre = ${nombre}, token_hash = ${tokenHash},
      secreto = ${nuevas.secreto}, secreto_guardado = 0, alta_hash = ${altaHash},
      equipo = ${equipo ?? anterior.equipo}, estado = 'activo', revocado_at = NULL, eliminado_at = NULL,
      ultimo_visto = NULL, created_at = datetime('now')
    WHERE id = ${anterior.id}`;
  retirarDuplicados(db, anterior.id, conectado);
  return { ...nuevas, terminal: terminalDe(db, anterior.id), actualizado: true };
}

/** One PC is one terminal: its till and printer settings hang on the row's id. */
function buscarAnterior(db: Base, { nombre, equipo, ip, conectado }: Nueva): FilaTerminal | undefined {
  const filas = db.sql.all<FilaTerminal>`SELECT * FROM terminales
    ORDER BY estado = 'activo' DESC, ultimo_visto DESC, id DESC`;
  return (
    (equipo ? filas.find((fila) => fila.equipo === equipo) : undefined) ??
    filas.find(
      (fila) =>
        mismoNombre(fila.nombre, nombre) &&
        !(equipo && fila.equipo) &&
        !(ip && fila.ultima_ip && fila.ultima_ip !== ip) &&
        !conectado(fila.id),
    )
  );
}

const terminalDe = (db: Base, id: number): Terminal => detallar(leerTerminal(db, id) as FilaTerminal);
