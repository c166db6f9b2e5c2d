/*
 * Tries the clock of users with a PIN, the clock of waiters with a code, the merged list of both
 * and the hours worked. Every test opens its own in-memory database, and its steps share that
 * state, so their order matters. Where time counts, the moment is passed in as an argument built
 * by `hora`, which lets shifts, locks and days go by without waiting.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { CamareroQueFicha } from '../../../comun/tipos/fichaje.ts';
import { openDatabase } from '../../db/connection.ts';
import type { Base } from '../../db/sqlite.ts';
import { crearCamarero, darDeBaja } from './camarerosService.ts';
import {
  ficharConCodigo,
  listaEstados,
  ponerCodigo,
  quitarCodigo,
  sugerirCodigo,
} from './fichajesCamarerosService.ts';
import { cursorMax, fichar, listar, listarDesde } from './fichajesService.ts';
import * as horas from './horasCamareros.ts';
import { iniciarSesion } from './sesionesService.ts';
import { crearPrimerDueno } from './usuariosService.ts';

let db: Base;
beforeEach(() => {
  db = openDatabase(':memory:');
});
afterEach(() => db.close());

/**
 * The calls below repeat this PIN as a literal, so the two must change together.
 */
const duena = { nombre: 'Ana', pin: '1234', password: 'secreta' };

/** Local time of this PC, on a day of March. */
const hora = (dia: number, horas: number, minutos = 0) => new Date(2026, 2, dia, horas, minutos).getTime();

/**
 * A waiter needs both steps to clock in: the row, and then a code for it.
 */
const camarero = (nombre: string, codigo: string) => {
  const { id } = crearCamarero(db, nombre);
  ponerCodigo(db, id, codigo);
  return id;
};

test('the state of a user allows some actions and names them when refusing the others', async () => {
  const { id: usuarioId } = crearPrimerDueno(db, duena);
  // Turns success and refusal alike into one string, so that the steps can be written as a table.
  // Without a time, a step happens on 9 March at 10:00.
  const ana = (tipo: string, ahora = hora(9, 10)) =>
    fichar(db, { usuarioId, pin: '1234', tipo, terminal: 'Barra' }, ahora).then(
      ({ fichaje, estado }) => `${fichaje.id} ${estado.estado}`,
      (error: Error) => error.message,
    );
  // Each row starts from the state that the rows before it left. Refused steps use up no number:
  // the ids run from 0001 to 0004 although four refusals lie among them.
  const pasos = [
    ['salida', 'No se puede fichar «salida»: no has fichado la entrada. Ahora toca entrada.'],
    ['entrada', 'FCH-20260309-0001 trabajando'],
    ['pausa_fin', 'No se puede fichar «fin de pausa»: ya estás trabajando. Ahora toca pausa o salida.'],
    ['pausa_inicio', 'FCH-20260309-0002 pausa'],
    ['entrada', 'No se puede fichar «entrada»: estás en pausa. Ahora toca fin de pausa o salida.'],
    ['comida', 'Elige qué quieres fichar: entrada, pausa, fin de pausa o salida'],
    ['pausa_fin', 'FCH-20260309-0003 trabajando'],
    ['salida', 'FCH-20260309-0004 fuera'],
  ] as const;
  // Awaited one by one, since running them together would lose the order that the states depend
  // on.
  for (const [tipo, esperado] of pasos) expect(await ana(tipo)).toBe(esperado);
  // Half past midnight in the restaurant is still the day before in UTC.
  expect(await ana('entrada', hora(10, 0, 30))).toBe('FCH-20260310-0001 trabajando');

  // The entry at 00:30 on the 10th is stored as 23:30 UTC on the 9th, so the filter for the 9th
  // finds it, while its id carries the local day. The expected text holds where local time is one
  // hour ahead of UTC. Newest come first, and the limit may arrive as text.
  expect(listar(db, { desde: '2026-03-09', hasta: '2026-03-09', limite: '2' })).toMatchObject([
    { tipo: 'entrada', fecha_hora: '2026-03-09T23:30:00Z', terminal: 'Barra', empleado_id: `u${usuarioId}` },
    { tipo: 'salida' },
  ]);
  expect(listar(db, { usuarioId: '99' })).toEqual([]);
});

