// A touch must fall on what it was aimed at: what has just come or moved under the finger is covered for a moment.

const SORDERA_MS = 400;
/** For what is marked `data-delicado`: it outlasts a slow double tap too. */
const SORDERA_LARGA_MS = 900;
/** After a touch that closed its dialog: whoever doubts that it was felt tries again a second later. */
const SORDERA_TRAS_CERRAR_MS = 1200;
const TOCABLE = 'button, a, input, textarea';
/** Cards too: they are pressed as a whole, and hold buttons. */
const CONTROL = `${TOCABLE}, [role=button]`;
const ESCUDO = 'data-escudo';

/** From the press to its click. */
let pulsando = false;

export const estaPulsando = (): boolean => pulsando;

export function seguirPulsaciones(): void {
  // A long press has no click; whoever types has ended it.
  for (const paso of ['mousedown', 'mouseup', 'keydown'])
    document.addEventListener(
      paso,
      () => {
        pulsando = paso === 'mousedown';
      },
      { capture: true, passive: true },
    );
}

/**
 * For what a field does as it is left: were it to move or disable the button whose press has left it, that press
 * would do nothing. It waits for the click, if one is to come.
 */
export const trasElClic = (): Promise<void> =>
  new Promise((resolver) => {
    if (!pulsando) return resolver();
    document.addEventListener('mouseup', () => setTimeout(resolver), { capture: true, once: true });
  });

/** Something over the screen that takes touches and does nothing with them. */
function crearEscudo() {
  let reloj: ReturnType<typeof setTimeout> | undefined;
  const escudo = document.createElement('div');
  escudo.setAttribute(ESCUDO, '');
  escudo.ariaHidden = 'true';
  escudo.style.cssText = 'position: fixed; z-index: 9999';
  escudo.addEventListener('mousedown', (evento) => evento.preventDefault()); // the focus stays where it is
  return (inset: string, ms: number, recorte = ''): void => {
    escudo.style.inset = inset;
    escudo.style.clipPath = recorte;
    if (!escudo.isConnected) document.body.append(escudo);
    clearTimeout(reloj);
    reloj = setTimeout(() => escudo.remove(), ms);
  };
}

const esEscudo = (elemento: EventTarget | null): boolean =>
  elemento instanceof Element && elemento.hasAttribute(ESCUDO);

const queHay = (x: number, y: number, clase = TOCABLE): Element | undefined =>
  document
    .elementsFromPoint(x, y)
    .find((elemento) => !esEscudo(elemento))
    ?.closest(clase) ?? undefined;

let cerradoHasta = 0;

/** For a dialog that closes by a touch which may be meant twice: what comes out from under it stays covered longer. */
export function cubrirAlCerrar(): void {
  cerradoHasta = Date.now() + SORDERA_TRAS_CERRAR_MS;
}

/** The smallest box around all of them. */
function abarcar(cajas: readonly DOMRect[]): DOMRect {
  const [x, y] = [Math.min(...cajas.map(({ left }) => left)), Math.min(...cajas.map(({ top }) => top))];
  const derecha = Math.max(...cajas.map(({ right }) => right));
  return new DOMRect(x, y, derecha - x, Math.max(...cajas.map(({ bottom }) => bottom)) - y);
}

interface Toque {
  x: number;
  y: number;
  /** What stands there now. */
  tocado: Element | undefined;
  /** Where the control that was touched stood. */
  sitio: DOMRect;
}

/**
 * The second tap of a double one. When something else comes to stand where the last touch fell (a dialog opens or
 * closes, a list moves up), that spot is covered, and the finger that is still tapping there does nothing.
 */
