// The copies of the menu that live outside (online menu, central server) go out again after a change.
import type { RequestHandler } from 'express';
import { parteDe } from '../compartidos.ts';
import { estaBajo } from '../utils/rutas.ts';
import { esEscritura } from './avisoCatalogo.ts';

const PREFIJOS = ['/api/productos', '/api/categorias', '/api/pedidos', '/api/canales', '/api/insumos'];

/** Never fails: those services may be absent, and neither a change nor the other one depends on them. */
export function marcarCartaCambiada(app: { get(nombre: string): unknown }): void {
  for (const marcar of [
    () => parteDe<{ marcarCartaCambiada(): void }>(app, 'cartaWeb')?.marcarCartaCambiada(),
    () => parteDe<{ marcarCambiada(): void }>(app, 'cartaMaster')?.marcarCambiada(),
  ]) {
    try {
      marcar();
    } catch (error) {
      console.error('[carta]', (error as Error).message);
    }
  }
}

/** For the whole server; it acts once the answer of a successful write has left. */
export const avisoDeCarta: RequestHandler = (req, res, next) => {
  const vigilada = PREFIJOS.some((prefijo) => estaBajo(req.path, prefijo));
  if (vigilada && esEscritura(req.method))
    res.on('finish', () => {
      if (res.statusCode < 400) marcarCartaCambiada(req.app);
    });
  next();
};
