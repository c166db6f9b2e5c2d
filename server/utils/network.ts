import { networkInterfaces } from 'node:os';

export interface InterfazPropia {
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

export const obtenerIpLocal = (): string => interfacesIPv4()[0]?.direccion ?? '127.0.0.1';
