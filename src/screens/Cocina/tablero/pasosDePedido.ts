// From one column to another: what is offered for it, and what is asked before.
import { ArrowLeft, ArrowRight, type LucideIcon } from 'lucide-react';
import type { PedidoListado } from '../../../../comun/tipos/pedido.ts';
import { preguntar } from '../../../utils/preguntar.ts';
import type { AccionDePedido } from '../accionesDePedido.ts';
import { type Columna, columnaDeEstado, otrasCocinasEn, type Pestana, puedePasar } from './pestanas.ts';

export type Mover = (pedido: PedidoListado, columna: Columna, pestana: Pestana) => unknown;

/** The taps that do what a drag does: to the columns of the tab before the order's own, and to those after it. */
export function pasosDe(pedido: PedidoListado, pestana: Pestana, mover: Mover) {
  const { columnas } = pestana;
  const suya = columnas.findIndex(({ estado }) => estado === columnaDeEstado(pedido.estado, pestana));
  const hacia = (destinos: readonly Columna[], icono: LucideIcon): AccionDePedido[] =>
    destinos
      .filter(({ estado }) => puedePasar(pedido, estado, pestana))
      .map((columna) => ({
        rotulo: columna.titulo,
        etiqueta: `Pasar a ${columna.titulo}`,
        icono,
        delicada: true,
        ...(columna.estado === 'en_reparto' && {
          llamada: ['POST', `/api/repartidores/pedidos/${pedido.id}/salir`],
        }),
        hacer: () => mover(pedido, columna, pestana),
      }));
  return {
    atras: hacia(columnas.slice(0, Math.max(0, suya)), ArrowLeft),
    adelante: hacia(columnas.slice(suya + 1), ArrowRight),
  };
}

/** Asks on the tab of a kitchen when another one, without a printer, has dishes in the order. */
export async function estaTodoListo(pedido: PedidoListado, pestana: Pestana): Promise<boolean> {
  const otras = otrasCocinasEn(pedido, pestana).map(({ nombre }) => nombre);
  if (!otras.length) return true;
  return preguntar({
    titulo: `También lleva platos de ${otras.join(' y ')}. ¿Está todo listo?`,
    seguir: 'Está todo listo',
    volver: 'Todavía no',
  });
}
