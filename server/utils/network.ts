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

export const esIpPrivada = (ip: string): boolean => /^(10\.|192\.168\.|172\.(1[6-9]|2\d|3[01])\.)/.test(ip);

/** Where the other devices of the restaurant find this PC. */
export function ipsLan(interfaces = interfacesIPv4()): string[] {
  const reales = interfaces.filter(({ interfaz }) => !ADAPTADOR_VIRTUAL.test(interfaz));
  return [...new Set(reales.map(({ direccion }) => direccion).filter(esIpPrivada))].slice(0, 5);
}
