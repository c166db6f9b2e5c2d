// What the kitchens were sent and have not got: tickets of whole orders, and papers of what changed since.
import { enPapel } from '../../../comun/papelDeCocina.ts';
import type { Cocina, IdCocina, SinPapel } from '../../../comun/tipos/cocina.ts';
import type { FilaPedido, PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import { type Base, guardarSinMas, lista } from '../../db/sqlite.ts';
import { textoUtc } from '../../utils/fechas.ts';
import { inicioDeJornada } from '../config/jornadaService.ts';
import { completarPedidos, getPedidoCompleto } from '../pedidos/lectura/pedidoCompleto.ts';
import { anotarAnadidas } from './anadidosCocina.ts';
import { darModificadoPorDicho, lasEnviadas, olvidarCambios, type PapelDeCambio } from './cambiosACocina.ts';
import { cocinasConImpresora } from './cocinasService.ts';
import { anotarNotas } from './notasEnPapel.ts';
import { anotarComanda, conUnidades, faltaComanda } from './papelDeCocinas.ts';

/** How long a paper may take before the tills say that it is missing. */
const ESPERA_MS = 2 * 60_000;

interface PapelDebido {
  pedido_id: number;
  cocina: IdCocina;
  papel: 'comanda' | PapelDeCambio;
  desde: string;
  intentos: number;
  contados: number;
  /** The kitchen has the order; only another copy of it failed. */
  repetida: number;
  /** Sent on this business day. */
  de_hoy: number;
}

/** Oldest first. Of earlier business days, only what belongs to an order that is still open. */
export const papelesDebidos = (db: Base): PapelDebido[] =>
  db.sql.all<PapelDebido>`
    SELECT pedido_id, cocina, papel, desde, intentos, contados, repetida, ultimo >= ${inicioDeJornada(db)} AS de_hoy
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

/** Somebody has told the kitchens what these orders had sent them until then. Gives the orders that it changed. */
export function darPorDichos(db: Base, ids: readonly unknown[], hasta: string): number[] {
  return guardarSinMas(db, () => {
    const dichos = esperanDesde(db, hasta)
      .filter(({ pedido_id }) => ids.includes(pedido_id))
      // A correction tells of what was on paper then, and so goes before what was added to that.
      .sort((uno, otro) => Number(otro.papel === 'modificado') - Number(uno.papel === 'modificado'));
    const cocinas = new Map(cocinasConImpresora(db).map((cocina) => [cocina.id, cocina]));
    for (const { pedido_id, cocina: id, papel } of dichos) {
      const pedido = getPedidoCompleto(db, pedido_id);
      const cocina = cocinas.get(id);
      if (!pedido || !cocina) continue;
      if (papel === 'modificado') darModificadoPorDicho(db, pedido_id, id, hasta);
      else if (cambioTras(db, pedido_id, hasta)) continue;
      else if (papel === 'comanda') darComandaPorDicha(db, cocina, pedido);
      else {
        const items = lasEnviadas(db, pedido, id, hasta);
        anotarNotas(db, id, { ...pedido, items });
        anotarAnadidas(db, pedido_id, cocina, items);
        olvidarCambios(db, pedido_id, id, papel, hasta);
      }
    }
    return [...new Set(dichos.map(({ pedido_id }) => pedido_id))];
  });
}

/** What the kitchen was told may lack a note, an allergy or a void: the paper still has to bring it. */
const cambioTras = (db: Base, pedidoId: number, hasta: string): boolean =>
  db.sql.get`SELECT 1 FROM notas_en_papel WHERE pedido_id = ${pedidoId} AND cambiada_en > ${hasta}
    UNION ALL SELECT 1 FROM items_anulados WHERE pedido_id = ${pedidoId} AND created_at > ${hasta}` !==
  undefined;

/** What was added later still waits, for «Listo» or for a row of its own. */
function darComandaPorDicha(db: Base, cocina: Cocina, pedido: PedidoCompleto): void {
  const { id } = cocina;
  const dicho = conUnidades(
    pedido,
    id,
    (linea) => linea.cantidad - linea.pendiente_cocina - enPapel(pedido, id, linea),
  );
  anotarNotas(db, id, dicho);
  anotarComanda(db, cocina, {
    ...pedido,
    items: pedido.items.map((linea) => ({ ...linea, pendiente_cocina: 0 })),
  });
}
