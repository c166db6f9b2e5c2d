import { crearReserva } from '../../utils/reserva.ts';

/** What a PIN or a password remembers of the wrong ones. */
export interface Intentos {
  fallos: number;
  /** Until when it is locked; 0 when it never was. */
  bloqueo: number;
}

/** They count from here while they cannot be stored: a full disk lets nobody guess on. */
export const intentosSinAnotar = crearReserva<Intentos>();
