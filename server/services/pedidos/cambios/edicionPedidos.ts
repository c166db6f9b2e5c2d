// Which devices have an order open right now. It only warns: nothing is locked, and a restart forgets it.
import type { EquipoEditando } from '../../../../comun/tipos/pedido.ts';
import type { Base } from '../../../db/sqlite.ts';
import { nombreDeEquipo } from '../../equipos/equiposService.ts';

/** A device repeats its mark while the order stays open; one that fell silent stops counting. */
const CADUCA_MS = 45_000;

const marcas = new Map<number, Map<string, number>>();

/** The other devices that have the order open, in the order in which they opened it. */
export function marcar(
  db: Base,
  pedidoId: number,
  equipo: string,
  { ahora = Date.now() }: { ahora?: number } = {},
): EquipoEditando[] {
  const delPedido = marcas.get(pedidoId) ?? new Map<string, number>();
  marcas.set(pedidoId, delPedido);
  delPedido.set(equipo, ahora + CADUCA_MS);
  for (const [otro, hasta] of delPedido) if (hasta <= ahora) delPedido.delete(otro);
  return [...delPedido.keys()]
    .filter((otro) => otro !== equipo)
    .map((otro) => ({ equipo: otro, nombre: nombreDeEquipo(db, otro) }));
}

export function liberar(pedidoId: number, equipo: string): void {
  const delPedido = marcas.get(pedidoId);
  delPedido?.delete(equipo);
  if (!delPedido?.size) marcas.delete(pedidoId);
}
