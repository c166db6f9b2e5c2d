import { type Cubrir, queHay } from './escudo.ts';
import { CONTROL, toqueEnCurso } from './toques.ts';

const SORDERA_MS = 400;
/** Half the height of the smallest control: by less, a finger still meets what it was aimed at. */
const DESLIZ_PX = 20;

/**
 * The touch that was aimed before the screen changed. Where news from elsewhere (an order that comes in, a line that
 * another device adds) moves controls, both their old and their new places are covered. What the user's own touches
 * move is not: his hand knows where it goes.
 */
export function cubrirLoMovido(cubrir: Cubrir): void {
  let sitios = new Map<Element, DOMRect>();
  let enSusManos = false;
  let cita = 0;

  /** What is scrolled too far off to be drawn stays out: asking for its place would lay it out. */
  const medir = () => {
    const controles = [...document.querySelectorAll(CONTROL)].filter((control) =>
      control.checkVisibility({ contentVisibilityAuto: true }),
    );
    sitios = new Map(controles.map((control) => [control, control.getBoundingClientRect()]));
  };
  /** His own touch waits for nothing: the places are looked up again once its answer has been drawn. */
  const medirLuego = () => {
    sitios.clear();
    if (cita) return;
    cita = requestIdleCallback(
      () => {
        cita = 0;
        medir();
      },
      { timeout: 100 },
    );
  };
  const alActuar = () => {
    enSusManos = true;
    setTimeout(() => {
      enSusManos = false;
    });
  };
  for (const gesto of ['pointerdown', 'pointerup', 'click', 'keydown', 'input'])
    document.addEventListener(gesto, alActuar, { capture: true, passive: true });

  // What has been scrolled stands where the user brought it.
  document.addEventListener('scroll', () => sitios.clear(), { capture: true, passive: true });
  document.addEventListener('scrollend', medirLuego, { capture: true, passive: true });
  window.addEventListener('resize', medirLuego);

  new MutationObserver(() => {
    if (enSusManos) return medirLuego();
    const antes = sitios;
    medir();
    const movidos = [...sitios].flatMap(([control, ahora]) => {
      const anterior = antes.get(control);
      const tapar =
        anterior && seHaMovido(anterior, ahora) && estaALaVista(control, ahora) && !siguePulsado(control);
      return tapar ? [anterior, ahora] : [];
    });
    if (movidos.length) cubrir(movidos, SORDERA_MS);
  }).observe(document.body, { childList: true, characterData: true, subtree: true });
}

const seHaMovido = (antes: DOMRect, ahora: DOMRect): boolean =>
  antes.width > 0 &&
  ahora.width > 0 &&
  Math.max(Math.abs(ahora.x - antes.x), Math.abs(ahora.y - antes.y)) > DESLIZ_PX;

/** Neither out of the window nor behind a dialog. */
function estaALaVista(control: Element, { x, y, width, height }: DOMRect): boolean {
  const hay = queHay(x + width / 2, y + height / 2, '*');
  return hay !== undefined && control.contains(hay);
}

/** It has moved, but not from under the finger that presses it: covered, it would lose its click. */
function siguePulsado(control: Element): boolean {
  const toque = toqueEnCurso();
  return (
    toque?.control !== undefined &&
    control.contains(toque.control) &&
    toque.control === queHay(toque.x, toque.y, CONTROL)
  );
}
