// What each kitchen has of an order on paper, and what it is owed. A kitchen whose own ticket came out has all
// units but those added since (`pendiente_cocina`). One whose ticket is still to come has only those that were
// printed ahead of it (`adelantado_cocina`).
import { enPapel, impresionEn } from '../../../comun/papelDeCocina.ts';
import type { Cocina, IdCocina } from '../../../comun/tipos/cocina.ts';
import type {
  LineaAnulada,
  LineaPedido,
  PedidoCompleto,
  PedidoListado,
  TipoPedido,
} from '../../../comun/tipos/pedido.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { COCINAS } from './cocinasService.ts';
import type { LineaImpresa } from './comandaCocina.ts';
import {
  cocinasParaDetallar,
  esInterna,
  type LineaDeComanda,
  restoDeComanda,
  seDetallaEn,
  sinCocinaConAjustes,
} from './sigue.ts';

export type EnCocinas = Pick<
  PedidoListado,
  'tipo' | 'items' | 'items_anulados' | 'cocinas' | 'impresiones_cocina' | 'cocina_retenida' | 'estado'
>;

type SenasDeLinea = Pick<LineaPedido, 'pedido_id' | 'producto_id' | 'notas'>;

/** The line that a voided one came back as. */
const idDeRescatada = (db: Base, { pedido_id, producto_id, notas }: SenasDeLinea): number | null =>
  db.sql.get<{ id: number | null }>`SELECT max(id) AS id FROM items_pedido
    WHERE pedido_id = ${pedido_id} AND producto_id = ${producto_id} AND notas IS ${notas}`?.id ?? null;

/** What a paper that came out changes in one line, also when it was voided, or came back too, while that printed. */
export function anotarUnidades(
  db: Base,
  linea: SenasDeLinea & Pick<LineaPedido, 'id'>,
  { impresas = 0, adelantadas = 0 }: { impresas?: number; adelantadas?: number },
): void {
  if (!impresas && !adelantadas) return;
  const { pedido_id, producto_id, notas } = linea;
  const anotar = (id: number | null) =>
    db.sql.run`UPDATE items_pedido SET pendiente_cocina = max(0, pendiente_cocina - ${impresas}),
      adelantado_cocina = max(0, adelantado_cocina + ${adelantadas}) WHERE id = ${id}`.changes;
  if (anotar(linea.id)) return;
  const { changes } = db.sql
    .run`UPDATE items_anulados SET pendiente_cocina = max(0, pendiente_cocina - ${impresas}),
      adelantado_cocina = max(0, adelantado_cocina + ${adelantadas})
    WHERE id = (SELECT max(id) FROM items_anulados
      WHERE pedido_id = ${pedido_id} AND producto_id = ${producto_id} AND notas IS ${notas} AND impreso = 0)`;
  if (!changes) anotar(idDeRescatada(db, linea));
}

/**
 * The kitchen counts on `quedan` units of a voided line, or on none since it has been told; also when the line came
 * back in the meantime.
 */
export function anotarAnulada(
  db: Base,
  linea: LineaAnulada,
  { quedan = 0, avisada = false }: { quedan?: number; avisada?: boolean },
): void {
  const { changes } = avisada
    ? db.sql.run`UPDATE items_anulados SET impreso = 1 WHERE id = ${linea.id}`
    : db.sql.run`UPDATE items_anulados SET pendiente_cocina = cantidad - ${quedan}, adelantado_cocina = 0
        WHERE id = ${linea.id}`;
  if (changes) return;
  db.sql.run`UPDATE items_pedido SET pendiente_cocina = cantidad - ${quedan}, adelantado_cocina = 0
    WHERE id = ${idDeRescatada(db, linea)}`;
}

/**
 * The kitchen has on paper everything that `pedido` holds: from here on only what is added later waits, and what
 * was voided before it got there, or is shown there as voided.
 */
