// The finger: where it came down last, and how far that press has got.
import { esEscudo, queHay } from './escudo.ts';

/** After a touch that closed its dialog: whoever doubts that it was felt tries again a second later. */
const SORDERA_TRAS_CERRAR_MS = 1200;
export const TOCABLE = 'button, a, input, textarea';
/** Cards too: they are pressed as a whole, and hold buttons. */
export const CONTROL = `${TOCABLE}, [role=button]`;

export interface Toque {
  readonly x: number;
  readonly y: number;
  readonly tocado: Element | undefined;
  /** Where that stood. */
  readonly sitio: DOMRect;
  readonly control: Element | undefined;
  /** Until when whatever comes out from under the dialog that it closed stays covered. */
  cerradoHasta: number;
}

/** None on what is covered: that touch does nothing. */
let ultimo: Toque | undefined;
/** The finger is down; then its mouse events come, up to the click. */
let fase: 'libre' | 'abajo' | 'clic' = 'libre';

export const ultimoToque = (): Toque | undefined => ultimo;

/** The touch that a finger is making now. */
export const toqueEnCurso = (): Toque | undefined => (fase === 'libre' ? undefined : ultimo);

export const estaPulsando = (): boolean => fase === 'clic';

export function seguirPulsaciones(): void {
  const alCapturar = { capture: true, passive: true };
  document.addEventListener(
    'pointerdown',
    ({ target, clientX: x, clientY: y }) => {
      if (esEscudo(target)) return;
      const tocado = queHay(x, y, TOCABLE);
      const sitio = tocado?.getBoundingClientRect() ?? new DOMRect(x, y);
      ultimo = { x, y, tocado, sitio, control: queHay(x, y, CONTROL), cerradoHasta: 0 };
      fase = 'abajo';
    },
    alCapturar,
  );
  document.addEventListener(
    'mousedown',
    ({ target }) => {
      if (!esEscudo(target)) fase = 'clic';
    },
    alCapturar,
  );
  // A long press has no click; whoever types has ended it.
  for (const fin of ['mouseup', 'pointercancel', 'keydown'])
    document.addEventListener(
      fin,
      () => {
        fase = 'libre';
      },
      alCapturar,
    );
}

/**
 * For what a field does as it is left: were it to move or disable the button whose press has left it, that press
 * would do nothing. It waits for the click, if one is to come.
 */
export const trasElClic = (): Promise<void> =>
  new Promise((resolver) => {
    if (!estaPulsando()) return resolver();
    document.addEventListener('mouseup', () => setTimeout(resolver), { capture: true, once: true });
  });

/** For a dialog that closes by a touch which may be meant twice: what comes out from under it stays covered longer. */
export function cubrirAlCerrar(): void {
  if (ultimo) ultimo.cerradoHasta = Date.now() + SORDERA_TRAS_CERRAR_MS;
}
