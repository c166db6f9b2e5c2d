// Tells every screen when a sale or a movement has changed what can be ordered.
import type { RequestHandler } from 'express';
import { baseDe, ioDe } from '../compartidos.ts';
import type { Base } from '../db/sqlite.ts';
import { alResponder } from '../utils/respuestas.ts';
import { esEscritura } from './avisoCatalogo.ts';

/** Where stock is sold or moved. Products and supplies have notices of their own. */
const VIGILADAS = /^\/api\/(?:pedidos|pedidos-retell|voz|cartaweb|carta|inventario|gestion|facturas)(?:\/|$)/;

export function avisoDeStock(): RequestHandler {
  let vista: string | null = null;
  return (req, res, next) => {
    if (esEscritura(req.method) && VIGILADAS.test(req.path)) {
      const db = baseDe(req);
      vista ??= firmaONada(db);
      alResponder(res, () => {
        const ahora = firmaONada(db);
        if (ahora === null) return;
        const cambio = vista !== null && vista !== ahora;
        vista = ahora;
        if (cambio) ioDe(req)?.emit('stock:cambio', { origen: 'venta' });
      });
    }
    next();
  };
}

/** A text that changes with any product's availability or stock and with any supply's stock. */
function firma(db: Base): string {
  const filas = db.sql.get<{ productos: string | null; insumos: string | null }>`SELECT
    (SELECT group_concat(id || ':' || disponible || ':' || COALESCE(stock_actual, 'x'), ',' ORDER BY id)
      FROM productos WHERE eliminado = 0) AS productos,
    (SELECT group_concat(id || ':' || COALESCE(stock_actual, 'x'), ',' ORDER BY id) FROM insumos) AS insumos`;
  return `${filas?.productos ?? ''}|${filas?.insumos ?? ''}`;
}

/** A notice never disturbs an answer: the base may be closing, for one. */
function firmaONada(db: Base): string | null {
  try {
    return firma(db);
  } catch {
    return null;
  }
}
