/*
 * Checks the business day's edges, its night and the parsing of hours against an in-memory
 * database that both tests share, so each sets the settings it depends on. The expected UTC texts
 * hold where clocks are one hour ahead in winter and two from 29 March 2026, as in mainland Spain.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openDatabase } from '../../db/connection.ts';
import type { Base } from '../../db/sqlite.ts';
import { setConfig } from './configService.ts';
import { esNoche, jornadaDe, limitesDia, limitesJornada, validarHora } from './jornadaService.ts';

let db: Base;
beforeAll(() => {
  db = openDatabase(':memory:');
});
afterAll(() => db.close());

test('the business day ends at its own hour and has a night', () => {
  // Without an offset, the text is read in the process's own time zone.
  const local = (hora: string) => new Date(`2026-01-25T${hora}:00`);
  const casos: [fin: string, noche: string, hora: string, jornada: string, esDeNoche: boolean][] = [
    ['', '', '05:59', '2026-01-24', true],
    ['', '', '06:00', '2026-01-25', false],
    ['', '', '17:00', '2026-01-25', true],
    ['04:30', '20:00', '04:29', '2026-01-24', true],
    ['04:30', '20:00', '19:59', '2026-01-25', false],
    ['00:00', '17:00', '00:00', '2026-01-25', false],
    ['06:00', '06:00', '12:00', '2026-01-25', true],
  ];
  // Empty settings act as 06:00 and 17:00. Night runs past midnight to the day's end, and equal
  // hours make even noon night.
  for (const [fin, noche, hora, jornada, esDeNoche] of casos) {
    setConfig(db, 'jornada_fin', fin);
    setConfig(db, 'jornada_noche', noche);
    expect([jornadaDe(db, local(hora)), esNoche(db, local(hora))], `${fin} ${noche} ${hora}`).toEqual([
      jornada,
      esDeNoche,
    ]);
  }
});

test('bounds and hours refuse what is no date or no hour', () => {
  setConfig(db, 'jornada_fin', '06:00');
  // Clocks go forward that night, so 06:00 is 05:00 UTC at the start but 04:00 at the end: 23
  // hours.
  expect(limitesJornada(db, '2026-03-28')).toEqual({
    inicio: '2026-03-28 05:00:00',
    fin: '2026-03-29 04:00:00',
  });
  expect(limitesDia('2026-03-29')).toEqual({ inicio: '2026-03-28 23:00:00', fin: '2026-03-29 22:00:00' });
  // Well formed, yet no such day exists.
  expect(() => limitesDia('2026-02-30')).toThrow('La fecha no es válida');
  expect(() => limitesDia('2026-1-1')).toThrow('AAAA-MM-DD');
  expect(() => limitesJornada(db, '2026-02-30')).toThrow('AAAA-MM-DD');
  expect(['6:00', '', null].map(validarHora)).toEqual(['06:00', '', '']);
  for (const mala of ['24:00', '6', '06:60', 'pronto'])
    expect(() => validarHora(mala), mala).toThrow('HH:MM');
});
