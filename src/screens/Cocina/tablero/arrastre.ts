import { PointerSensor, useSensor, useSensors } from '@dnd-kit/core';

const PUNTERO = { activationConstraint: { distance: 8 } };

/** A press that moves less than 8 px is a tap. */
export const usarSensores = () => useSensors(useSensor(PointerSensor, PUNTERO));

/** The kit's own announcements are English, and whatever is dragged here can be done without dragging. */
export const SIN_ANUNCIOS = {
  screenReaderInstructions: { draggable: '' },
  announcements: {
    onDragStart: () => undefined,
    onDragOver: () => undefined,
    onDragEnd: () => undefined,
    onDragCancel: () => undefined,
  },
};
