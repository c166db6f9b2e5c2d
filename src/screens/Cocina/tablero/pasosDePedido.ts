// From one column to another: what is offered for it, and what is asked before.
import { ArrowLeft, ArrowRight, type LucideIcon } from 'lucide-react';
import type { LineaPedido, PedidoListado } from '../../../../comun/tipos/pedido.ts';
import { ESTADOS_PRE_SALIDA } from '../../../../comun/tipos/reparto.ts';
import { opcionAppAhora } from '../../../utils/ajustes/opcionesApp.ts';
import { preguntar } from '../../../utils/preguntar.ts';
import { clienteApiDeFondo } from '../../../utils/servidor/clienteApi.ts';
import type { AccionDePedido } from '../accionesDePedido.ts';
import { type Columna, columnaDeEstado, type Pestana, puedePasar } from './pestanas.ts';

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

/**
 * Asks before orders are done with while a kitchen that works from its screen still has dishes of them to make.
 * `cocina` is the one that says so itself.
 */
export async function estaTodoListo(pedidos: readonly PedidoListado[], cocina?: number): Promise<boolean> {
  const porHacer = new Set(pedidos.filter(estaPorHacer).flatMap(({ items }) => items.map(cocinaDe)));
  if (![...porHacer].some((id) => id && id !== cocina)) return true;
  // Who may not read the kitchens, or cannot now, finishes the order all the same.
  const cocinas = await clienteApiDeFondo.getCocinas().catch(() => []);
  const faltan = cocinas.filter(({ id, impresora }) => id !== cocina && porHacer.has(id) && !impresora);
  const nombres = faltan
    .filter(({ id }) => opcionAppAhora(`app_mostrar_pestana_cocina${id}`))
    .map(({ nombre }) => nombre);
  if (!nombres.length) return true;
  const lleva = pedidos.length > 1 ? 'Llevan' : cocina ? 'También lleva' : 'Lleva';
  return preguntar({
    titulo: `${lleva} platos de ${nombres.join(' y ')}. ¿Está todo listo?`,
    seguir: 'Está todo listo',
    volver: 'Todavía no',
  });
}

const cocinaDe = ({ cocina }: LineaPedido): number | null => cocina;

/** What an earlier day left on the board is in no oven. An older principal does not say which day it was. */
const estaPorHacer = ({ estado, de_esta_jornada }: PedidoListado): boolean =>
  estado !== 'listo' && ESTADOS_PRE_SALIDA.includes(estado) && de_esta_jornada !== false;

/**
 * The paid orders that can be moved to «Finalizado» together. No kitchen has heard of one that is held back, and one of
 * the web that nobody has answered may still be rejected.
 */
export const porFinalizar = (pedidos: readonly PedidoListado[], pestana: Pestana): PedidoListado[] =>
  pedidos.filter(
    (pedido) =>
      pedido.estado_pago === 'pagado' &&
      pedido.estado !== 'entregado' &&
      !pedido.cocina_retenida &&
      pedido.web?.estado_web !== 'recibido' &&
      puedePasar(pedido, 'entregado', pestana),
  );
