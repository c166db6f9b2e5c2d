// Brings the tickets that did not come out: neither a printer that was off nor a PC that stopped loses one.
import type { MetodoPago } from '../../comun/tipos/pedido.ts';
import type { Base } from '../db/sqlite.ts';
import { trasCobrar } from '../services/caja/cobrarPedido.ts';
import { intentarImprimirCocinas } from '../services/cocinas/impresionCocinas.ts';
import { inicioDeJornada } from '../services/config/jornadaService.ts';
import { intentarImprimir } from '../services/impresion/impresionService.ts';
import type { ServidorIo } from '../utils/io.ts';
import { porTurnos } from '../utils/porTurnos.ts';
import { cadaCierto, enSegundoPlano } from '../utils/segundoPlano.ts';

/** Failed attempts after which only a person tries again. */
const MAX_INTENTOS = 5;

export function iniciarReintentos(
  db: Base,
  io: ServidorIo,
  port: () => number,
  { intervaloMs = 60_000 } = {},
): () => void {
  const ocupadas = new Set<string>();
  // No pass waits for the one before: a printer that takes its time only misses its own turn.
  return cadaCierto('impresion', intervaloMs, () =>
    enSegundoPlano('impresion', () => reintentarImpresiones(db, io, port(), ocupadas)),
  );
}

interface FilaPorReintentar {
  pedido_id: number;
  /** Null for a customer ticket. */
  cocina: number | null;
  impresora: string;
}

/**
 * One pass over what is owed, but for cancelled orders and for what was served on an earlier business day. Each
 * printer works off its own tickets.
 */
export async function reintentarImpresiones(
  db: Base,
  io: ServidorIo,
  port: number | null,
  ocupadas = new Set<string>(),
): Promise<void> {
  soltarCobrados(db, io, port);
  const filas = db.sql.all<FilaPorReintentar>`
    SELECT pedido_id, cocina, impresora FROM (
      SELECT pedido_id, NULL AS cocina, estado, intentos,
        coalesce(equipo, '') || '/' || coalesce(impresora_nombre, '') AS impresora FROM impresiones
      UNION ALL
      SELECT pedido_id, cocina, estado, intentos, 'cocina ' || cocina FROM impresiones_cocina
    ) WHERE estado IN ('pendiente', 'error') AND intentos < ${MAX_INTENTOS}
      AND (SELECT estado <> 'cancelado' AND (estado <> 'entregado' OR created_at >= ${inicioDeJornada(db)})
        FROM pedidos WHERE id = pedido_id)`;
  const porImpresora = Map.groupBy(filas, ({ impresora }) => impresora);
  await Promise.all(
    [...porImpresora].map(async ([impresora, suyas]) => {
      if (ocupadas.has(impresora)) return;
      ocupadas.add(impresora);
      for await (const { pedido_id: id, cocina } of porTurnos(suyas)) {
        if (!db.isOpen) return;
        await (cocina === null
          ? intentarImprimir(db, io, id, port, { soloPendiente: true })
          : intentarImprimirCocinas(db, io, id, { soloCocina: cocina })
        ).catch((error) => console.error(`[impresion] pedido ${id}:`, error));
      }
      ocupadas.delete(impresora);
    }),
  );
}

/** Orders that waited for a payment which was saved just before this PC stopped. */
function soltarCobrados(db: Base, io: ServidorIo, port: number | null): void {
  const pedidos = db.sql.all<{ id: number; metodo_pago: MetodoPago | null }>`
    SELECT id, metodo_pago FROM pedidos
    WHERE cocina_retenida = 1 AND estado_pago = 'pagado' AND estado NOT IN ('entregado', 'cancelado')`;
  for (const pedido of pedidos) trasCobrar(db, io, port, pedido);
}
