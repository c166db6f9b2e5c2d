// The copies of the menu that live outside (online menu, central server) go out again after a change.
import type { RequestHandler } from 'express';
import { parteDe, type Registro } from '../partes.ts';
import { alResponder } from '../utils/respuestas.ts';
import { estaBajo } from '../utils/rutas.ts';
import { intentar } from '../utils/segundoPlano.ts';
import { esEscritura } from './avisoCatalogo.ts';

/** An order may sell a product out, whoever takes it. */
const PREFIJOS = [
  '/api/productos',
  '/api/categorias',
  '/api/pedidos',
  '/api/pedidos-retell',
  '/api/voz/pedido',
  '/api/canales',
  '/api/insumos',
];

/** Never fails: those services may be absent, and neither a change nor the other one depends on them. */
export function marcarCartaCambiada(app: Registro): void {
  intentar('[carta]', () => parteDe(app, 'cartaWeb')?.marcarCartaCambiada());
  intentar('[carta]', () => parteDe(app, 'cartaMaster')?.marcarCambiada());
}

/** For the whole server; it acts once the answer of a successful write has left. */
export const avisoDeCarta: RequestHandler = (req, res, next) => {
  const vigilada = PREFIJOS.some((prefijo) => estaBajo(req.path, prefijo));
  if (vigilada && esEscritura(req.method))
    alResponder(res, () => {
      if (res.statusCode < 400) marcarCartaCambiada(req.app);
    });
  next();
};
