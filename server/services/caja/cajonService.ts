// The cash drawer hangs on a ticket printer. Every opening is logged, also when the printer failed: the drawer
// is then opened with its key.
import {
  type AperturaCajon,
  type AperturaHecha,
  type MovimientoCaja,
  type ResultadoCajon,
  SIN_IMPRESORA_DE_CAJON,
  TIPOS_APERTURA,
  type TipoApertura,
} from '../../../comun/tipos/caja.ts';
import { PRINCIPAL } from '../../../comun/tipos/equipo.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { textoEscrito } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';
import type { ServidorIo } from '../../utils/io.ts';
import { proximaConexion } from '../equipos/equiposConectados.ts';
import { cajaDe, cajaElegida } from '../equipos/equiposService.ts';
import { destinoDeTickets, imprimirEn } from '../impresion/destinoImpresion.ts';
import { equipoActual, usuarioActual } from '../personal/usuarioContexto.ts';
import { paraCaja } from '../stock/proveedoresService.ts';
import { guardar as guardarMotivo } from './cajaMotivosService.ts';
import {
  crearMovimiento,
  type DatosMovimiento,
  exigirImporte,
  indicado,
  MAX_QUIEN,
} from './movimientosCaja.ts';
import { trasCierre } from './relojAtrasado.ts';

/** ESC p 0 25 250: connector pin 2, on for 50 ms. It is sent alone: nothing is printed. */
export const PULSO_CAJON = Buffer.from([0x1b, 0x70, 0x00, 0x19, 0xfa]);
/**
 * A reason typed by hand that is longer is refused; one built from a movement is cut to fit.
 */
const MAX_MOTIVO = 120;
const MAX_ERROR = 300;
/**
 * How long a cash payment waits by default for its terminal to come back.
 */
const ESPERA_MS = 15_000;

/** What a screen is told when not even the opening could be recorded. */
export const CAJON_SIN_ABRIR: ResultadoCajon = { abierto: false, error: 'No se pudo abrir el cajón' };

type Canal = ServidorIo | null | undefined;

type Destinatario = Pick<DatosMovimiento, 'repartidorId' | 'proveedorId' | 'proveedorNombre'>;

/**
 * Most fields are `unknown` because they arrive as they were sent: `validarApertura` checks the
 * type, reason, amount and person before they are used.
 */
interface DatosApertura extends Destinatario {
  tipo?: unknown;
  motivo?: unknown;
  importe?: unknown;
  quien?: unknown;
  caja?: unknown;
  equipo?: string | null;
  io?: Canal;
  guardarMotivo?: boolean;
}

/** By hand, with its reason. Nothing opens for a movement that would then be refused. */
export async function abrirCajon(db: Base, datos: DatosApertura): Promise<AperturaHecha> {
  const { tipo, motivo, importe, quien } = validarApertura(datos);
  const equipo = equipoQueAbre(datos.equipo);
  // Without a chosen till, the opening counts for the till that the terminal belongs to.
  const caja = datos.caja ? cajaElegida(db, datos.caja) : cajaDe(db, equipo);
  // Done before the pulse, because `crearMovimiento` only runs once the drawer may already be
  // open.
  if (tipo !== 'sin_movimiento') comprobarDestinatario(db, datos);
  // Kept out of the transaction, which would otherwise stay open while the printer answers. A
  // printer that fails gives `abierto` 0 and a text instead of throwing, so the opening is still
  // recorded below.
  const { abierto, error } = await abrirFisicamente(db, datos.io, equipo);
  // The remembered reason, the movement and the log entry are saved together or not at all.
  return transaccion(db, () => {
    if (tipo === 'sin_movimiento' && datos.guardarMotivo) guardarMotivo(db, tipo, motivo);
    // `datos` is spread first so that the checked values after it replace the raw ones of the same
    // name.
    const movimiento =
      tipo === 'sin_movimiento'
        ? null
        : crearMovimiento(db, {
            ...datos,
            tipo,
            concepto: motivo,
            importe,
            origen: 'cajon',
            usuarioNombre: quien,
            caja,
            equipo,
          });
    const apertura = anotar(db, {
      motivo,
      tipo,
      importe,
      movimiento_id: movimiento?.id ?? null,
      abierto,
      error,
      usuario_nombre: quien,
      origen: 'manual',
      pedido_id: null,
      caja,
      equipo,
    });
    return { apertura, movimiento, abierto: abierto === 1, error };
  });
}

