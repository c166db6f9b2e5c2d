import { useState } from 'react';
import { porDevolver } from '../../../../comun/devolucion.ts';
import { enPapel } from '../../../../comun/papelDeCocina.ts';
import type { LineaPedido, PedidoListado } from '../../../../comun/tipos/pedido.ts';
import { ESTADOS_PRE_SALIDA } from '../../../../comun/tipos/reparto.ts';
import { nombreDeLinea } from '../textosPedido.ts';
import { textoDevolucion } from './devolucion.ts';

/** What a change leaves to be done by hand, for as long as the dialog is open: money to give back, a kitchen to tell. */
export function usarRecados(pedido: PedidoListado) {
  const [devolucion, ponerDevolucion] = useState(0);
  /** By line: the units that its kitchen has on paper, though some were taken off. */
  const [enComanda, ponerEnComanda] = useState<ReadonlyMap<number, number>>(new Map());
  const pagado = pedido.estado_pago === 'pagado';

  function apuntar(cambiado: PedidoListado): void {
    ponerDevolucion((antes) => (pagado ? antes + porDevolver(pedido, cambiado.total) : 0));
    const rebajadas = lineasRebajadas(pedido, cambiado).map(
      (linea) => [linea.id, enPapel(pedido, linea.cocina, linea)] as const,
    );
    ponerEnComanda((antes) => new Map([...rebajadas, ...antes]));
  }

  const deMas = pedido.items.flatMap((linea) => {
    const quedan = linea.cantidad - linea.pendiente_cocina;
    const tiene = enComanda.get(linea.id) ?? 0;
    return tiene > quedan
      ? `${tiene} × ${nombreDeLinea(linea)} (${quedan === 1 ? 'queda' : 'quedan'} ${quedan})`
      : [];
  });
  return {
    apuntar,
    /** The kitchens have got the order as it is now. */
    olvidarComandas: () => ponerEnComanda(new Map()),
    recados: [
      pagado && devolucion > 0 && textoDevolucion(pedido, devolucion),
      deMas.length > 0 && `La cocina sigue teniendo en su comanda ${deMas.join(' y ')}: avísala.`,
    ].filter((recado) => recado !== false),
  };
}

/** Those that go on with fewer units; one that left a unit to a line of its own has lost none. */
function lineasRebajadas(antes: PedidoListado, despues: PedidoListado): LineaPedido[] {
  if (!ESTADOS_PRE_SALIDA.includes(antes.estado)) return [];
  const unidadesDe = ({ items }: PedidoListado, producto: number) =>
    items.reduce((suma, linea) => suma + (linea.producto_id === producto ? linea.cantidad : 0), 0);
  return antes.items.filter(({ id, cantidad, producto_id }) => {
    const ahora = despues.items.find((linea) => linea.id === id);
    return (
      ahora && ahora.cantidad < cantidad && unidadesDe(despues, producto_id) < unidadesDe(antes, producto_id)
    );
  });
}
