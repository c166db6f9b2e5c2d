// The principal's announcement and the search for it. Real mDNS runs on a port of its own, on loopback alone.
import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { DireccionEnRed } from '../../comun/tipos/puente.ts';
import { parteDe } from '../../server/partes.ts';
import { setConfig } from '../../server/services/config/configService.ts';
import { buscarPrincipalesEnRed, reencontrarPrincipal } from '../../server/services/red/busqueda.ts';
import { type Anuncio, crearMdns, principalesAnunciados } from '../../server/services/red/mdns.ts';
import { interfacesIPv4 } from '../../server/utils/network.ts';
import { abrirRestaurante } from '../elenco/restaurante.ts';
import { abrirCentral } from '../terceros/central.ts';

/**
 * The announcers of these tests run on the searcher's own machine. If its addresses were listed
 * here, their announcements would be left out as its own.
 */
const NADIE = { eq: '', ips: [] };

/** It takes a free UDP port for this test's mDNS, and gives the socket that still holds it. */
async function puertoDeMdns() {
  // Port 0 lets the system choose a free one, which is then read back. The caller closes the
  // socket to use the port, or keeps it open to have the port taken.
  const enchufe = createSocket('udp4');
  await once(enchufe.bind(0), 'listening');
  vi.stubEnv('TAVOL_MDNS_PUERTO', String(enchufe.address().port));
  onTestFinished(() => void vi.unstubAllEnvs());
  return enchufe;
}

test('a principal is announced while terminals can pair with it, and again when its data change', async () => {
  const hechos: string[] = [];
  let enPie = false;
  const mdns = {
    enPie: () => enPie,
    async publicar({ nombre, id }: { nombre: string; id: string }) {
      enPie = true;
      hechos.push(`${nombre} ${id}`);
    },
    async detener() {
      if (enPie) hechos.push('retirado');
      enPie = false;
    },
  };
  const local = await abrirRestaurante({ mdns });
  onTestFinished(local.cerrar);
  const revisar = () => parteDe(local.servidor.app, 'anuncioPrincipal')?.revisar();
  await revisar();
  // Without a link to the central server there is nothing to pair with, so the first look
  // announces nothing.
  expect(hechos).toEqual([]);

  const central = await abrirCentral(local);
  await revisar();
  setConfig(local.db, 'local_nombre', 'Casa Pepa');
  await revisar();
  // The announcement has fallen by itself. The data are unchanged, yet the next look must publish
  // again, which gives the second `Casa Pepa local-1` below.
  enPie = false;
  await revisar();
  central.revocado = true;
  // Here the test does not call `revisar`: the heartbeat that meets the revocation must by itself
  // lead to the withdrawal.
  await central.latido();
  expect(hechos).toEqual(['principal local-1', 'Casa Pepa local-1', 'Casa Pepa local-1', 'retirado']);
});

// An announcement lists the machine's own addresses, so it needs one.
test.runIf(interfacesIPv4().length)('two namesakes with a very long name are both found', async () => {
  // Only the number is wanted, so the socket is closed at once and both announcers can use the
  // port.
  (await puertoDeMdns()).close();
  const datos = { nombre: 'Ñ'.repeat(50), id: 'local-1', version: '1.2.3' };
  const [uno, otro] = [crearMdns(), crearMdns()];
  onTestFinished(async () => void (await Promise.all([uno.detener(), otro.detener()])));
  const esperar = (cuantos: number) =>
    vi.waitFor(async () => {
      // A new searcher is used on each attempt, so nothing heard earlier is counted. The result is
      // sorted by port because answers may come in any order.
      const { principales } = await crearMdns().buscarPrincipales({ propio: NADIE, timeoutMs: 300 });
      expect(principales).toHaveLength(cuantos);
      return principales.toSorted((a, b) => a.puerto - b.puerto);
    }, 30_000);

  await uno.publicar({ ...datos, puerto: 4001, eq: 'aaaa1111' });
  // The first must already be heard before its namesake starts, so that the second is the one that
  // meets a name in use.
  await esperar(1);
  await otro.publicar({ ...datos, puerto: 4002, eq: 'bbbb2222' });
  // The clash takes the second announcement down. It does not rename itself on the spot: the next
  // `publicar` with the same data goes out under a name of its own.
  await vi.waitFor(() => expect(otro.enPie()).toBe(false), 30_000);
  await otro.publicar({ ...datos, puerto: 4002, eq: 'bbbb2222' });
  // A DNS label holds 63 bytes and `Ñ` takes two. `Tavol ` is 6 and 26 letters are 52, so 58 in
  // all; a space and the first four characters of `eq` fill it to exactly 63.
  expect(await esperar(2)).toMatchObject([
    { ...datos, nombre: 'Ñ'.repeat(26), eq: 'aaaa1111' },
    { ...datos, nombre: `${'Ñ'.repeat(26)} bbbb`, eq: 'bbbb2222' },
  ]);
});

