// How far the restaurant's set-up has come, for the central server's checklist.
import { PRODUCTO_TELEFONO } from '../../../../comun/filasDeSistema.ts';
import type { Base } from '../../../db/sqlite.ts';
import { getConfig } from '../../config/configService.ts';
import { aIsoZ } from './protocolo.ts';

interface PuestaEnMarcha {
  carta_productos?: number;
  productos_sin_alergenos?: number;
  alergenos_revisados?: boolean;
  impresoras_configuradas?: number;
  primer_pedido_at?: string | null;
}

/** A group that cannot be worked out is left out: a wrong value would make the whole heartbeat be refused. */
export function puestaEnMarcha(db: Base): PuestaEnMarcha {
  const grupos = [carta, impresoras, primerPedido].map((grupo) => {
    try {
      return grupo(db);
    } catch {
      return {};
    }
  });
  return Object.assign({}, ...grupos);
}

/** When the newest order was made, as the base keeps it. */
export const ultimoPedido = (db: Base): string | null =>
  db.sql.get<{ en: string | null }>`SELECT max(created_at) AS en FROM pedidos`?.en ?? null;

function carta(db: Base): PuestaEnMarcha {
  const { productos = 0, sinRevisar = 0 } =
    db.sql.get<{ productos: number; sinRevisar: number }>`SELECT count(*) AS productos,
        count(*) FILTER (WHERE p.alergenos_revisados = 0) AS sinRevisar
      FROM productos p JOIN categorias c ON c.id = p.categoria_id
      WHERE p.eliminado = 0 AND c.eliminado = 0 AND c.nombre NOT LIKE '%(no tocar)%'` ?? {};
  return {
    carta_productos: productos,
    productos_sin_alergenos: sinRevisar,
    alergenos_revisados: productos > 0 && sinRevisar === 0,
  };
}

function impresoras(db: Base): PuestaEnMarcha {
  const nombres = ['impresora_nombre', 'cocina1_impresora', 'cocina2_impresora'].map((clave) =>
    getConfig(db, clave)?.trim(),
  );
  return { impresoras_configuradas: new Set(nombres.filter(Boolean)).size };
}

/** The orders are walked by age, so the search ends at the first real one. */
function primerPedido(db: Base): PuestaEnMarcha {
  const primero = db.sql.get<{ en: string }>`SELECT created_at AS en FROM pedidos p
    WHERE estado <> 'cancelado' AND EXISTS (
      SELECT 1 FROM items_pedido i CROSS JOIN productos pr ON pr.id = i.producto_id
      WHERE i.pedido_id = p.id AND pr.nombre <> ${PRODUCTO_TELEFONO})
    ORDER BY created_at LIMIT 1`;
  return { primer_pedido_at: aIsoZ(primero?.en) };
}
