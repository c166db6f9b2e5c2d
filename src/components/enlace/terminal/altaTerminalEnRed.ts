// The rules and the wording of the form that pairs this PC as a terminal.
import { esPuerto } from '../../../../comun/direccionDeRed.ts';
import type {
  ComprobacionCodigo,
  DireccionEnRed,
  FalloTerminal,
  ResumenSalida,
} from '../../../../comun/tipos/puente.ts';
import { diaYMes, horaDeServidor } from '../../../utils/fechas.ts';

/** One that was typed by hand has no name. */
export type Principal = DireccionEnRed & { nombre: string; version?: string };

/** An address as it is being typed. */
export type Direccion = Record<'ip' | 'puerto', string>;

/** `r` is null while the principal has not answered. */
export interface Fila {
  principal: Principal;
  r: ComprobacionCodigo | null;
}

export const CAUSAS_SIN_PRINCIPAL = [
  'el PC principal está apagado o tiene Tavol cerrado;',
  'este equipo está en otra red wifi o en otra red local;',
  'un cortafuegos bloquea el anuncio en la red (UDP 5353);',
  'el PC principal no tiene conexión con el master (mientras no la tenga, no se anuncia).',
];

const ES_ESTE_EQUIPO =
  'Esa dirección es la de este mismo equipo: un PC no puede ser terminal de sí mismo. Elige el PC principal de tu local o escribe su IP.';

export const mismoPrincipal = (a: DireccionEnRed, b: DireccionEnRed | null | undefined): boolean =>
  a.ip === b?.ip && a.puerto === b.puerto;

/**
 * Null covers both a principal that has not answered and one that is not in the rows.
 */
export const respuestaDe = (filas: readonly Fila[], principal: Principal | undefined): Fila['r'] =>
  filas.find((fila) => mismoPrincipal(fila.principal, principal))?.r ?? null;

export function principalAMano({ ip, puerto }: Direccion): Principal | { error: string } {
  if (!ip.trim()) return { error: 'Escribe la IP del PC principal (p. ej. 192.168.1.10).' };
  if (!esPuerto(puerto)) return { error: 'El puerto no es válido (normalmente 4000).' };
  return { nombre: '', ip: ip.trim(), puerto: Number(puerto) };
}

/** `local` names one that was typed by hand after the restaurant that answered. */
export function nombreDelPrincipal({ nombre, ip }: Principal, local = ''): string {
  const conocido = nombre.trim() || local.trim();
  return conocido ? `«${conocido}» (${ip})` : ip;
}

const sujeto = (nombre: string): string => `El PC principal ${nombre.startsWith('«') ? '' : 'en '}${nombre}`;

const noConecta = (nombre: string): string =>
  `No se puede conectar con ${nombre}. Comprueba que está encendido, con Tavol abierto y en la misma red wifi.`;

export function textoIgnorados(cuantos: number): string {
  if (cuantos < 1) return '';
  return cuantos === 1
    ? '1 equipo de la red no está dado de alta como PC principal.'
    : `${cuantos} equipos de la red no están dados de alta como PC principal.`;
}

function textoExpira(iso: string | null): string {
  // `new Date(null)` would be a valid date in 1970. NaN makes a missing expiry an invalid date,
  // which the next line turns into an empty text. That check must also stay ahead of
  // `toISOString`, which throws on an invalid date.
  const fecha = new Date(iso ?? Number.NaN);
  if (Number.isNaN(fecha.getTime())) return '';
  return `${diaYMes(fecha)}/${fecha.getFullYear()} ${horaDeServidor(fecha.toISOString())}`;
}

/**
 * Short pieces for one row of the list, without capital or full stop. The full sentences for the
 * summary are in EXPLICACIONES, so a new code may need an entry in both.
 */
const NEGATIVAS: Readonly<Record<string, string>> = {
  CODIGO_INVALIDO: 'no reconoce este código (¿es de otro local?)',
  CODIGO_USADO: 'el código ya se ha usado',
  CODIGO_CADUCADO: 'el código ha caducado',
  SIN_MASTER: 'sin conexión con el servidor',
  SIN_PRINCIPAL: 'no contesta',
  RATE_LIMITED: 'demasiados intentos, espera un poco',
};

export function estadoDeFila(r: Fila['r']): string {
  if (!r) return 'comprobando el código…';
  if (r.ok) return `✔ reconoce el código${r.reintento ? ' (alta pendiente de terminar)' : ''}`;
  // A code missing from the table falls back to the principal's own error text, and an empty one
  // to the general phrase.
  return NEGATIVAS[r.codigo] ?? (r.error || 'no se ha podido comprobar');
}

interface Resumen {
  estado: 'comprobando' | 'reconocido' | 'error';
  mensaje: string;
  /**
   * Present only when `estado` is 'reconocido'.
   */
  elegido?: Principal;
}

export function resumenComprobacion(filas: readonly Fila[]): Resumen {
  const negativas: Negativa[] = [];
  // The first row that recognises the code decides, without waiting for the rest: an invalid
  // answer, a good one and a null give 'reconocido' with the second principal.
  for (const { principal, r } of filas) {
    const nombre = nombreDelPrincipal(principal, r?.local);
    if (r?.ok) {
      const caduca = textoExpira(r.expira);
      // A pending pairing is announced in place of the expiry. Without a readable date `caduca` is
      // empty, and so is the tail.
      const cola = r.reintento
        ? ' El alta anterior no llegó a terminar: se completará sin gastar otro código.'
        : caduca && ` Caduca el ${caduca}.`;
      const mensaje = `Código reconocido por el servidor. El PC principal ${nombre} está conectado.${cola}`;
      return { estado: 'reconocido', mensaje, elegido: principal };
    }
    if (r) negativas.push({ ...r, nombre });
  }
  // Must come before the two returns below: with no rows, 0 < 0 is false and an empty list would
  // be reported as an error.
  if (!filas.length) return { estado: 'comprobando', mensaje: '' };
  // Fewer refusals than rows means that someone has yet to answer. One 'CODIGO_USADO' and one null
  // therefore still read as searching, since the missing answer may be the good one.
  if (negativas.length < filas.length)
    return { estado: 'comprobando', mensaje: 'Buscando PC principales en la red…' };
  return { estado: 'error', mensaje: porQueNo(negativas) };
}