test('wrong PINs at the clock and at the log-in add to one count', async () => {
  const { id: usuarioId } = crearPrimerDueno(db, duena);
  const alReloj = (pin?: string) => fichar(db, { usuarioId, pin, tipo: 'entrada' });
  // A missing PIN counts as a wrong one: 4 attempts are left after it, 3 after the log-in and 2
  // after the letters.
  await expect(alReloj()).rejects.toMatchObject({ codigo: 'SECRETO_INCORRECTO', intentos_restantes: 4 });
  await expect(iniciarSesion(db, { usuarioId, pin: '9999' })).rejects.toMatchObject({
    intentos_restantes: 3,
  });
  await expect(alReloj('abcd')).rejects.toMatchObject({ intentos_restantes: 2 });
  // Refused attempts leave no clock-in behind.
  expect(listar(db)).toEqual([]);
});

test('the management web reads both kinds of clock-in in one order that never goes back', async () => {
  const { id: usuarioId } = crearPrimerDueno(db, duena);
  camarero('Luis', '0042');
  const ana = (tipo: string) => fichar(db, { usuarioId, pin: '1234', tipo });
  await ana('entrada');
  ficharConCodigo(db, { codigo: '0042', equipo: 't7' });
  await ana('salida');
  // Clock-ins must stay readable, with their employee, after the users are gone.
  db.exec('DELETE FROM usuarios');

  const todos = listarDesde(db, undefined, undefined);
  expect(
    todos.map(({ empleado_id, tipo, terminal, origen }) => [empleado_id, tipo, terminal, origen]),
  ).toEqual([
    [`u${usuarioId}`, 'entrada', undefined, 'pin'],
    ['c1', 'entrada', 't7', 'codigo'],
    [`u${usuarioId}`, 'salida', undefined, 'pin'],
  ]);
  // Reading two rows from 0 and then going on after the second one's `seq` gives the full list,
  // with nothing repeated or skipped.
  expect([...listarDesde(db, 0, 2), ...listarDesde(db, todos[1]?.seq, 2)]).toEqual(todos);
  const cursor = cursorMax(db);
  expect(cursor).toBe(todos[2]?.seq);
  // The cursor must not fall when rows are deleted. If it did, new clock-ins could get numbers
  // that a reader has already passed and would never be fetched. The daily id does start again at
  // 0001, yet the new row still lies beyond the old cursor.
  db.exec('DELETE FROM fichajes; DELETE FROM fichajes_camareros');
  expect(cursorMax(db)).toBe(cursor);
  expect(ficharConCodigo(db, { codigo: '0042' }).fichaje.id).toMatch(/-0001$/);
  expect(listarDesde(db, cursor, 10)).toHaveLength(1);
});