export function anotarComanda(
  db: Base,
  { id, impresora }: Cocina,
  pedido: EnCocinas & Pick<PedidoListado, 'id'>,
  { conAnulados = false } = {},
): void {
  transaccion(db, () => {
    db.sql.run`INSERT INTO impresiones_cocina (pedido_id, cocina, estado, impresora_nombre)
      VALUES (${pedido.id}, ${id}, 'enviado', ${impresora})
      ON CONFLICT (pedido_id, cocina) DO UPDATE SET estado = 'enviado', ultimo_error = NULL,
        impresora_nombre = excluded.impresora_nombre, repetida = 0, contados = 0, updated_at = datetime('now')`;
    for (const linea of pedido.items.filter(({ cocina }) => cocina === id)) {
      const { pendiente_cocina: impresas, adelantado_cocina } = linea;
      anotarUnidades(db, linea, { impresas, adelantadas: -adelantado_cocina });
    }
    for (const anulada of pedido.items_anulados.filter(({ cocina, impreso }) => cocina === id && !impreso)) {
      anotarAnulada(db, anulada, { quedan: conAnulados ? 0 : enPapel(pedido, id, anulada) });
    }
    // Else a later addition of the same dish would pass for one that was sent already, and perhaps given up.
    db.sql
      .run`DELETE FROM cambios_a_cocina WHERE pedido_id = ${pedido.id} AND cocina = ${id} AND papel = 'anadido'
      AND NOT EXISTS (SELECT 1 FROM items_pedido WHERE pedido_id = ${pedido.id} AND pendiente_cocina > 0)`;
  });
}

/** The order with the kitchen's own lines in other quantities; those without units are left out. */
export function conUnidades(
  pedido: PedidoCompleto,
  id: IdCocina,
  unidades: (linea: LineaPedido | LineaAnulada) => number,
): PedidoCompleto {
  const ajustar = <L extends LineaPedido | LineaAnulada>(lineas: L[]): L[] =>
    lineas
      .map((linea) => (linea.cocina === id ? { ...linea, cantidad: unidades(linea) } : linea))
      .filter(({ cantidad }) => cantidad > 0);
  return { ...pedido, items: ajustar(pedido.items), items_anulados: ajustar(pedido.items_anulados) };
}

/** The kitchen's own ticket still has something to bring. */
export function faltaComanda(pedido: EnCocinas, id: IdCocina): boolean {
  const impresion = impresionEn(pedido, id);
  if (impresion?.estado === 'enviado' || !pedido.cocinas.includes(id)) return false;
  if (impresion?.repetida) return true;
  const propias = pedido.items.filter((linea) => linea.cocina === id && !esInterna(linea));
  // Drinks ride along on the first ticket; they call for none of their own once there is one.
  const conPapel = pedido.impresiones_cocina.some(({ estado }) => estado === 'enviado');
  const cuentan = propias.length
    ? propias.filter(({ cocina_prestada }) => !cocina_prestada || !conPapel)
    : pedido.items.filter(sinCocinaConAjustes);
  return cuentan.some((linea) => linea.cantidad > enPapel(pedido, id, linea));
}

export type LineaAnadida = LineaImpresa & Pick<LineaPedido, 'id' | 'pedido_id' | 'producto_id'>;

/** The units added since, with the kitchen of their own alone: nothing is lent, so a drink stays at the bar. */
export const loAnadido = (
  { items }: Pick<EnCocinas, 'items'>,
  unidades = (linea: LineaPedido) => linea.pendiente_cocina,
): LineaAnadida[] =>
  items
    .filter((linea) => unidades(linea) > 0 && !esInterna(linea))
    .map((linea) => ({
      ...linea,
      cantidad: unidades(linea),
      cocina: linea.cocina_prestada ? null : linea.cocina,
      cocina_prestada: false,
    }));

/** Which of the added lines each kitchen has to be told: its own, and the loose ones that its ticket lists. */
export function repartir(lineas: LineaAnadida[], tipo: TipoPedido): Map<IdCocina, LineaAnadida[]> {
  const conPropias = new Set(lineas.flatMap(({ cocina }) => cocina ?? []));
  const paraDetallar = cocinasParaDetallar(lineas, conPropias, tipo);
  return new Map(
    COCINAS.filter((id) => conPropias.has(id) || paraDetallar.has(id))
      .map((id) => {
        const { detallados } = restoDeComanda(lineas, id, tipo);
        return [
          id,
          lineas.filter(
            (linea) => linea.cocina === id || (linea.cocina === null && detallados.includes(linea)),
          ),
        ] as const;
      })
      .filter(([, suyas]) => suyas.length),
  );
}

/** The kitchen cooks the line, packs it or lists it, and so is told what becomes of it. */
export const leToca = (linea: LineaDeComanda, id: IdCocina): boolean =>
  linea.cocina === id || seDetallaEn(linea, id);

/** The voided lines that the kitchen got on paper. */
export const anuladasEnPapel = (pedido: EnCocinas, id: IdCocina): LineaAnulada[] =>
  pedido.items_anulados.filter((linea) => leToca(linea, id) && enPapel(pedido, id, linea) > 0);
