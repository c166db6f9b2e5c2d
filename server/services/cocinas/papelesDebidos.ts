// What the kitchens were sent and have not got: tickets of whole orders, and papers of what changed since.
import type { Cocina, IdCocina, SinPapel } from '../../../comun/tipos/cocina.ts';
import type { FilaPedido, PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import { type Base, guardarSinMas, lista } from '../../db/sqlite.ts';
import { textoUtc } from '../../utils/fechas.ts';
import { inicioDeJornada } from '../config/jornadaService.ts';
import { completarPedidos, getPedidoCompleto } from '../pedidos/lectura/pedidoCompleto.ts';
import { anotarAnadidas } from './anadidosCocina.ts';
import {
  anotarCambioFallido,
  olvidarCambios,
  PAPELES,
  type PapelDeCambio,
  porEnviar,
} from './cambiosACocina.ts';
import { cocinasConImpresora } from './cocinasService.ts';
import { seImprimeAhora } from './impresionCocinas.ts';
import { anotarNotas } from './notasEnPapel.ts';
import {
  anotarAnulada,
  anotarComanda,
  anuladasEnPapel,
  faltaComanda,
  loAnadido,
  repartir,
} from './papelDeCocinas.ts';

/** How long a paper may take before the tills say that it is missing. */
const ESPERA_MS = 2 * 60_000;
/** Service may go on as the business day ends: what was sent so lately is of today, too. */
const MISMO_SERVICIO_MS = 2 * 60 * 60_000;

interface PapelDebido {
  pedido_id: number;
  cocina: IdCocina;
  papel: 'comanda' | PapelDeCambio;
  desde: string;
  intentos: number;
  contados: number;
  /** The kitchen has the order; only another copy of it failed. */
  repetida: number;
  /** Sent on this business day, or in the service that it began with. */
  de_hoy: number;
}

const inicioDelServicio = (db: Base): string =>
  [inicioDeJornada(db), textoUtc(new Date(Date.now() - MISMO_SERVICIO_MS))].sort()[0] as string;

/** Oldest first. Of earlier business days, only what belongs to an order that is still open. */
export const papelesDebidos = (db: Base): PapelDebido[] =>
  db.sql.all<PapelDebido>`
    SELECT pedido_id, cocina, papel, desde, intentos, contados, repetida, ultimo >= ${inicioDelServicio(db)} AS de_hoy
    FROM (
      SELECT pedido_id, cocina, 'comanda' AS papel, created_at AS desde, intentos, contados, repetida,
        -- What was added since comes with it.
        max(created_at, coalesce((SELECT max(created_at) FROM cambios_a_cocina c
          WHERE c.pedido_id = i.pedido_id AND c.cocina = i.cocina), '')) AS ultimo
        FROM impresiones_cocina i WHERE estado IN ('pendiente', 'error')
      UNION ALL
      SELECT pedido_id, cocina, papel, min(created_at), min(intentos), min(contados), 0, max(created_at)
        FROM cambios_a_cocina GROUP BY pedido_id, cocina, papel
    ) JOIN pedidos ON pedidos.id = pedido_id
    WHERE pedidos.estado <> 'cancelado' AND cocina_retenida = 0 AND (de_hoy OR pedidos.estado <> 'entregado')
    ORDER BY desde, pedido_id`;

/** As if it had been tried, and had failed. */
export function contarIntento(db: Base, { pedido_id, cocina, papel }: PapelDebido): void {
  if (papel === 'comanda') {
    db.sql.run`UPDATE impresiones_cocina SET intentos = intentos + 1, contados = contados + repetida
      WHERE pedido_id = ${pedido_id} AND cocina = ${cocina}`;
  } else anotarCambioFallido(db, pedido_id, cocina, papel);
}

const esperanDesde = (db: Base, hasta: string): PapelDebido[] =>
  papelesDebidos(db).filter(({ de_hoy, repetida, desde }) => de_hoy && !repetida && desde <= hasta);

/** The orders of which a kitchen has been waiting for some paper too long. */
export function pedidosSinPapel(db: Base): SinPapel {
  const hasta = textoUtc(new Date(Date.now() - ESPERA_MS));
  const conImpresora = new Set(cocinasConImpresora(db).map(({ id }) => id));
  const debidos = Map.groupBy(
    esperanDesde(db, hasta).filter(({ cocina }) => conImpresora.has(cocina)),
    ({ pedido_id }) => pedido_id,
  );
  const pedidos = completarPedidos(
    db,
    db.sql.all<FilaPedido>`SELECT * FROM pedidos
      WHERE id IN (SELECT value FROM json_each(${lista([...debidos.keys()])})) ORDER BY id`,
  ).filter((pedido) =>
    // What was sent may have left the order since.
    debidos
      .get(pedido.id)
      ?.some(({ papel, cocina }) =>
        papel === 'comanda' ? faltaComanda(pedido, cocina) : pedido.comanda_sin_imprimir,
      ),
  );
  return { hasta, pedidos: pedidos.map(({ id, numero_dia }) => ({ id, numero_dia })) };
}

/**
 * Somebody has told the kitchens of these orders, as they were at `hasta`. One that has changed since, or of which
 * something is not even sent, waits on, and so does one that may be coming out now. Gives those that wait no more.
 */
export function darPorDichos(db: Base, ids: readonly unknown[], hasta: string): number[] {
  return guardarSinMas(db, () => {
    const cocinas = new Map(cocinasConImpresora(db).map((cocina) => [cocina.id, cocina]));
    const debidos = esperanDesde(db, hasta).filter(({ pedido_id }) => ids.includes(pedido_id));
    return [...Map.groupBy(debidos, ({ pedido_id }) => pedido_id)].flatMap(([pedidoId, suyos]) => {
      const pedido = getPedidoCompleto(db, pedidoId);
      if (!pedido || pedido.updated_at > hasta || porEnviar(db, pedido).length) return [];
      if (suyos.some(({ cocina }) => seImprimeAhora(db, pedidoId, cocina))) return [];
      for (const id of new Set(suyos.map(({ cocina }) => cocina))) {
        const cocina = cocinas.get(id);
        if (cocina) darPorImpreso(db, cocina, pedido);
      }
      return pedidoId;
    });
  });
}

/** As if a ticket of the whole order had come out just now. */
function darPorImpreso(db: Base, cocina: Cocina, pedido: PedidoCompleto): void {
  const { id } = cocina;
  anotarNotas(db, id, pedido, { entero: true });
  anotarComanda(db, cocina, pedido, { conAnulados: true });
  anotarAnadidas(db, pedido.id, cocina, repartir(loAnadido(pedido), pedido.tipo).get(id) ?? []);
  for (const anulada of anuladasEnPapel(pedido, id)) anotarAnulada(db, anulada, { avisada: true });
  for (const papel of PAPELES) olvidarCambios(db, pedido.id, id, papel);
}
