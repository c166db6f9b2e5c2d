/*
 * Draws one column of delivery orders as cards, with a header that counts them and can delete
 * them. It keeps no state: the orders are narrowed by the search on each render, each card gets
 * its driver by matching ids, and clicks go back to the parent through callbacks.
 */
import { Banknote, MapPin } from 'lucide-react';
import { formatoEuros } from '../../../comun/dinero.ts';
import { numeroDePedido } from '../../../comun/numeroDePedido.ts';
import type { PedidoListado } from '../../../comun/tipos/pedido.ts';
import type { Repartidor } from '../../../comun/tipos/reparto.ts';
import { CabezaDeColumna } from '../../components/pedido/CabezaDeColumna.tsx';
import columnas from '../../components/pedido/Columnas.module.css';
import { Vacio } from '../../components/Vacio.tsx';
import { clases } from '../../utils/clases.ts';
import { filtrarPedidos } from '../../utils/pedido/busquedaPedidos.ts';
import estilos from './Repartidores.module.css';

interface PropsDePanel {
  titulo: string;
  /** Gives it the colour of the board's column for that state. */
  estado: 'en_reparto' | 'entregado';
  /**
   * Used as flexGrow: panels with 2 and 1 share the spare width two to one.
   */
  peso: number;
  /**
   * Shown only when there are no orders even before the search; if the search hides them all, the
   * text is "Sin resultados".
   */
  vacio: string;
  /** Before the search. */
  pedidos: readonly PedidoListado[];
  repartidores: readonly Repartidor[];
  busqueda: string;
  onEditar(pedido: PedidoListado): void;
  onBorrar(pedidos: readonly PedidoListado[], columna: string): void;
}

export function PanelReparto({ titulo, pedidos, repartidores, onEditar, ...props }: PropsDePanel) {
  // The header's delete button passes on this list and not pedidos, so orders hidden by the search
  // are not deleted.
  const vistos = filtrarPedidos(pedidos, props.busqueda);
  return (
    <section
      className={clases(columnas.columna, columnas[props.estado])}
      style={{ flexGrow: props.peso }}
      aria-label={titulo}
    >
      <CabezaDeColumna
        titulo={titulo}
        cuantos={vistos.length}
        total={pedidos.length}
        onBorrar={() => props.onBorrar(vistos, titulo)}
      />
      <div className={columnas.tarjetas}>
        {vistos.map((pedido) => (
          <TarjetaReparto
            key={pedido.id}
            pedido={pedido}
            repartidor={repartidores.find(({ id }) => id === pedido.repartidor_id)}
            onClick={() => onEditar(pedido)}
          />
        ))}
        {vistos.length === 0 && (
          <Vacio className={columnas.ancho}>{pedidos.length ? 'Sin resultados' : props.vacio}</Vacio>
        )}
      </div>
    </section>
  );
}

interface PropsDeTarjeta {
  pedido: PedidoListado;
  /**
   * Undefined when no driver in the list has the order's repartidor_id, be it unassigned or
   * unknown; the card then reads "Sin repartidor".
   */
  repartidor: Repartidor | undefined;
  onClick(): void;
}

/**
 * The amount beside the driver is all that he has to hand over, not this order's share, so it
 * repeats on each of his cards. It is left out when he is off shift. Name and address use || so
 * that an empty text counts as missing too.
 */
function TarjetaReparto({ pedido, repartidor, onClick }: PropsDeTarjeta) {
  return (
    <button type="button" className={estilos.tarjeta} onClick={onClick}>
      <b>Pedido {numeroDePedido(pedido)}</b>
      <span className={estilos.quien}>
        <b>{repartidor?.nombre ?? <Falta>Sin repartidor</Falta>}</b>
        {repartidor && repartidor.estado_turno !== 'fuera_turno' && (
          <span className={estilos.suyo}>
            <Banknote aria-hidden /> Lleva {formatoEuros(repartidor.a_entregar)}
          </span>
        )}
      </span>
      <span>{pedido.cliente?.nombre || <Falta>Sin nombre</Falta>}</span>
      <span>
        <MapPin aria-hidden /> {pedido.direccion || <Falta>Sin dirección</Falta>}
      </span>
    </button>
  );
}

/**
 * Marks a text that stands where a value is missing. The deliveries table uses it as well, for
 * rows without a driver.
 */
export const Falta = ({ children }: { children: string }) => (
  <span className={estilos.falta}>{children}</span>
);
