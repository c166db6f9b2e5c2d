// The objects that every middleware and handler reads through the request's application.
import type { Express, Request, Router as RouterDeExpress } from 'express';
import express from 'express';
import type { Base } from './db/sqlite.ts';
import type { Lector } from './lector/lector.ts';
import type { Partes } from './partes.ts';
import type { ServidorIo } from './utils/io.ts';

export interface Compartidos {
  db: Base;
  io: ServidorIo;
  port: number;
  dataDir: string;
  uploadsDir: string;
  lector: Lector;
}

export function compartir(app: Express, valores: Partial<Compartidos & Partes>): void {
  for (const [nombre, valor] of Object.entries(valores)) app.set(nombre, valor);
}

export const baseDe = (req: Request): Base => req.app.get('db');
export const ioDe = (req: Request): ServidorIo => req.app.get('io');
export const lectorDe = (req: Request): Lector => req.app.get('lector');
export const puertoDe = (req: Request): number => req.app.get('port');
export const carpetaDatosDe = (req: Request): string => req.app.get('dataDir');
export const carpetaSubidasDe = (req: Request): string => req.app.get('uploadsDir');

/** Every router is strict and case-sensitive: it serves only the form of a path that the checks judged. */
export const crearRouter = (): RouterDeExpress => express.Router({ caseSensitive: true, strict: true });
