// The addresses under which a customer's phone reaches this server.
import type { Base } from '../../db/sqlite.ts';
import { obtenerIpLocal } from '../../utils/network.ts';
import { getConfig } from './configService.ts';

export const urlPublica = (db: Base): string =>
  (getConfig(db, 'url_publica') ?? '').trim().replace(/\/+$/, '');

export const obtenerUrlPago = (db: Base, port: number, pedidoId: number): string =>
  `${urlPublica(db) || `http://${obtenerIpLocal()}:${port}`}/pago/${pedidoId}`;
