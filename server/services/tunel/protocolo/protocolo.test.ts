/*
 * Pins the exact texts exchanged with the central server, where one different character would
 * change a hash or an instant, and the choice of the LAN address.
 */
import { expect, test } from 'vitest';
import { ipsLan, obtenerIpLocal } from '../../../utils/network.ts';
import { aIsoZ, canonico, hashConfig } from './protocolo.ts';

// Arrays keep their order, while keys are sorted as text: "10" comes before "9", and "B" before
// "a".
test.each([
  [{ b: 1, a: { d: [3, 1, 2], c: null } }, '{"a":{"c":null,"d":[3,1,2]},"b":1}'],
  [{ a: 1, 9: [{ z: 0, y: 1e21 }], B: -0, 10: 23.5 }, '{"10":23.5,"9":[{"y":1e+21,"z":0}],"B":0,"a":1}'],
  [{ n: 'Pizzería "Ñ"\n' }, '{"n":"Pizzería \\"Ñ\\"\\n"}'],
])('the canonical text of %j', (valor, texto) => {
  expect(canonico(valor)).toBe(texto);
});

test('the hash is the one that the central server works out', () => {
  // The canonical text of an empty object is `{}`, so this is the digest of those two characters.
  expect(hashConfig({})).toBe('sha256:44136fa355b3678a1146ad16f7e8649e94fb4fc21fe77e8310c060f61caaff8a');
});

// Fractions are cut, not rounded: 40.999 seconds stay 40.
test.each([
  [' 2026-09-23 15:50:40 ', '2026-09-23T15:50:40Z'],
  ['2026-09-23T17:50:40.5+02:00', '2026-09-23T15:50:40Z'],
  [new Date('2026-09-23T15:50:40.999Z'), '2026-09-23T15:50:40Z'],
  ['mesa 4', null],
  ['', null],
  [null, null],
])('the instant %j travels as %j', (fecha, texto) => {
  expect(aIsoZ(fecha)).toBe(texto);
});

test('the heartbeat names only the private addresses of real adapters, and customers are given the first', () => {
  const interfaces = [
    ['Ethernet 2', '169.254.3.3'],
    ['vEthernet (WSL)', '172.20.0.1'],
    ['Ethernet', '192.168.1.10'],
    ['Wi-Fi', '10.0.0.7'],
    ['Wi-Fi', '172.32.0.1'],
    ['Puente', '192.168.1.10'],
  ].map(([interfaz = '', direccion = '']) => ({ interfaz, direccion }));
  expect(ipsLan(interfaces)).toEqual(['192.168.1.10', '10.0.0.7']);
  expect(obtenerIpLocal(interfaces)).toBe('192.168.1.10');
  expect(obtenerIpLocal(interfaces.slice(0, 2))).toBe('172.20.0.1');
  expect(obtenerIpLocal([])).toBe('127.0.0.1');
});
