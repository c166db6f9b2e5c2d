import { BlockList, isIP, isIPv4 } from 'node:net';
import { networkInterfaces } from 'node:os';

interface InterfazPropia {
  interfaz: string;
  direccion: string;
}

/** This PC's IPv4 addresses, in the system's own order. */
export function interfacesIPv4(): InterfazPropia[] {
  return Object.entries(networkInterfaces()).flatMap(([interfaz, direcciones]) =>
    (direcciones ?? [])
      .filter((d) => d.family === 'IPv4' && !d.internal)
      .map((d) => ({ interfaz, direccion: d.address })),
  );
}

/** Where other devices may find this PC: real adapters, or virtual ones where there is nothing else. */
export function interfacesDeRed(interfaces = interfacesIPv4()): InterfazPropia[] {
  const conRed = interfaces.filter(({ direccion }) => !esAutoasignada(direccion));
  const reales = conRed.filter(({ interfaz }) => !ADAPTADOR_VIRTUAL.test(interfaz));
  return reales.length ? reales : conRed;
}

export const ipsPropias = (): string[] => [
  ...interfacesIPv4().map(({ direccion }) => direccion),
  '127.0.0.1',
];

/** This PC has that address, IPv4 or IPv6. */
export const esDireccionPropia = (ip: string): boolean =>
  ip.startsWith('127.') ||
  Object.values(networkInterfaces()).some((direcciones) =>
    direcciones?.some(({ address }) => address === ip),
  );

/** What identifies this PC on the local network, so that it never pairs with itself. */
export interface EquipoPropio {
  eq: string;
  ips: string[];
}

/** The one that customers and tablets are given: the restaurant's own network comes first. */
export function obtenerIpLocal(interfaces = interfacesIPv4()): string {
  const posibles = interfacesDeRed(interfaces).map(({ direccion }) => direccion);
  return posibles.find(esIpPrivada) ?? posibles[0] ?? '127.0.0.1';
}

const ADAPTADOR_VIRTUAL =
  /virtual|vmware|vmnet|vbox|hyper-v|vethernet|wsl|docker|vpn|t[uú]n+el|tailscale|zerotier|hamachi|wireguard|nordlynx|loopback|bluetooth|^(u?tun|tap|wg|veth|virbr|br-)/i;

/** What an adapter gives itself when nobody else gave it one. */
const esAutoasignada = (ip: string): boolean => ip.startsWith('169.254.');

const listaDeRedes = (redes: readonly string[]): BlockList => {
  const lista = new BlockList();
  for (const red of redes) {
    const [base = '', bits] = red.split('/');
    lista.addSubnet(base, Number(bits), isIPv4(base) ? 'ipv4' : 'ipv6');
  }
  return lista;
};

/** An IPv4 address written as IPv6 is found too. */
const estaEn = (redes: BlockList, ip: string): boolean =>
  isIP(ip) !== 0 && redes.check(ip, isIPv4(ip) ? 'ipv4' : 'ipv6');

const PRIVADAS = ['10.0.0.0/8', '172.16.0.0/12', '192.168.0.0/16'];
const REDES_PRIVADAS = listaDeRedes(PRIVADAS);

export const esIpPrivada = (ip: string): boolean => estaEn(REDES_PRIVADAS, ip);

/** Also loopback, link-local, and what providers and virtual networks share out behind one address. */
const REDES_CERCANAS = listaDeRedes([
  ...PRIVADAS,
  ...['127.0.0.0/8', '169.254.0.0/16', '100.64.0.0/10', '::1/128', 'fe80::/10', 'fc00::/7'],
]);

const redesPropias = (): string[] =>
  Object.values(networkInterfaces()).flatMap(
    (direcciones) => direcciones?.flatMap((d) => d.cidr ?? []) ?? [],
  );

/**
 * One of them may be a stranger's on the internet; so may what is no address. This PC's own networks are the house's,
 * also where the router gives out public addresses.
 */
export function hayIpPublica(ips: readonly string[], leerRedes = redesPropias): boolean {
  const lejanas = ips.filter((ip) => !estaEn(REDES_CERCANAS, ip));
  if (!lejanas.length) return false;
  const propias = listaDeRedes(leerRedes());
  return lejanas.some((ip) => !estaEn(propias, ip));
}

/** Where the other devices of the restaurant find this PC. */
export function ipsLan(interfaces = interfacesIPv4()): string[] {
  const reales = interfaces.filter(({ interfaz }) => !ADAPTADOR_VIRTUAL.test(interfaz));
  return [...new Set(reales.map(({ direccion }) => direccion).filter(esIpPrivada))].slice(0, 5);
}