test('an mDNS port that another program holds ends nothing', async () => {
  const ocupante = await puertoDeMdns();
  onTestFinished(() => void ocupante.close());
  const mdns = crearMdns();
  // The port is taken, yet this call must not reject. The failure is seen only afterwards, when
  // `enPie` turns false.
  await mdns.publicar({ nombre: 'Bar', puerto: 4000, id: '', version: '', eq: '' });
  await vi.waitFor(() => expect(mdns.enPie()).toBe(false), 30_000);
  await mdns.detener();
  expect(await mdns.buscarPrincipales({ propio: NADIE, timeoutMs: 0 })).toEqual({
    principales: [],
    ignorados: 0,
  });
});

test('announcements are reduced to one address each, without this PC', () => {
  const de = (addresses: string[], txt: object = { alta: '1' }, mas = {}): Anuncio => ({
    name: 'Tavol Bar',
    port: 4000,
    addresses,
    txt,
    ...mas,
  });
  const anuncios = [
    de(['172.20.0.1', '10.0.0.1'], { alta: '1' }, { referer: { address: '10.0.0.1' } }),
    de(['fe80::1', '169.254.1.1', '10.0.0.2'], { alta: '1', id: 'local-1' }),
    de(['10.0.0.2'], { v: '2.0.0' }, { name: 'Tavol Nuevo' }),
    de(['10.0.0.3'], {}),
    de(['169.254.1.1']),
    de(['10.0.0.4'], { alta: '1', eq: 'yo' }),
    de(['10.0.0.5', '10.0.0.99']),
  ];
  expect(principalesAnunciados(anuncios, { eq: 'yo', ips: ['10.0.0.99'] })).toMatchObject({
    principales: [
      { ip: '10.0.0.1', nombre: 'Bar' },
      { ip: '10.0.0.2', nombre: 'Nuevo', id: 'local-1', version: '2.0.0' },
    ],
    ignorados: 1,
  });
});

/** A played network: what each address says of itself, and which of them are heard announcing `local-1`. */
function red(infos: Record<string, object>, anunciadas: string[] = []) {
  const preguntadas: string[] = [];
  const principales = anunciadas.map((ip) => ({
    ip,
    puerto: 4000,
    id: 'local-1',
    nombre: '',
    version: '',
    eq: '',
  }));
  const fetchFn: typeof fetch = async (url) => {
    const { hostname } = new URL(String(url));
    // It is noted before the answer is decided, so addresses where nobody is are recorded too, in
    // the order asked.
    preguntadas.push(hostname);
    if (!infos[hostname]) throw new Error('nadie');
    // What a test gives replaces these defaults, so an empty entry is a principal that takes
    // terminals.
    return Response.json({ principal: true, alta: true, ...infos[hostname] });
  };
  const mdns = { buscarPrincipales: async () => ({ principales, ignorados: 0 }) };
  return {
    fetchFn,
    mdns,
    preguntadas,
    redes: ['10.0.0.7'],
    conocidas: ['10.9.9.9'],
    propio: { eq: 'yo', ips: ['10.0.0.7'] },
  };
}

test('when nobody is heard, every address is asked: the known ones first, and never its own', async () => {
  const busqueda = red({
    '10.0.0.100': { local: 'Bar' },
    '10.0.0.20': {},
    '10.0.0.3': { alta: false },
    '10.0.0.4': { eq: 'yo' },
    '10.0.0.5': { principal: false },
  });
  expect(await buscarPrincipalesEnRed(busqueda)).toMatchObject({
    principales: [{ nombre: '10.0.0.20' }, { nombre: 'Bar', ip: '10.0.0.100', puerto: 4000 }],
    ignorados: 1,
  });
  const { preguntadas } = busqueda;
  expect([preguntadas[0], preguntadas.length, preguntadas.includes('10.0.0.7')]).toEqual([
    '10.9.9.9',
    254,
    false,
  ]);
});

const NUESTRO = { id: 'local-1' };
// After the description come what each address answers, which addresses are heard, and the address
// to move to. `undefined` means that the terminal stays where it is.
test.each([
  ['is still where it was', { '10.0.0.1': NUESTRO, '10.0.0.2': NUESTRO }, ['10.0.0.2'], undefined],
  ['is announced on another network', { '10.5.0.2': NUESTRO }, ['10.5.0.2'], '10.5.0.2'],
  [
    'is announced next to a stranger who copies it',
    { '10.6.6.6': NUESTRO, '10.5.0.2': NUESTRO },
    ['10.6.6.6', '10.5.0.2'],
    '10.5.0.2',
  ],
  [
    'was announced where another restaurant is now',
    { '10.0.0.2': { id: 'otro' }, '10.0.0.9': NUESTRO },
    ['10.0.0.2'],
    '10.0.0.9',
  ],
  ['takes no terminals yet', { '10.0.0.2': { ...NUESTRO, alta: false } }, ['10.0.0.2'], undefined],
])('a lost principal that %s', async (_, infos, anunciadas, ip) => {
  const busqueda = {
    ...red(infos, anunciadas),
    slaveId: 'local-1',
    actual: { ip: '10.0.0.1', puerto: 4000 },
    esElSuyo: async (donde: DireccionEnRed) => donde.ip !== '10.6.6.6',
  };
  expect((await reencontrarPrincipal(busqueda))?.ip).toBe(ip);
});