/**
 * On a cash payment, without asking anything. The payment stands whatever happens here. One that waited out a cut
 * arrives before its terminal's live channel, which is given `esperaMs` to come back.
 */
export async function abrirPorCobro(
  db: Base,
  datos: { pedidoId: number; importe: number; equipo?: string | null; io?: Canal; esperaMs?: number },
): Promise<AperturaCajon | null> {
  try {
    const equipo = equipoQueAbre(datos.equipo);
    // The limit is a fixed moment and not a duration, so the retries share one wait instead of
    // starting it again.
    const resultado = await abrirAlVolver(db, datos.io, equipo, Date.now() + (datos.esperaMs ?? ESPERA_MS));
    const numero = db.sql.get<{ numero_dia: number | null }>`SELECT numero_dia FROM pedidos
      WHERE id = ${datos.pedidoId}`?.numero_dia;
    // The amount is only informative here, as no movement is created: anything that is not a
    // number becomes 0, a negative one too, and decimals are rounded to whole cents. `resultado`
    // also brings `mudo`, which `anotar` ignores because it names its columns one by one.
    return anotar(db, {
      motivo: `Cobro pedido #${numero ?? datos.pedidoId}`,
      tipo: 'sin_movimiento',
      importe: Math.max(0, Math.round(Number(datos.importe) || 0)),
      movimiento_id: null,
      ...resultado,
      usuario_nombre: usuarioActual()?.nombre ?? null,
      origen: 'cobro',
      pedido_id: datos.pedidoId,
      caja: cajaDe(db, equipo),
      equipo,
    });
  } catch (error) {
    // A printer that fails does not end up here, as it comes back as a result and is logged as an
    // opening; this is for errors such as a failed write. The caller gets null and no exception.
    console.error('[cajon] no se pudo registrar la apertura por cobro:', (error as Error).message);
    return null;
  }
}

/** To put the money of a movement in or take it out: in the drawer of the till that counts it. */
export async function abrirPorMovimiento(
  db: Base,
  { movimiento, equipo, io }: { movimiento: MovimientoCaja; equipo?: string | null; io?: Canal },
): Promise<AperturaCajon | null> {
  try {
    const quienAnota = equipoQueAbre(equipo);
    // When the terminal that notes the movement belongs to another till, the pulse goes to the
    // movement's own till, whose identifier then serves as the terminal. That same terminal is the
    // one logged.
    const deSuCaja = movimiento.caja === cajaDe(db, quienAnota) ? quienAnota : movimiento.caja;
    const resultado = await abrirFisicamente(db, io, deSuCaja);
    const { concepto, repartidor_nombre: repartidor } = movimiento;
    return anotar(db, {
      motivo: (repartidor ? `${concepto}: ${repartidor}` : concepto).slice(0, MAX_MOTIVO),
      tipo: movimiento.tipo,
      importe: movimiento.importe,
      movimiento_id: movimiento.id,
      ...resultado,
      usuario_nombre: movimiento.usuario_nombre,
      origen: 'movimiento',
      pedido_id: null,
      caja: movimiento.caja,
      equipo: deSuCaja,
    });
  } catch (error) {
    console.error(
      '[cajon] no se pudo abrir o registrar la apertura de un movimiento:',
      (error as Error).message,
    );
    return null;
  }
}

function validarApertura(datos: DatosApertura): {
  tipo: TipoApertura;
  motivo: string;
  importe: number;
  quien: string;
} {
  // The cast checks nothing; the `includes` below is what makes the type true.
  const tipo = datos.tipo as TipoApertura;
  if (!TIPOS_APERTURA.includes(tipo)) {
    throw fallo('Indica si es una entrada de efectivo, una salida o solo abrir el cajón', 400);
  }
  const quien = textoEscrito(datos.quien);
  if (!quien) throw fallo('Indica quién abre el cajón', 400);
  if (quien.length > MAX_QUIEN) {
    throw fallo(`El nombre de quien abre admite hasta ${MAX_QUIEN} caracteres`, 400);
  }
  const motivo = textoEscrito(datos.motivo);
  if (!motivo) throw fallo('Indica el motivo por el que abres el cajón', 400);
  if (motivo.length > MAX_MOTIVO) throw fallo(`El motivo admite hasta ${MAX_MOTIVO} caracteres`, 400);
  // An opening without money has amount 0 whatever was typed, so a stray amount neither fails nor
  // gets recorded.
  return { tipo, motivo, quien, importe: tipo === 'sin_movimiento' ? 0 : exigirImporte(datos.importe, tipo) };
}

