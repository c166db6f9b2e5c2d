import { afterEach, expect, test, vi } from 'vitest';
import { openDatabase } from '../../db/connection.ts';
import { periodoPendiente } from './periodosCaja.ts';

afterEach(() => {
  vi.useRealTimers();
});

test('the first period of a till holds its whole first night, also when it is closed after midnight', () => {
  const db = openDatabase(':memory:');
  vi.useFakeTimers({ toFake: ['Date'] });
  const casos: [ahora: string, desde: string][] = [
    ['2026-01-25T10:00:00', '2026-01-24 23:00:00'],
    ['2026-01-25T23:59:00', '2026-01-24 23:00:00'],
    ['2026-01-26T00:30:00', '2026-01-25 05:00:00'],
  ];
  for (const [ahora, desde] of casos) {
    vi.setSystemTime(new Date(ahora));
    expect(periodoPendiente(db, 'principal').desde, ahora).toBe(desde);
  }
  db.close();
});
