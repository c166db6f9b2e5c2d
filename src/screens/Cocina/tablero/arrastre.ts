import { PointerSensor, useSensor, useSensors } from '@dnd-kit/core';

/** A press that moves less than this is a tap. */
export const PX_DE_UN_TOQUE = 8;

const AL_MOVER = { activationConstraint: { distance: PX_DE_UN_TOQUE } };
/** With a finite tolerance the move would cancel the drag that it is to start. */
const AL_MOVER_O_MANTENER = {
  activationConstraint: { distance: PX_DE_UN_TOQUE, delay: 250, tolerance: Number.POSITIVE_INFINITY },
};

/** With `alMantener` a press that is held still picks the thing up too. */
export const usarSensores = ({ alMantener = false } = {}) =>
  useSensors(useSensor(PointerSensor, alMantener ? AL_MOVER_O_MANTENER : AL_MOVER));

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
