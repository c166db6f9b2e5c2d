// Many orders at once. The base is copied first, in case it was a mistake.

import type { BorradoDePedidos } from '../../../../comun/tipos/pedido.ts';
import { copiarBase } from '../../../db/copiasDeBase.ts';
import { type Base, lista, transaccion } from '../../../db/sqlite.ts';
import { eliminarPedidos } from './eliminarPedido.ts';

interface Borrado extends BorradoDePedidos {
  ids: number[];
}

export const contarPedidos = (db: Base): number =>
  (db.sql.get<{ total: number }>`SELECT count(*) AS total FROM pedidos` as { total: number }).total;

/** Without `ids`, every order. The list is fixed before the copy: orders that come in meanwhile stay. */
export async function borrarTodosLosPedidos(
  db: Base,
  { dataDir, ids }: { dataDir?: string; ids?: unknown } = {},
): Promise<Borrado> {
  const todos = ids === undefined || ids === null;
  const elegidos = todos
    ? db.sql.all<{ id: number }>`SELECT id FROM pedidos ORDER BY id`
    : db.sql.all<{ id: number }>`SELECT id FROM pedidos
        WHERE id IN (SELECT value FROM json_each(${lista(numerosDe(ids))})) ORDER BY id`;
  if (!elegidos.length) return { borrados: 0, ids: [], copia: null };
  const copia = await copiarBase(db, 'pos.db.antes-de-borrar-pedidos-', { dataDir });
  const resultado = { borrados: elegidos.length, copia };
  const motivo = todos ? 'Borrado de todos los pedidos' : 'Borrado de los pedidos del tablero';
  const borrados = elegidos.map(({ id }) => id);
  transaccion(db, () => {
    eliminarPedidos(db, borrados, { motivo });
    return resultado;
  });
  return { ...resultado, ids: borrados };
}

const numerosDe = (ids: unknown): number[] =>
  Array.isArray(ids) ? ids.map(Number).filter((id) => Number.isSafeInteger(id) && id > 0) : [];