type Negativa = FalloTerminal & { nombre: string };

/** Another restaurant's principal does not know the code, and that must not hide what the right one has said. */
const EXPLICACIONES: readonly (readonly [codigo: string, explicar: (nombre: string) => string])[] = [
  ['CODIGO_USADO', () => 'Ese código ya se ha usado. Pide uno nuevo en el master.'],
  ['CODIGO_CADUCADO', () => 'Ese código ha caducado. Pide uno nuevo en el master.'],
  [
    'RATE_LIMITED',
    () => 'Demasiados códigos incorrectos seguidos. Espera un rato antes de volver a intentarlo.',
  ],
  [
    'SIN_MASTER',
    (nombre) =>
      `${sujeto(nombre)} no tiene conexión con el servidor. Reconéctalo y vuelve a intentarlo. El código no se ha gastado.`,
  ],
  ['ES_ESTE_EQUIPO', () => ES_ESTE_EQUIPO],
  [
    'PRINCIPAL_ANTIGUO',
    (nombre) => `${sujeto(nombre)} tiene una versión de Tavol que no sabe reconocer códigos: actualízalo.`,
  ],
  ['SIN_PRINCIPAL', noConecta],
];

function porQueNo(negativas: readonly Negativa[]): string {
  // This code has no entry in EXPLICACIONES. It is the verdict only when all the principals agree
  // on it; otherwise the other answers explain more.
  if (negativas.every(({ codigo }) => codigo === 'CODIGO_INVALIDO'))
    return 'El servidor no reconoce ese código en ninguno de los PC principales de la red. Comprueba que lo has escrito igual que en el master.';
  // The order of EXPLICACIONES decides, not that of the principals. For CODIGO_INVALIDO,
  // SIN_MASTER and CODIGO_CADUCADO the result is the expired code, because its entry stands before
  // the one for SIN_MASTER. Reordering that list changes what the user is told.
  for (const [codigo, explicar] of EXPLICACIONES) {
    const dada = negativas.find((una) => una.codigo === codigo);
    if (dada) return explicar(dada.nombre);
  }
  return negativas[0]?.error || 'No se ha podido comprobar el código.';
}

export function textoDeConfirmacion(destino: Principal, salida: ResumenSalida | null): string {
  // Any summary brings the warning, even one with 0 sales and 0 clockings; only null leaves it
  // out.
  const aviso = salida
    ? ` OJO: en este PC hay ${salida.ventas} ventas y ${salida.fichajes} fichajes posteriores a la última copia subida (el principal no los tendrá); antes de cambiar se guarda una copia local.`
    : '';
  return `Este PC pasará a trabajar como TERMINAL del PC principal ${nombreDelPrincipal(destino)} (él comprueba el código con el master). Dejará de ser un PC principal: su base de datos de aquí no se borra, pero no se usará, olvidará su conexión con el master y la aplicación se reiniciará.${aviso} ¿Continuar?`;
}

/**
 * Words the failure of the pairing itself with one chosen principal, whereas `porQueNo` sums up
 * the check made with several. The table is built on each call because its texts carry the name
 * and address of that principal.
 */
export function mensajeDeAlta({ codigo, error, local }: FalloTerminal, destino: Principal): string {
  const nombre = nombreDelPrincipal(destino, local);
  // Added only where the code is known to be unspent. SIN_PRINCIPAL goes without it: the
  // connection may have dropped just after the pairing was granted, so that text advises trying
  // again with the same code.
  const intacto = 'El código no se ha gastado.';
  const mensajes: Readonly<Record<string, string>> = {
    SIN_MASTER: `${sujeto(nombre)} no tiene conexión con el master: reconéctalo y vuelve a intentarlo. ${intacto}`,
    SIN_PRINCIPAL: `${noConecta(nombre)} Puedes volver a intentarlo con el mismo código: si el corte fue justo al darte de alta, el principal te da el alta de nuevo sin gastar otro código.`,
    ES_ESTE_EQUIPO,
    PRINCIPAL_SIN_ACTIVAR: `${sujeto(nombre)} no está dado de alta como PC principal (no está activado con el master): actívalo antes o elige otro. ${intacto}`,
    PRINCIPAL_RECHAZADO: `${sujeto(nombre)} ya no es el PC principal de su local (el master ha retirado su conexión): elige el PC principal actual. ${intacto}`,
    NO_ES_PRINCIPAL: `En ${destino.ip}:${destino.puerto} no contesta un PC principal de Tavol. Comprueba la dirección. ${intacto}`,
    CODIGO_INVALIDO: `Ese código no es válido para ${nombre}. Comprueba que lo has escrito igual que en el master y que has elegido el PC principal de TU local (un código de otro local no vale).`,
    CODIGO_USADO: error || 'Ese código ya se ha usado. Genera uno nuevo en el master.',
    CODIGO_CADUCADO: error || 'Ese código ha caducado (valen 24 horas). Genera uno nuevo en el master.',
  };
  return mensajes[codigo] ?? (error || 'No se ha podido dar de alta este terminal.');
}
