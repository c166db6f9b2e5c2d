import { type Cubrir, queHay } from './escudo.ts';
import { TOCABLE, type Toque, ultimoToque } from './toques.ts';

const SORDERA_MS = 400;
/** For what is marked `data-delicado`: it outlasts a slow double tap too. */
const SORDERA_LARGA_MS = 900;
/** As far as a finger strays. */
const DESVIO_REM = 1.75;

/**
 * The second tap of a double one. When something else comes to stand where the last touch fell (a dialog opens or
 * closes, a list moves up), that spot is covered, and the finger that is still tapping there does nothing.
 */
export function cubrirLoTocado(cubrir: Cubrir): void {
  let toque: Toque | undefined;
  let habia: Element | undefined;
  new MutationObserver(() => {
    if (toque !== ultimoToque()) {
      toque = ultimoToque();
      habia = toque?.tocado;
    }
    if (!toque) return;
    const hay = queHay(toque.x, toque.y, TOCABLE);
    if (hay === habia) return;
    habia = hay;
    const trasCerrar = toque.cerradoHasta - Date.now();
    const sordera = queHay(toque.x, toque.y, '[data-delicado]') ? SORDERA_LARGA_MS : SORDERA_MS;
    cubrir([alrededorDe(toque, hay, trasCerrar > 0)], Math.max(sordera, trasCerrar));
  }).observe(document.body, { childList: true, subtree: true });
}

/** The newcomer whole, and as much around the touch as a finger strays. */
function alrededorDe({ x, y, sitio }: Toque, hay: Element | undefined, conSitio: boolean): DOMRect {
  const desvio = DESVIO_REM * Number.parseFloat(getComputedStyle(document.documentElement).fontSize);
  return abarcar([
    new DOMRect(x - desvio, y - desvio, 2 * desvio, 2 * desvio),
    ...(hay ? [hay.getBoundingClientRect()] : []),
    ...(conSitio ? [sitio] : []),
  ]);
}

/** The smallest box around all of them. */
function abarcar(cajas: readonly DOMRect[]): DOMRect {
  const [x, y] = [Math.min(...cajas.map(({ left }) => left)), Math.min(...cajas.map(({ top }) => top))];
  const derecha = Math.max(...cajas.map(({ right }) => right));
  return new DOMRect(x, y, derecha - x, Math.max(...cajas.map(({ bottom }) => bottom)) - y);
}
