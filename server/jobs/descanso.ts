// When what has failed again and again is tried next.
import { fechaDeUtc } from '../utils/fechas.ts';

const MAX_INTENTOS = 5;
const DESCANSO_MS = 30 * 60_000;

/**
 * After five failures an invoice rests half an hour between one try and the next. A last try that lies in the future
 * means that the clock was put back.
 */
export const descansa = ({ intentos, updated_at }: { intentos: number; updated_at: string }): boolean =>
  intentos >= MAX_INTENTOS && Math.abs(Date.now() - fechaDeUtc(updated_at).getTime()) < DESCANSO_MS;
