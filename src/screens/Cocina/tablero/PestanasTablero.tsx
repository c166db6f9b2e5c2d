/*
 * Draws the tabs as a strip where a tap opens one and a drag moves it. The order and the active
 * tab belong to the hook whose result arrives as props; the strip itself keeps only a deadline.
 * Every end of a drag, cancelled or not, sets that deadline, and clicks before it are ignored,
 * since the browser may send one when the pointer is released.
 */
import { DndContext, type DragEndEvent, pointerWithin } from '@dnd-kit/core';
import { arrayMove, horizontalListSortingStrategy, SortableContext, useSortable } from '@dnd-kit/sortable';
import { RotateCcw } from 'lucide-react';
import { useRef } from 'react';
import { Boton } from '../../../components/Boton.tsx';
import kit from '../../../components/Pestanas.module.css';
import { clases } from '../../../utils/clases.ts';
import { PX_DE_UN_TOQUE, SIN_ANUNCIOS, usarSensores } from './arrastre.ts';
import estilos from './PestanasTablero.module.css';
import type { Pestana } from './pestanas.ts';
import type { usarPestanas } from './usarPestanas.ts';

const SORDA_TRAS_ARRASTRAR_MS = 150;
const RESTABLECER = 'Volver al orden original de las pestañas';

interface PropsDePestanas extends ReturnType<typeof usarPestanas> {
  cuentaDe(pestana: Pestana): number;
}

export function PestanasTablero({
  pestanas,
  activa,
  cuentaDe,
  elegir,
  reordenar,
  restablecer,
}: PropsDePestanas) {
  const ids = pestanas.map(({ id }) => id);
  // Held in a ref because nothing drawn depends on it; starting at 0 lets the first click through.
  const sordaHasta = useRef(0);
  const alAcabar = () => {
    sordaHasta.current = performance.now() + SORDA_TRAS_ARRASTRAR_MS;
  };

  // The distance is measured in a straight line: 6 px across and 5 down is about 7.8, within the
  // limit of 8, and opens the tab; 6 and 6 is about 8.5 and counts as a drag.
  function alSoltar({ active, over, delta }: DragEndEvent) {
    alAcabar();
    // Picked up and put down where it was, it has been tapped slowly.
    if (Math.hypot(delta.x, delta.y) <= PX_DE_UN_TOQUE) elegir(String(active.id));
    else if (over && over.id !== active.id) {
      // The tab takes the place of the one it is dropped on: dragging a onto c turns a, b, c into
      // b, c, a. Dropped outside the tabs, `over` is null and the order stays.
      reordenar(arrayMove(ids, ids.indexOf(String(active.id)), ids.indexOf(String(over.id))));
    }
  }

  return (
    <div className={estilos.tira}>
      <DndContext
        sensors={usarSensores({ alMantener: true })}
        collisionDetection={pointerWithin}
        accessibility={SIN_ANUNCIOS}
        onDragEnd={alSoltar}
        onDragCancel={alAcabar}
      >
        <SortableContext items={ids} strategy={horizontalListSortingStrategy}>
          <div className={kit.pestanas} role="tablist" aria-label="Pedidos">
            {pestanas.map((pestana) => (
              <PestanaArrastrable
                key={pestana.id}
                pestana={pestana}
                cuenta={cuentaDe(pestana)}
                activa={pestana.id === activa.id}
                onElegir={() => performance.now() >= sordaHasta.current && elegir(pestana.id)}
              />
            ))}
          </div>
        </SortableContext>
      </DndContext>
      {restablecer && (
        <Boton
          tono="llano"
          icono={RotateCcw}
          title={RESTABLECER}
          aria-label={RESTABLECER}
          onClick={restablecer}
        />
      )}
    </div>
  );
}

interface PropsDePestana {
  pestana: Pestana;
  cuenta: number;
  activa: boolean;
  onElegir(): void;
}

function PestanaArrastrable({ pestana, cuenta, activa, onElegir }: PropsDePestana) {
  // Any scale in `transform` is left out below, so a tab slides without its text being stretched.
  const { listeners, setNodeRef, transform, transition, isDragging } = useSortable({ id: pestana.id });
  return (
    <button
      ref={setNodeRef}
      type="button"
      role="tab"
      className={clases(kit.pestana, estilos.pestana, isDragging && estilos.cogida)}
      style={{
        transform: transform ? `translate(${transform.x}px, ${transform.y}px)` : undefined,
        transition,
      }}
      aria-selected={activa}
      title="Toca para abrir. Arrástrala para cambiarla de sitio."
      onClick={onElegir}
      {...listeners}
    >
      {pestana.titulo}
      <span data-ninguno={cuenta === 0 || undefined}>{cuenta}</span>
    </button>
  );
}
