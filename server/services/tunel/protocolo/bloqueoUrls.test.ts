import { expect, test } from 'vitest';
import { crearBloqueoUrls, instalarBloqueoVentana } from './bloqueoUrls.ts';

const UTILES = ['Juego.Example', '*.red.example', 'https://yo:clave@video.example:8443/a?b#c', 'año.example'];
const INUTILES = [
  'com',
  '*.com',
  'a*b.example',
  'a b.example',
  '',
  'localhost',
  '192.168.1.5',
  'caja.local',
  5,
];
const bloqueo = crearBloqueoUrls({
  obtenerLista: () => JSON.stringify([...UTILES, ...INUTILES, '203.0.113.9', 'juego.example']),
  obtenerExcepciones: () => ['Master.red.example'],
});

test('the list is reduced to domains, and says which entries are of no use', () => {
  expect(bloqueo.dominios()).toEqual([
    'juego.example',
    'red.example',
    'video.example',
    'xn--ao-zja.example',
    '203.0.113.9',
  ]);
  expect(bloqueo.ignoradas()).toEqual(INUTILES);
});

test.each([
  ['https://juego.example:444/?a=1', true],
  ['wss://a.b.JUEGO.example./', true],
  ['http://red.example/', true],
  ['http://203.0.113.9/', true],
  ['https://otrojuego.example/', false],
  ['https://juego.example.org/', false],
  ['https://master.red.example/', false],
  ['https://sub.master.red.example/', true],
  ['http://192.168.1.5:4000/', false],
  ['ftp://juego.example/', false],
  ['no es una dirección', false],
])('%s is blocked: %s', (url, bloquear) => {
  expect(bloqueo.decidir(url).bloquear).toBe(bloquear);
});

test('the window follows the list at once, logs each domain once, and never breaks over it', () => {
  let obtenerLista = () => '["juego.example"]';
  let cancelar = (_url: string) => false;
  const lineas: unknown[] = [];
  instalarBloqueoVentana(
    (filtro) => {
      cancelar = filtro;
    },
    crearBloqueoUrls({ obtenerLista: () => obtenerLista(), obtenerExcepciones: () => [] }),
    { info: (linea) => lineas.push(linea) },
  );
  const urls = ['https://juego.example/?token=1', 'https://www.juego.example/', 'https://red.example/'];
  expect(urls.map(cancelar)).toEqual([true, true, false]);
  expect(lineas).toEqual(['bloqueado el acceso a juego.example']);
  obtenerLista = () => '["red.example"]';
  expect(urls.map(cancelar)).toEqual([false, false, true]);
  obtenerLista = () => {
    throw new Error('la base no responde');
  };
  expect(urls.map(cancelar)).toEqual([false, false, false]);
});
