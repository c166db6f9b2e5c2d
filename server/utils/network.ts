import { networkInterfaces } from 'node:os';
import type { Request } from 'express';
import type { Base } from '../db/sqlite.ts';
import { getConfig } from '../services/config/configService.ts';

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

const urlPublica = (db: Base): string => (getConfig(db, 'url_publica') ?? '').trim().replace(/\/+$/, '');

export const obtenerBaseUrl = (db: Base, req: Request): string =>
  urlPublica(db) || `${req.protocol}://${req.get('host')}`;

export const obtenerUrlPago = (db: Base, port: number, pedidoId: number): string =>
  `${urlPublica(db) || `http://${obtenerIpLocal()}:${port}`}/pago/${pedidoId}`;
