// The desktop program's objects; in an ordinary browser, and in tests, none exists.
import type { Puente } from '../../comun/tipos/puente.ts';

export const puente: Partial<Puente> = typeof window === 'undefined' ? {} : window;
