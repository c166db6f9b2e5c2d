/*
 * Draws the orders of a tab as columns and lets a card be dragged to another one. `Columnas`
 * shares the orders out by state, remembers the card in the air and draws its copy in the overlay;
 * each `ColumnaTablero` is a drop target named after its state. A drop on a different column goes
 * to `manos.mover`, run through `manos.ejecutar`. Orders that wait for payment have a separate
 * section outside the drag context.
 */
import { DndContext, type DragEndEvent, DragOverlay, pointerWithin, useDroppable } from '@dnd-kit/core';
import { type ReactNode, useDeferredValue, useState } from 'react';
import type { PedidoListado } from '../../../../comun/tipos/pedido.ts';
import { Boton } from '../../../components/Boton.tsx';
import { BotonBorrarColumna } from '../../../components/pedido/BotonBorrarColumna.tsx';
import { CabezaDeColumna } from '../../../components/pedido/CabezaDeColumna.tsx';
import estilos from '../../../components/pedido/Columnas.module.css';
import { Vacio } from '../../../components/Vacio.tsx';
import { clases } from '../../../utils/clases.ts';
import { type ManosDeTarjeta, TarjetaArrastrable, TarjetaPedido } from '../tarjeta/TarjetaPedido.tsx';
import { SIN_ANUNCIOS, usarSensores } from './arrastre.ts';
import type { Novedades } from './novedades.ts';
import { type Columna, columnaDeEstado, type Pestana } from './pestanas.ts';

/** As many cards as a column of a till's screen shows at once: the rest are drawn right after the first frame. */
const PRIMERAS_TARJETAS = 6;

interface PropsComunes {
  /** Those that pass the search, newest first. */
  pedidos: readonly PedidoListado[];
  manos: ManosDeTarjeta;
  /**
   * Receives just the orders shown in that column, so a running search narrows what is handed over
   * for deletion.
   */
  onBorrar(pedidos: readonly PedidoListado[], columna: string): void;
}

interface PropsDeColumnas extends PropsComunes {
  pestana: Pestana;
  enLineas: boolean;
  buscando: boolean;
  novedades: Novedades;
  /** Finished orders of earlier days that are not loaded. */
  anteriores: number;
  /**
   * Its promise lets the button show «Cargando…» while older orders arrive.
   */
  onVerMas(): Promise<void>;
}

/** The columns of a tab, side by side; a card is dragged from one to another. */
export function Columnas({ pedidos, anteriores, onVerMas, ...comunes }: PropsDeColumnas) {
  // `comunes` still includes `pestana` and `manos`, and is passed whole to each column.
  const { pestana, manos } = comunes;
  // The order as it was when the drag began; both the overlay and the drop use it.
  const [arrastrado, ponerArrastrado] = useState<PedidoListado>();

  // Clearing the state first removes the floating copy at once. `arrastrado` still holds the order
  // below, because a setter does not change the value of the current render.
  function alSoltar({ over }: DragEndEvent) {
    ponerArrastrado(undefined);
    // Outside every column `over` is null, so no column is found and the drop does nothing.
    const columna = pestana.columnas.find(({ estado }) => estado === over?.id);
    // Compares columns rather than states, so letting a card go in its own column makes no call.
    if (!arrastrado || !columna || columna.estado === columnaDeEstado(arrastrado.estado, pestana)) return;
    void manos.ejecutar(() => manos.mover(arrastrado, columna, pestana));
  }

  return (
    <DndContext
      sensors={usarSensores()}
      collisionDetection={pointerWithin}
      accessibility={SIN_ANUNCIOS}
      autoScroll={false}
      onDragStart={({ active }) => ponerArrastrado(pedidos.find(({ id }) => id === active.id))}
      onDragEnd={alSoltar}
      onDragCancel={() => ponerArrastrado(undefined)}
    >
      <div className={estilos.columnas}>
        {pestana.columnas.map((columna) => (
          <ColumnaTablero
            key={columna.estado}
            columna={columna}
            pedidos={pedidos.filter(({ estado }) => columnaDeEstado(estado, pestana) === columna.estado)}
            {...comunes}
          >
            {columna.estado === 'entregado' && anteriores > 0 && (
              <Boton className={estilos.ancho} ocupado="Cargando…" onClick={onVerMas}>
                Ver pedidos más antiguos (quedan {anteriores})
              </Boton>
            )}
          </ColumnaTablero>
        ))}
      </div>
      <DragOverlay dropAnimation={null}>
        {arrastrado && (
          <div className={estilos.copia} inert>
            <TarjetaPedido
              pedido={arrastrado}
              recuerdo={comunes.novedades.get(arrastrado.id)}
              {...{ pestana, manos }}
            />
          </div>
        )}
      </DragOverlay>
    </DndContext>
  );
}

/**
 * Here `pedidos` holds only the orders of this column, already filtered by `Columnas`.
 */
interface PropsDeColumna extends Omit<PropsDeColumnas, 'anteriores' | 'onVerMas'> {
  columna: Columna;
  children: ReactNode;
}

function ColumnaTablero({ columna, pedidos, pestana, manos, ...props }: PropsDeColumna) {
  const { estado, titulo, peso } = columna;
  // The id must be the column's `estado`, since `alSoltar` finds the target column by it.
  const { setNodeRef, isOver } = useDroppable({ id: estado });
  // The first render gets 6 and a deferred one follows with no limit. A column of 40 orders paints
  // 6 cards, then all 40, while its heading says 40 from the start. Later renders are not cut back
  // to 6.
  const cuantas = useDeferredValue(Number.POSITIVE_INFINITY, PRIMERAS_TARJETAS);
  return (
    <section
      ref={setNodeRef}
      className={clases(estilos.columna, estilos[estado], isOver && estilos.destino)}
      style={{ flexGrow: peso }}
      aria-label={titulo}
    >
      <CabezaDeColumna
        titulo={titulo}
        cuantos={pedidos.length}
        onBorrar={() => props.onBorrar(pedidos, titulo)}
      />
      <div className={clases(estilos.tarjetas, props.enLineas && estilos.enLineas)}>
        {pedidos.slice(0, cuantas).map((pedido) => (
          <TarjetaArrastrable
            key={pedido.id}
            recuerdo={props.novedades.get(pedido.id)}
            {...{ pedido, pestana, manos }}
          />
        ))}
        {pedidos.length === 0 && (
          <Vacio className={estilos.ancho}>{props.buscando ? 'Sin resultados' : 'Sin pedidos'}</Vacio>
        )}
        {props.children}
      </div>
    </section>
  );
}

/** Kiosk orders that wait for their payment: in no column yet, and not to be dragged into one. */
export function EsperaDeKiosko({ pedidos, manos, onBorrar }: PropsComunes) {
  // With nobody waiting the whole section disappears, unlike a column, which stays with its «Sin
  // pedidos».
  if (pedidos.length === 0) return null;
  return (
    <section
      className={clases(estilos.columna, estilos.espera)}
      aria-label="Pedidos del kiosko en espera de pago"
    >
      <header>
        <h2>
          En espera <span>{pedidos.length}</span>
        </h2>
        <p>Su comanda de cocina sale cuando se cobra o el cliente elige pagar en efectivo.</p>
        <BotonBorrarColumna
          cuantos={pedidos.length}
          columna="En espera"
          onBorrar={() => onBorrar(pedidos, 'En espera')}
        />
      </header>
      <div className={estilos.tarjetas}>
        {pedidos.map((pedido) => (
          <TarjetaPedido key={pedido.id} pedido={pedido} manos={manos} />
        ))}
      </div>
    </section>
  );
}
