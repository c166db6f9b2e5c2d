/*
 * Checks the two parts of a record that must match to the character: the chained fingerprint,
 * against known values, and the issue date with its time stamp, under several time zones.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { fechasDe } from './contenidoRegistro.ts';
import { calcularHuellaAlta } from './HashEngine.ts';

afterEach(() => void vi.unstubAllEnvs());

// The second invoice is hashed with the first one's fingerprint, so the link between records is
// tested too.
test("the fingerprints are the agency's published ones", () => {
  const factura = (numSerieFactura: string, segundo: number) =>
    ({
      nifEmisor: '89890001K',
      numSerieFactura,
      fechaExpedicion: '01-01-2024',
      tipoFactura: 'F1',
      cuotaTotal: '12.35',
      importeTotal: '123.45',
      fechaHoraHusoGenRegistro: `2024-01-01T19:20:${segundo}+01:00`,
    }) as const;
  const primera = calcularHuellaAlta(factura('12345678/G33', 30));
  expect(primera).toBe('3C464DAF61ACB827C65FDA19F352A4E3BDC2C640E9E9FC4CC058073F38F12F60');
  expect(calcularHuellaAlta(factura('12345679/G34', 35), primera)).toBe(
    'F7B94CFD8924EDFF273501B01EE5153E4CE8F259766F88CF6ACB8935802A2B97',
  );
});

// Both results follow the local clock: 01:00 UTC less 3:30 is 21:30 of the day before, so St
// John's issues on the 8th.
test.each([
  ['Europe/Madrid', '2026-12-31T23:30:05Z', '01-01-2027', '2027-01-01T00:30:05+01:00'],
  ['Europe/Madrid', '2026-07-01T10:00:00Z', '01-07-2026', '2026-07-01T12:00:00+02:00'],
  ['Atlantic/Canary', '2026-01-09T10:00:00Z', '09-01-2026', '2026-01-09T10:00:00+00:00'],
  ['America/St_Johns', '2026-01-09T01:00:00Z', '08-01-2026', '2026-01-08T21:30:00-03:30'],
])('in %s, %s is issued on %s', (zona, instante, fechaExpedicion, fechaHoraHusoGenRegistro) => {
  // The zone has to be set before `fechasDe` reads the local time.
  vi.stubEnv('TZ', zona);
  expect(fechasDe(new Date(instante))).toEqual({ fechaExpedicion, fechaHoraHusoGenRegistro });
});
