// What the papers of each kitchen say of notes and allergies, kept of an order from the first time that one changes.
// It goes by dish and not by line: units leave their line and join another, and the cook still has his paper.
import { enPapel } from '../../../comun/papelDeCocina.ts';
import type { IdCocina } from '../../../comun/tipos/cocina.ts';
import type { LineaPedido, PedidoListado } from '../../../comun/tipos/pedido.ts';
import { type Base, lista } from '../../db/sqlite.ts';
import { COCINAS } from './cocinasService.ts';
import { type EnCocinas, leToca } from './papelDeCocinas.ts';
import type { LineaDeComanda } from './sigue.ts';

export interface Leido {
  alergias: string[];
  /** Units of each dish with each note. */
  platos: Record<string, number>;
}

type LineaLeida = LineaDeComanda & Pick<LineaPedido, 'producto_id' | 'cantidad' | 'notas'>;

type PedidoLeido = Pick<PedidoListado, 'id' | 'alergias'> & EnCocinas;

/** A paper as it was printed. */
export type PapelConNotas = Pick<PedidoListado, 'id' | 'alergias'> & { items: LineaLeida[] };

/** Call it before a note or an allergy changes, in the same transaction. */
export function recordarNotas(db: Base, pedido: PedidoLeido | null): void {
  if (!pedido) return;
  for (const id of COCINAS) {
    db.sql.run`INSERT OR IGNORE INTO notas_en_papel (pedido_id, cocina, leido_json)
      VALUES (${pedido.id}, ${id}, ${JSON.stringify(loQueDiria(pedido, id))})`;
  }
}

/** A paper has come out: one of the whole order takes the place of those before it, any other adds to them. */
export function anotarNotas(db: Base, id: IdCocina, papel: PapelConNotas, { entero = false } = {}): void {
  const anterior = leerNotas(db, [papel.id])(papel.id, id);
  if (!anterior) return;
  // A drink that is added along with a dish is on its paper, although no kitchen has it.
  const lineas = papel.items.map((linea) => ({ ...linea, cocina: linea.cocina ?? id }));
  const platos = contar(lineas, id, ({ cantidad }) => cantidad, entero ? {} : anterior.platos);
  const leido: Leido = { alergias: papel.alergias, platos };
  db.sql.run`UPDATE notas_en_papel SET leido_json = ${JSON.stringify(leido)}
    WHERE pedido_id = ${papel.id} AND cocina = ${id}`;
}

/** What each kitchen of these orders has read; nothing where it never changed. */
export function leerNotas(
  db: Base,
  pedidos: number[],
): (pedidoId: number, id: IdCocina) => Leido | undefined {
  const filas = db.sql.all<{ pedido_id: number; cocina: IdCocina; leido_json: string }>`
    SELECT * FROM notas_en_papel WHERE pedido_id IN (SELECT value FROM json_each(${lista(pedidos)}))`;
  const leidos = new Map(
    filas.map(({ pedido_id, cocina, leido_json }) => [
      `${pedido_id} ${cocina}`,
      JSON.parse(leido_json) as Leido,
    ]),
  );
  return (pedidoId, id) => leidos.get(`${pedidoId} ${id}`);
}

/** The kitchen has dishes on paper with another note than they have now, or under other allergies. */
export function notasSinDecir(pedido: PedidoLeido, id: IdCocina, leido: Leido | undefined): boolean {
  if (!leido) return false;
  const ahora = loQueDiria(pedido, id);
  // Units that are gone were taken off, and new ones added: a dish with both has another note.
  const nuevos = deQueHayMas(ahora, leido);
  return (
    !nuevos.isDisjointFrom(deQueHayMas(leido, ahora)) ||
    (Object.keys(ahora.platos).length > 0 &&
      new Set(ahora.alergias).symmetricDifference(new Set(leido.alergias)).size > 0)
  );
}

/** The products of which one has more units with some note than the other. */
const deQueHayMas = (uno: Leido, otro: Leido): Set<number> =>
  new Set(
    Object.entries(uno.platos)
      .filter(([plato, unidades]) => unidades > (otro.platos[plato] ?? 0))
      .map(([plato]) => Number.parseInt(plato, 10)),
  );

/** What a correction would tell the kitchen, which shows each voided line as such. */
export const loQueLeeria = (pedido: PedidoLeido, id: IdCocina): Leido =>
  loQueDiria({ ...pedido, items_anulados: [] }, id);

const loQueDiria = (pedido: PedidoLeido, id: IdCocina): Leido => ({
  alergias: pedido.alergias,
  // Until it is told of a voided line, the kitchen counts on it.
  platos: contar([...pedido.items, ...pedido.items_anulados.filter(({ impreso }) => !impreso)], id, (linea) =>
    enPapel(pedido, id, linea),
  ),
});

function contar<L extends LineaLeida>(
  lineas: L[],
  id: IdCocina,
  unidades: (linea: L) => number,
  desde: Leido['platos'] = {},
): Leido['platos'] {
  const platos = { ...desde };
  for (const linea of lineas) {
    const plato = `${linea.producto_id} ${linea.notas ?? ''}`;
    if (leToca(linea, id) && unidades(linea) > 0) platos[plato] = (platos[plato] ?? 0) + unidades(linea);
  }
  return platos;
}