test("a waiter's code is the waiter: in, out, in, until the code is taken away", () => {
  const luis = camarero('Luis', '0042');
  const ana = crearCamarero(db, 'Ana').id;
  expect(() => ponerCodigo(db, ana, '0042')).toThrow(
    'Ese código ya lo usa otro camarero. Elige uno distinto.',
  );
  expect(() => ponerCodigo(db, ana, '42')).toThrow('El código debe tener de 4 a 8 números');
  // The digits themselves must not be in the table, just their hash.
  expect(JSON.stringify(db.sql.all`SELECT * FROM camareros`)).not.toContain('0042');

  // All these clock-ins happen at the same instant, so the latest one is told by its sequence and
  // not by its time.
  const con = (codigo: string, tipo?: string) => ficharConCodigo(db, { codigo, tipo }, hora(9, 10));
  expect(() => con('0042', 'salida')).toThrow('No has fichado la entrada: ahora toca la entrada.');
  // Without a type, the code does whatever comes next: here the entry, after which the exit is
  // due.
  expect(con('0042')).toMatchObject({
    fichaje: { id: 'FCC-20260309-0001', camarero_nombre: 'Luis', tipo: 'entrada', equipo: null },
    estado: { estado: 'dentro', siguiente: 'salida' },
  });
  expect(() => con('0042', 'entrada')).toThrow('Ya has fichado la entrada: ahora toca la salida.');
  expect(() => con('0042', 'comida')).toThrow('El tipo de fichaje debe ser «entrada» o «salida»');
  expect(
    listaEstados(db, hora(9, 11)).map(({ nombre, tiene_codigo, estado }) => [nombre, tiene_codigo, estado]),
  ).toEqual([
    ['Ana', false, 'fuera'],
    ['Luis', true, 'dentro'],
  ]);

  // Removing Luis clears his code, so the same digits stop working, cannot be given back to him
  // and can go to Ana.
  darDeBaja(db, luis);
  expect(db.sql.get`SELECT codigo_hash FROM camareros WHERE id = ${luis}`).toEqual({ codigo_hash: null });
  expect(() => con('0042')).toThrow('Código incorrecto');
  expect(() => ponerCodigo(db, luis, '0042')).toThrow('Ese camarero está dado de baja');
  ponerCodigo(db, ana, '0042');
  expect(con('0042').fichaje.camarero_nombre).toBe('Ana');
  quitarCodigo(db, ana);
  expect(() => con('0042')).toThrow('Código incorrecto');
  expect(sugerirCodigo(db)).toMatch(/^\d{4}$/);
});

test('five wrong codes lock the device that sent them, for a minute', () => {
  camarero('Luis', '0042');
  // Gives the clocked type, or the status followed by the attempts left, or by the seconds to wait
  // once locked.
  const desde = (equipo: string, codigo: string, segundos = 0) => {
    try {
      return ficharConCodigo(db, { codigo, equipo }, hora(9, 10) + segundos * 1000).fichaje.tipo;
    } catch (error) {
      const { status, intentos_restantes, segundos: espera } = error as Record<string, number>;
      return `${status} ${intentos_restantes ?? espera}`;
    }
  };
  // The «1» is too short to be a code, but it counts as a failure like the others. The fifth
  // failure brings the lock instead of a count.
  expect(['1', '9999', '9999', '9999', '9999'].map((codigo) => desde('t1', codigo))).toEqual([
    '401 4',
    '401 3',
    '401 2',
    '401 1',
    '429 60',
  ]);
  // During the lock even the right code is refused on t1, while t2 works. At exactly 60 seconds t1
  // is free again, and it records an exit because Luis came in through t2.
  expect([desde('t1', '0042', 30), desde('t2', '0042', 30), desde('t1', '0042', 60)]).toEqual([
    '429 30',
    'entrada',
    'salida',
  ]);
  // The right code wiped the count, so a new mistake starts again with 4 left.
  expect(desde('t1', '9999', 61)).toBe('401 4');
});

