import { networkInterfaces } from 'node:os';

interface InterfazPropia {
  interfaz: string;
  direccion: string;
}

/** IPv4 addresses that other devices could use, in the system's own order. */
export function interfacesIPv4(): InterfazPropia[] {
  return Object.entries(networkInterfaces()).flatMap(([interfaz, direcciones]) =>
    (direcciones ?? [])
      .filter((d) => d.family === 'IPv4' && !d.internal)
      .map((d) => ({ interfaz, direccion: d.address })),
  );
}

export const ipsPropias = (): string[] => [
  ...interfacesIPv4().map(({ direccion }) => direccion),
  '127.0.0.1',
];

/** What identifies this PC on the local network, so that it never pairs with itself. */
export interface EquipoPropio {
  eq: string;
  ips: string[];
}

export const obtenerIpLocal = (): string => interfacesIPv4()[0]?.direccion ?? '127.0.0.1';

const ADAPTADOR_VIRTUAL =
  /virtual|vmware|vmnet|vbox|hyper-v|vethernet|wsl|docker|vpn|t[uú]n+el|tailscale|zerotier|wireguard|bluetooth|^(tun|tap|wg|veth|virbr|br-)/i;

export const esIpPrivada = (ip: string): boolean => /^(10\.|192\.168\.|172\.(1[6-9]|2\d|3[01])\.)/.test(ip);

/** Where the other devices of the restaurant find this PC. */
export function ipsLan(interfaces = interfacesIPv4()): string[] {
  const reales = interfaces.filter(({ interfaz }) => !ADAPTADOR_VIRTUAL.test(interfaz));
  return [...new Set(reales.map(({ direccion }) => direccion).filter(esIpPrivada))].slice(0, 5);
}
