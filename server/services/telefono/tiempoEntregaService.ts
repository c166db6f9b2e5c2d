// The delivery time that the own voice promises: one of three bands, by the orders of today still under way.
import { pluralizar } from '../../../comun/textos.ts';
import type { TiempoDeEntrega, TramosDeEntrega } from '../../../comun/tipos/ajustes.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import type { Registro } from '../../utils/json.ts';
import { getConfig, setConfig } from '../config/configService.ts';
import { contarEnMarcha } from './cargaDeCocina.ts';

/**
 * Up to 4 orders under way promise 30 minutes, 5 to 9 promise 60, and 10 or more promise 90.
 */
const POR_DEFECTO = { n1: 4, n2: 9, min1: 30, min2: 60, min3: 90 };
const PENDIENTES_MAX = 9999;
const MINUTOS_MIN = 5;
const MINUTOS_MAX = 720;
/**
 * Twelve words are enough for MINUTOS_MAX, since 720 minutes are twelve hours.
 */
const HORAS = 'una dos tres cuatro cinco seis siete ocho nueve diez once doce'.split(' ');

/** A value that is no whole number is NaN here. */
type Tabla = typeof POR_DEFECTO;
type Casilla = keyof Tabla;

const claveDe = (campo: keyof TramosDeEntrega): string => `tiempo_entrega_${campo}`;

/** Ask before inserting the new order, so that it does not count itself. */
export function calcularTiempo(db: Base): TiempoDeEntrega {
  // The settings are reported even when they are unusable, with null for each cell that is no
  // number. Only ahora depends on them being switched on and valid, so callers should take the
  // promise from there.
  const activo = leerActivo(db);
  const tabla = leerTabla(db);
  const valida = !problemaDeTabla(tabla);
  const pendientes = contarEnMarcha(db);
  const minutos = minutosParaPendientes(tabla, pendientes);
  return {
    activo,
    ...porCasilla((casilla) => (Number.isNaN(tabla[casilla]) ? null : tabla[casilla])),
    valida,
    pendientes,
    ahora: activo && valida ? { minutos, texto: textoDeMinutos(minutos) } : null,
  };
}

/** What the body does not name stays; the table that results must be valid as a whole. */
export function guardarAjustes(db: Base, cuerpo: Registro): TiempoDeEntrega {
  // The stored table is the starting point, so a change to one cell can be refused because of
  // another: min1 = 60 alone fails against a min2 of 60.
  const actual = leerTabla(db);
  const tabla = porCasilla((casilla) =>
    cuerpo[casilla] === undefined ? actual[casilla] : numero(cuerpo[casilla]),
  );
  const problema = problemaDeTabla(tabla);
  if (problema) throw fallo(problema, 400);
  // The stored switch counts only when activo is absent. A null or any value but true or «si»
  // turns the promise off.
  const { activo = leerActivo(db) } = cuerpo;
  return transaccion(db, () => {
    setConfig(db, claveDe('activo'), activo === true || activo === 'si' ? 'si' : 'no');
    // All five cells are written, also those the body left out, so defaults become stored values
    // and later changes to POR_DEFECTO no longer reach them.
    for (const [casilla, valor] of Object.entries(tabla)) setConfig(db, claveDe(casilla as Casilla), valor);
    return calcularTiempo(db);
  });
}

/** As it is said aloud: «una hora y media». */
export function textoDeMinutos(minutos: number): string {
  // 120 gives two full hours and no rest, «dos horas»; 90 leaves 30, said as «media»; 45 has no
  // full hour and is said in minutes only.
  const horas = Math.floor(minutos / 60);
  const resto = minutos % 60;
  const sueltos = pluralizar(resto, 'minuto', 'minutos');
  if (!horas) return sueltos;
  const enteras = `${HORAS[horas - 1] ?? horas} ${horas === 1 ? 'hora' : 'horas'}`;
  return resto ? `${enteras} y ${resto === 30 ? 'media' : sueltos}` : enteras;
}

function minutosParaPendientes({ n1, n2, min1, min2, min3 }: Tabla, pendientes: number): number {
  // Both limits belong to the lower band: exactly n1 orders still get min1, and exactly n2 still
  // get min2.
  if (pendientes <= n1) return min1;
  return pendientes <= n2 ? min2 : min3;
}

function problemaDeTabla({ n1, n2, min1, min2, min3 }: Tabla): string | null {
  // Builds a test that is true for a bad value. NaN is no integer, so unreadable cells are caught
  // here too.
  const fuera = (min: number, max: number) => (valor: number) =>
    !Number.isInteger(valor) || valor < min || valor > max;
  const limite = [n1, n2].findIndex(fuera(0, PENDIENTES_MAX));
  if (limite >= 0) {
    return `El ${limite ? 'segundo' : 'primer'} límite de pedidos tiene que ser un número entero de 0 en adelante.`;
  }
  // Compared only after both limits have passed as integers, because a comparison with NaN is
  // false and would let it through.
  if (n2 <= n1) return `El segundo límite (${n2}) tiene que ser mayor que el primero (${n1}).`;
  // findIndex gives -1 for none, so adding 1 makes 0 mean that all are right and otherwise gives
  // the band's number for the message.
  const tramo = [min1, min2, min3].findIndex(fuera(MINUTOS_MIN, MINUTOS_MAX)) + 1;
  if (tramo) {
    return `Los minutos del tramo ${tramo} tienen que ser un número entero entre ${MINUTOS_MIN} y ${MINUTOS_MAX}.`;
  }
  if (min1 < min2 && min2 < min3) return null;
  return 'Los minutos tienen que ir creciendo de un tramo al siguiente (tramo 1 < tramo 2 < tramo 3).';
}

/**
 * Missing or blank counts as on; any stored text other than «si» is off.
 */
const leerActivo = (db: Base): boolean => (getConfig(db, claveDe('activo'))?.trim() || 'si') === 'si';

/**
 * The default stands in only for a missing or blank cell. A stored 0 is kept, being the text «0»,
 * and stored text that is no number becomes NaN and makes the table invalid.
 */
const leerTabla = (db: Base): Tabla =>
  porCasilla((casilla) => numero(getConfig(db, claveDe(casilla))?.trim() || POR_DEFECTO[casilla]));

function numero(valor: unknown): number {
  // Numbers pass unchanged, fractions included, and problemaDeTabla refuses those. Texts must be
  // whole numbers: « 30 » is 30, while «30.5» and an empty text are NaN.
  if (typeof valor === 'number') return valor;
  return typeof valor === 'string' && /^\s*-?\d+\s*$/.test(valor) ? Number(valor) : Number.NaN;
}

const porCasilla = <T>(valor: (casilla: Casilla) => T): Record<Casilla, T> => ({
  n1: valor('n1'),
  n2: valor('n2'),
  min1: valor('min1'),
  min2: valor('min2'),
  min3: valor('min3'),
});
