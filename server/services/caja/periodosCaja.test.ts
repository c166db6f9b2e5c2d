/*
 * Checks where the open period of a till without a close-out starts, for ends before and after
 * midnight, on a fresh in-memory database.
 */
import { expect, test } from 'vitest';
import { openDatabase } from '../../db/connection.ts';
import { textoUtc } from '../../utils/fechas.ts';
import { periodoPendiente } from './periodosCaja.ts';

test('the first period of a till holds its whole first night, also when it is closed after midnight', () => {
  const db = openDatabase(':memory:');
  // Ends are local times, starts UTC: 00:30 on the 26th still belongs to the business day that
  // began on the 25th at 06:00 local, 05:00 UTC.
  const casos: [hasta: string, desde: string][] = [
    ['2026-01-25T10:00:00', '2026-01-24 23:00:00'],
    ['2026-01-25T23:59:00', '2026-01-24 23:00:00'],
    ['2026-01-26T00:30:00', '2026-01-25 05:00:00'],
    ['2026-01-26T05:59:59', '2026-01-25 05:00:00'],
  ];
  for (const [hasta, desde] of casos) {
    expect(periodoPendiente(db, 'principal', textoUtc(new Date(hasta))).desde, hasta).toBe(desde);
  }
  db.close();
});
