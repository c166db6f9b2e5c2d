import { puente } from '../puente.ts';

/** Where the principal's server is: told by the desktop program, else the page's own origin. */
export const urlApi = (): string => puente.posConfig?.apiBaseUrl || globalThis.location?.origin || '';

export const canalActual = (): 'barra' | 'kiosco' => puente.posConfig?.canal || 'barra';

export const esModoTerminal = (): boolean => puente.posConfig?.modo === 'cliente';

export const tokenTerminal = (): string => puente.posConfig?.terminalToken || '';

export interface AvisoDelPrincipal {
  ok: boolean;
  revocado?: boolean;
  noAutorizado?: boolean;
}

/** Tells a terminal's link guard what a request has just shown of the principal. */
export function avisarPrincipal(detail: AvisoDelPrincipal): void {
  if (esModoTerminal()) window.dispatchEvent(new CustomEvent('tavol:principal', { detail }));
}