test('hours worked are summed by local days, with open shifts', () => {
  const ana = camarero('Ana', '1111');
  camarero('Ángel', '2222');
  camarero('Luis', '3333');
  const reloj: [string, number][] = [
    ['1111', hora(9, 10)],
    ['2222', hora(9, 12)],
    ['1111', hora(9, 14, 30)],
    ['2222', hora(9, 20)],
    ['1111', hora(10, 9)],
    ['1111', hora(10, 13)],
    ['2222', hora(11, 18)],
  ];
  // No type is given, so the codes alternate between entry and exit for each waiter; the list must
  // stay in order of time.
  for (const [codigo, ahora] of reloj) ficharConCodigo(db, { codigo }, ahora);

  const ahora = hora(11, 20);
  const resumen = (filtro: object) =>
    horas
      .resumen(db, filtro, ahora)
      .camareros.map((c) => [c.nombre, c.turnos, c.minutos, c.en_curso, c.sin_salida]);
  const semana = { desde: '2026-03-09', hasta: '2026-03-11' };
  // Ana worked 270 minutes on the 9th and 240 on the 10th, 510 in all. Ángel has 480 from the 9th
  // and 120 of a shift still open at 20:00, 600 in all. Luis never clocked in and is left out.
  expect(resumen(semana)).toEqual([
    ['Ana', 2, 510, false, 0],
    ['Ángel', 2, 600, true, 0],
  ]);
  // A start without an end covers that single day: 270 + 480 = 750.
  expect(horas.resumen(db, { desde: '2026-03-09' }, ahora).minutos_total).toBe(750);
  const cuantos = (filtro: object) => horas.listar(db, filtro, hora(10, 12)).length;
  // Now is the 10th: no dates means today, with 2 rows. A start alone gives the 4 of the 9th, an
  // end alone everything up to it, 6. The whole range has 7, of which 4 are Ana's.
  expect(
    [{}, { desde: '2026-03-09' }, { hasta: '2026-03-10' }, semana, { ...semana, camareroId: ana }].map(
      cuantos,
    ),
  ).toEqual([2, 4, 6, 7, 4]);
  // A negative limit is raised to 1 and an unreadable one is ignored, but an unreadable waiter
  // matches nobody.
  expect(
    [{ limite: '-3' }, { limite: 'x' }, { camareroId: 'x' }, { desde: '2026-03-12' }].map(cuantos),
  ).toEqual([1, 2, 0, 0]);
  expect(() => cuantos({ desde: 'ayer' })).toThrow('La fecha no es válida (usa AAAA-MM-DD)');
  expect(() => cuantos({ desde: '2026-03-10', hasta: '2026-03-09' })).toThrow(
    '«Hasta» no puede ser antes que «desde»',
  );
});

test('a forgotten exit adds no hours: after twenty of them the next code is an entry', () => {
  const luis = camarero('Luis', '0042');
  const estado = (ahora: number) => {
    const [{ estado, siguiente, desde }] = listaEstados(db, ahora) as [CamareroQueFicha];
    return [estado, siguiente, desde !== null];
  };
  const horasDe = (ahora: number) => {
    const [luis] = horas.resumen(db, { desde: '2026-03-01', hasta: '2026-03-31' }, ahora).camareros;
    return [luis?.minutos, luis?.en_curso, luis?.sin_salida];
  };
  ficharConCodigo(db, { codigo: '0042' }, hora(9, 10));
  // 19 hours after the entry the shift still counts as open, and its minutes are added up to now.
  expect([estado(hora(10, 5)), horasDe(hora(10, 5))]).toEqual([
    ['dentro', 'salida', true],
    [19 * 60, true, 0],
  ]);
  // Three days later the exit counts as forgotten: Luis is out, no start is shown and the shift
  // adds no minutes, just one missing exit.
  expect([estado(hora(12, 10)), horasDe(hora(12, 10))]).toEqual([
    ['fuera', 'entrada', false],
    [0, false, 1],
  ]);

  // Were the old entry still open, this code would be taken as its exit, three days late.
  expect(ficharConCodigo(db, { codigo: '0042' }, hora(12, 10)).fichaje.tipo).toBe('entrada');
  expect(ficharConCodigo(db, { codigo: '0042' }, hora(12, 14)).fichaje.tipo).toBe('salida');
  // The four new hours count, 240 minutes, and the forgotten exit stays on record.
  expect(horasDe(hora(12, 15))).toEqual([240, false, 1]);

  ficharConCodigo(db, { codigo: '0042' }, hora(13, 10));
  darDeBaja(db, luis);
  // A removed waiter can no longer clock out, so the open shift becomes a second missing exit at
  // once, and its two hours are not added.
  expect(horasDe(hora(13, 12))).toEqual([240, false, 2]);
});
