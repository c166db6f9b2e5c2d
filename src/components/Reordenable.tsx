import {
  type CollisionDetection,
  closestCenter,
  DndContext,
  type DragEndEvent,
  KeyboardSensor,
  PointerSensor,
  rectIntersection,
  type UniqueIdentifier,
  useSensor,
  useSensors,
} from '@dnd-kit/core';
import {
  arrayMove,
  rectSortingStrategy,
  SortableContext,
  sortableKeyboardCoordinates,
  useSortable,
  verticalListSortingStrategy,
} from '@dnd-kit/sortable';
import { GripVertical } from 'lucide-react';
import { type ReactNode, useMemo } from 'react';
import { clases } from '../utils/clases.ts';
import estilos from './Reordenable.module.css';

interface PropsDeReordenable<E> {
  elementos: readonly E[];
  idDe(elemento: E): UniqueIdentifier;
  /** Names the handle: «Mover Bebidas». */
  nombreDe(elemento: E): string;
  /** Gets every element in its new order. */
  alReordenar(elementos: E[]): void;
  /** Elements side by side in a grid, which `className` lays out; else one under another. */
  rejilla?: boolean;
  /** Without handles. */
  fija?: boolean;
  className?: string;
  /** Draws one element, with the handle wherever it fits. The handle stays the same while nothing is dragged. */
  children(elemento: E, asa: ReactNode): ReactNode;
}

const PUNTERO = { activationConstraint: { distance: 8 } };
const TECLADO = { coordinateGetter: sortableKeyboardCoordinates };
const ACCESIBILIDAD = {
  screenReaderInstructions: {
    draggable: 'Pulsa espacio para cogerlo, las flechas para moverlo y espacio para soltarlo.',
  },
  announcements: {
    onDragStart: () => 'Cogido.',
    onDragOver: () => undefined,
    onDragEnd: () => 'Soltado.',
    onDragCancel: () => 'Se queda donde estaba.',
  },
};

/** What is let go clear of every element stays where it was. */
const dondeCae: CollisionDetection = (arrastre) =>
  rectIntersection(arrastre).length ? closestCenter(arrastre) : [];

/** A list or grid whose elements change places by their handle; the rest of each one still scrolls and taps. */
export function Reordenable<E>({
  elementos,
  idDe,
  nombreDe,
  alReordenar,
  rejilla,
  fija,
  className,
  children,
}: PropsDeReordenable<E>) {
  const sensores = useSensors(useSensor(PointerSensor, PUNTERO), useSensor(KeyboardSensor, TECLADO));
  const ids = elementos.map(idDe);

  function alSoltar({ active, over }: DragEndEvent) {
    const [desde, hasta] = [ids.indexOf(active.id), over ? ids.indexOf(over.id) : -1];
    if (desde >= 0 && hasta >= 0 && desde !== hasta) alReordenar(arrayMove([...elementos], desde, hasta));
  }

  return (
    <DndContext
      sensors={sensores}
      collisionDetection={dondeCae}
      accessibility={ACCESIBILIDAD}
      onDragEnd={alSoltar}
    >
      <SortableContext items={ids} strategy={rejilla ? rectSortingStrategy : verticalListSortingStrategy}>
        <ul className={className}>
          {elementos.map((elemento) => (
            <Elemento
              key={idDe(elemento)}
              id={idDe(elemento)}
              nombre={nombreDe(elemento)}
              fijo={Boolean(fija)}
              libre={Boolean(rejilla)}
            >
              {(asa) => children(elemento, asa)}
            </Elemento>
          ))}
        </ul>
      </SortableContext>
    </DndContext>
  );
}

interface PropsDeElemento {
  id: UniqueIdentifier;
  nombre: string;
  fijo: boolean;
  /** It follows the finger sideways too. */
  libre: boolean;
  children(asa: ReactNode): ReactNode;
}

function Elemento({ id, nombre, fijo, libre, children }: PropsDeElemento) {
  const { attributes, listeners, setNodeRef, setActivatorNodeRef, transform, transition, isDragging } =
    useSortable({ id, disabled: fijo, attributes: { roleDescription: 'asa' } });
  const asa = useMemo(
    () =>
      !fijo && (
        <button
          type="button"
          ref={setActivatorNodeRef}
          className={estilos.asa}
          title="Arrastrar para reordenar"
          aria-label={`Mover ${nombre}`}
          {...attributes}
          {...listeners}
        >
          <GripVertical aria-hidden />
        </button>
      ),
    [fijo, nombre, attributes, listeners, setActivatorNodeRef],
  );
  return (
    <li
      ref={setNodeRef}
      className={clases(isDragging && estilos.cogido)}
      style={{
        transform: transform ? `translate(${libre ? transform.x : 0}px, ${transform.y}px)` : undefined,
        transition,
      }}
    >
      {children(asa)}
    </li>
  );
}