export function cubrirLoTocado(): void {
  let toque: Toque | undefined;
  const poner = crearEscudo();

  /** Covers the newcomer whole, and as much around the touch as a finger strays. */
  function cubrir({ x, y, tocado, sitio }: Toque): void {
    const trasCerrar = cerradoHasta - Date.now();
    const cubiertos = [
      tocado?.getBoundingClientRect() ?? new DOMRect(x, y),
      ...(trasCerrar > 0 ? [sitio] : []),
    ];
    const { top, right, bottom, left } = abarcar(cubiertos);
    const lado = (borde: string, centro: string) => `min(${borde}, ${centro} - 1.75rem)`;
    const inset = [
      lado(`${top}px`, `${y}px`),
      lado(`100vw - ${right}px`, `100vw - ${x}px`),
      lado(`100vh - ${bottom}px`, `100vh - ${y}px`),
      lado(`${left}px`, `${x}px`),
    ].join(' ');
    const sordera = queHay(x, y, '[data-delicado]') ? SORDERA_LARGA_MS : SORDERA_MS;
    poner(inset, Math.max(sordera, trasCerrar));
  }

  document.addEventListener(
    'pointerdown',
    ({ target, clientX: x, clientY: y }) => {
      if (esEscudo(target)) return;
      cerradoHasta = 0;
      const tocado = queHay(x, y);
      toque = { x, y, tocado, sitio: tocado?.getBoundingClientRect() ?? new DOMRect(x, y) };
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

/**
 * The touch that was aimed before the screen changed. Where news from elsewhere (an order that comes in, a line that
 * another device adds) moves controls, both their old and their new places are covered. What the user's own touches
 * move is not: his hand knows where it goes.
 */
export function cubrirLoMovido(): void {
  const poner = crearEscudo();
  let sitios = new Map<Element, DOMRect>();
  let enSusManos = false;
  let cita = 0;
  /** Where the finger is down, until its click. */
  let pulsando: { x: number; y: number; tocado: Element | undefined } | undefined;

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
  document.addEventListener(
    'pointerdown',
    ({ clientX: x, clientY: y }) => {
      pulsando = { x, y, tocado: queHay(x, y, CONTROL) };
    },
    { capture: true, passive: true },
  );
  const alSoltar = () => {
    pulsando = undefined;
  };
  for (const fin of ['click', 'pointercancel'])
    document.addEventListener(fin, alSoltar, { capture: true, passive: true });
  /** It has moved, but not from under the finger that presses it: covered, it would lose its click. */
  const siguePulsado = (control: Element): boolean =>
    pulsando?.tocado !== undefined &&
    control.contains(pulsando.tocado) &&
    pulsando.tocado === queHay(pulsando.x, pulsando.y, CONTROL);

  // What has been scrolled stands where the user brought it.
  document.addEventListener('scroll', () => sitios.clear(), { capture: true, passive: true });
  document.addEventListener('scrollend', medirLuego, { capture: true, passive: true });
  window.addEventListener('resize', medirLuego);

  new MutationObserver(() => {
    if (enSusManos) return medirLuego();
    const antes = sitios;
    medir();
    const tapados = [...sitios].flatMap(([control, ahora]) => {
      const anterior = antes.get(control);
      const tapar =
        anterior && seHaMovido(anterior, ahora) && estaALaVista(control, ahora) && !siguePulsado(control);
      return tapar ? [anterior, ahora] : [];
    });
    if (!tapados.length) return;
    // Just those places: what stands between them has not moved, and goes on taking touches.
    const contornos = tapados.map(({ x, y, width, height }) => `M${x} ${y}h${width}v${height}h${-width}z`);
    poner('0px', SORDERA_MS, `path('${contornos.join('')}')`);
  }).observe(document.body, { childList: true, characterData: true, subtree: true });
}

/** Half the height of the smallest control: by less, a finger still meets what it was aimed at. */
const DESLIZ_PX = 20;

const seHaMovido = (antes: DOMRect, ahora: DOMRect): boolean =>
  antes.width > 0 &&
  ahora.width > 0 &&
  Math.max(Math.abs(ahora.x - antes.x), Math.abs(ahora.y - antes.y)) > DESLIZ_PX;

/** Neither out of the window nor behind a dialog. */
function estaALaVista(control: Element, { x, y, width, height }: DOMRect): boolean {
  const hay = queHay(x + width / 2, y + height / 2, '*');
  return hay !== undefined && control.contains(hay);
}
