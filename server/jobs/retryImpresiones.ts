// Brings the tickets that did not come out: a printer that was off loses none.
import type { Server as ServidorIo } from 'socket.io';
import type { Base } from '../db/sqlite.ts';
import { intentarImprimirCocinas } from '../services/cocinas/impresionCocinas.ts';
import { intentarImprimir } from '../services/impresion/impresionService.ts';
import { cadaCierto } from '../utils/segundoPlano.ts';

/** Failed attempts after which only a person tries again. */
export const MAX_INTENTOS = 5;

export const iniciarReintentos = (
  db: Base,
  io: ServidorIo,
  port: () => number,
  { intervaloMs = 60_000 } = {},
): (() => void) => cadaCierto('impresion', intervaloMs, () => reintentarImpresiones(db, io, port()));

interface FilaPorReintentar {
  pedido_id: number;
  /** Null for a customer ticket. */
  cocina: number | null;
  impresora: string | null;
}

/** One pass. Each printer works off its own tickets, so that a slow one holds up no other. */
export async function reintentarImpresiones(db: Base, io: ServidorIo, port: number | null): Promise<void> {
  const filas = db.sql.all<FilaPorReintentar>`
    SELECT pedido_id, NULL AS cocina, coalesce(equipo, '') || '/' || coalesce(impresora_nombre, '') AS impresora
    FROM impresiones WHERE estado IN ('pendiente', 'error') AND intentos < ${MAX_INTENTOS}
    UNION ALL
    SELECT pedido_id, cocina, NULL FROM impresiones_cocina
    WHERE estado IN ('pendiente', 'error') AND intentos < ${MAX_INTENTOS}`;
  const porImpresora = Map.groupBy(filas, ({ cocina, impresora }) => impresora ?? `cocina ${cocina}`);
  await Promise.all(
    [...porImpresora.values()].map(async (suyas) => {
      for (const { pedido_id: id, cocina } of suyas) {
        await (cocina === null
          ? intentarImprimir(db, io, id, port, { soloPendiente: true })
          : intentarImprimirCocinas(db, io, id, { soloCocina: cocina })
        ).catch((error) => console.error(`[impresion] pedido ${id}:`, error));
      }
    }),
  );
}