/**
 * `||` so that an empty identifier also falls through to the terminal of the current request, and
 * then to the principal.
 */
const equipoQueAbre = (equipo: string | null | undefined): string => equipo || equipoActual() || PRINCIPAL;

function comprobarDestinatario(db: Base, datos: Destinatario): void {
  // Runs even when a courier was given, so its own checks apply in both cases; the result is
  // needed at the end to refuse having both.
  const proveedor = paraCaja(db, datos, { soloComprobar: true });
  if (!indicado(datos.repartidorId)) return;
  if (!db.sql.get`SELECT 1 FROM repartidores WHERE id = ${Number(datos.repartidorId)} AND activo = 1`) {
    throw fallo('El repartidor elegido no existe o está de baja', 400);
  }
  if (proveedor) throw fallo('Elige un proveedor o un repartidor, no los dos', 400);
}

/**
 * `mudo` separates a terminal that could not be reached, which is worth another try, from a
 * printer that answered with an error, which is not.
 */
interface Pulso extends Pick<AperturaCajon, 'abierto' | 'error'> {
  /** The terminal of that printer did not answer at all. */
  mudo: boolean;
}

/** Tries again on each new connection of the terminal: the one that the principal still holds may be dead. */
async function abrirAlVolver(db: Base, io: Canal, equipo: string, hasta: number): Promise<Pulso> {
  // Started but not awaited, so that waiting for a new connection can run alongside it.
  const pulso = abrirFisicamente(db, io, equipo);
  // Without a channel or a remote printer there is no connection to wait for, and the first result
  // is final.
  if (!io || !destinoDeTickets(db, io, equipo).destino.remoto) return pulso;
  const vuelve = proximaConexion(io, equipo, hasta - Date.now()).then((conexion) => conexion !== null);
  // A connection that arrives while the pulse is still pending wins the race and triggers a retry.
  // If the pulse ends first, a clear answer gives false and stops, while a silent terminal goes on
  // waiting for `vuelve` until the limit.
  const otraVez = await Promise.race([vuelve, pulso.then(({ mudo }) => mudo && vuelve)]);
  // The retry keeps the same `hasta`. When the time runs out, the failed first pulse is what gets
  // logged.
  return otraVez ? abrirAlVolver(db, io, equipo, hasta) : pulso;
}

async function abrirFisicamente(db: Base, io: Canal, equipo: string): Promise<Pulso> {
  try {
    const { destino, nombre } = destinoDeTickets(db, io, equipo);
    if (!nombre) {
      // Caught just below, so a missing printer becomes the error text of a logged opening, with
      // `mudo` false and no retry.
      throw fallo(SIN_IMPRESORA_DE_CAJON, 409);
    }
    await imprimirEn(destino, nombre, PULSO_CAJON);
    return { abierto: 1, error: null, mudo: false };
  } catch (error) {
    const { message, status } = error as Error & { status?: number };
    // Only 503 and 504 count as no answer; any other failure, such as the 409 above, is final. The
    // text is cut to `MAX_ERROR` characters before it is logged.
    return { abierto: 0, error: message.slice(0, MAX_ERROR), mudo: status === 503 || status === 504 };
  }
}

/**
 * Whether the opening falls after a close-out is worked out per till when the row is written, so
 * callers do not pass it. `RETURNING *` gives back the full row, with the columns that the caller
 * left out.
 */
const anotar = (db: Base, a: Omit<AperturaCajon, 'id' | 'cierre_id' | 'created_at'>): AperturaCajon =>
  db.sql.get<AperturaCajon>`INSERT INTO cajon_aperturas (motivo, tipo, importe, movimiento_id, abierto, error,
      usuario_nombre, origen, pedido_id, caja, equipo, tras_cierre)
    VALUES (${a.motivo}, ${a.tipo}, ${a.importe}, ${a.movimiento_id}, ${a.abierto}, ${a.error},
      ${a.usuario_nombre}, ${a.origen}, ${a.pedido_id}, ${a.caja}, ${a.equipo}, ${trasCierre(db, a.caja)}) RETURNING *` as AperturaCajon;
