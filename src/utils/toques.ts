// The second tap of a double one: what it falls on must be what was touched.

const SORDERA_MS = 400;
/** For what is marked `data-delicado`: it outlasts a slow double tap too. */
const SORDERA_LARGA_MS = 900;
const TOCABLE = 'button, a, input, textarea';

interface Toque {
  x: number;
  y: number;
  tocado: Element | undefined;
}

/**
 * When something else comes to stand where the last touch fell (a dialog opens or closes, a list moves up), that
 * spot is covered for a moment, and the finger that is still tapping there does nothing.
 */
export function cubrirLoTocado(): void {
  let toque: Toque | undefined;
  let reloj: ReturnType<typeof setTimeout> | undefined;
  const escudo = document.createElement('div');
  escudo.ariaHidden = 'true';
  escudo.style.cssText = 'position: fixed; z-index: 9999';
  escudo.addEventListener('mousedown', (evento) => evento.preventDefault()); // the focus stays where it is

  const queHay = (x: number, y: number, clase = TOCABLE): Element | undefined =>
    document
      .elementsFromPoint(x, y)
      .find((elemento) => elemento !== escudo)
      ?.closest(clase) ?? undefined;

  /** Covers the newcomer whole, and as much around the touch as a finger strays. */
  function cubrir({ x, y, tocado }: Toque): void {
    const { top, right, bottom, left } = tocado?.getBoundingClientRect() ?? new DOMRect(x, y);
    const lado = (borde: string, centro: string) => `min(${borde}, ${centro} - 1.75rem)`;
    escudo.style.inset = [
      lado(`${top}px`, `${y}px`),
      lado(`100vw - ${right}px`, `100vw - ${x}px`),
      lado(`100vh - ${bottom}px`, `100vh - ${y}px`),
      lado(`${left}px`, `${x}px`),
    ].join(' ');
    if (!escudo.isConnected) document.body.append(escudo);
    clearTimeout(reloj);
    reloj = setTimeout(
      () => escudo.remove(),
      queHay(x, y, '[data-delicado]') ? SORDERA_LARGA_MS : SORDERA_MS,
    );
  }

  document.addEventListener(
    'pointerdown',
    ({ target, clientX: x, clientY: y }) => {
      if (target !== escudo) toque = { x, y, tocado: queHay(x, y) };
    },
    { capture: true, passive: true },
  );
  new MutationObserver(() => {
    if (!toque) return;
    const ahora = queHay(toque.x, toque.y);
    if (ahora === toque.tocado) return;
    toque.tocado = ahora;
    cubrir(toque);
  }).observe(document.body, { childList: true, subtree: true });
}
