const ESCUDO = 'data-escudo';

/** Covers these places of the window for that long. */
export type Cubrir = (lugares: readonly DOMRect[], ms: number) => void;

/**
 * Something over the screen that takes touches and does nothing with them. Each place stays covered for its own time,
 * whatever is covered after it; what stands between them goes on taking touches.
 */
export function crearEscudo(): Cubrir {
  const tapados = new Set<{ contornos: string }>();
  const escudo = document.createElement('div');
  escudo.setAttribute(ESCUDO, '');
  escudo.ariaHidden = 'true';
  escudo.style.cssText = 'position: fixed; inset: 0; z-index: 9999';
  escudo.addEventListener('mousedown', (evento) => evento.preventDefault()); // the focus stays where it is

  function poner(): void {
    escudo.style.clipPath = `path('${[...tapados].map(({ contornos }) => contornos).join('')}')`;
    if (!tapados.size) escudo.remove();
    else if (!escudo.isConnected) document.body.append(escudo);
  }

  return (lugares, ms) => {
    const contornos = lugares.map(contornoDe);
    const tapado = { contornos: contornos.join('') };
    tapados.add(tapado);
    poner();
    setTimeout(() => {
      tapados.delete(tapado);
      poner();
    }, ms);
  };
}

/**
 * Up to whole pixels: a press comes down between two of them and its click comes up on one, and at an edge between them
 * only the click would meet the shield.
 */
function contornoDe({ left, top, right, bottom }: DOMRect): string {
  const [x, y, fin, fondo] = [Math.floor(left), Math.floor(top), Math.ceil(right), Math.ceil(bottom)];
  return `M${x} ${y}H${fin}V${fondo}H${x}z`;
}

export const esEscudo = (elemento: EventTarget | null): boolean =>
  elemento instanceof Element && elemento.hasAttribute(ESCUDO);

/** What stands there, covered or not, as a part of the nearest element that `clase` selects. */
export const queHay = (x: number, y: number, clase: string): Element | undefined =>
  document
    .elementsFromPoint(x, y)
    .find((elemento) => !esEscudo(elemento))
    ?.closest(clase) ?? undefined;
