// Which orders lack some paper in a kitchen.
import { impresionEn } from '../../../comun/papelDeCocina.ts';
import type { Cocina } from '../../../comun/tipos/cocina.ts';
import type { PedidoListado, TipoPedido } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';
import { getPolitica, type PoliticaImpresion } from '../impresion/politicaImpresion.ts';
import { cocinasConImpresora } from './cocinasService.ts';
import { leerNotas, notasSinDecir } from './notasEnPapel.ts';
import { anuladasEnPapel, type EnCocinas, faltaComanda, loAnadido, repartir } from './papelDeCocinas.ts';

/** The names of the kitchens that have a printer and dishes of the order, and never print orders of its type. */
export function cocinasSinComanda(db: Base, pedido: EnCocinas): string[] {
  const { cocinasCuando } = getPolitica(db, pedido.tipo);
  return cocinasConImpresora(db)
    .filter(({ id }) => cocinasCuando[id] === 'no' && faltaComanda(pedido, id))
    .map(({ nombre }) => nombre);
}

/** Settings and what the kitchens have read come once for the whole list. */
export function marcarSinImprimir(
  db: Base,
  pedidos: (EnCocinas &
    Pick<PedidoListado, 'id' | 'alergias' | 'notas_sin_imprimir' | 'comanda_sin_imprimir'>)[],
): void {
  const conImpresora = cocinasConImpresora(db);
  const politicas = new Map<TipoPedido, PoliticaImpresion>();
  const politicaDe = (tipo: TipoPedido) => politicas.getOrInsertComputed(tipo, () => getPolitica(db, tipo));
  const leidoEn = leerNotas(
    db,
    pedidos.map(({ id }) => id),
  );
  for (const pedido of pedidos) {
    if (pedido.cocina_retenida || pedido.estado === 'cancelado') continue;
    const anadidas = loAnadido(pedido);
    const porAnadir = anadidas.length ? repartir(anadidas, pedido.tipo) : undefined;
    pedido.notas_sin_imprimir = conImpresora
      .map(({ id }) => id)
      .filter((id) => notasSinDecir(pedido, id, leidoEn(pedido.id, id)));
    pedido.comanda_sin_imprimir =
      pedido.notas_sin_imprimir.length > 0 ||
      conImpresora.some(
        ({ id }: Cocina) =>
          porAnadir?.has(id) ||
          anuladasEnPapel(pedido, id).some(({ impreso }) => !impreso) ||
          // Of a finished order only a ticket that failed is still owed.
          (faltaComanda(pedido, id) &&
            (impresionEn(pedido, id)?.estado === 'error' ||
              (pedido.estado !== 'entregado' && politicaDe(pedido.tipo).cocinasCuando[id] !== 'no'))),
      );
  }
}
