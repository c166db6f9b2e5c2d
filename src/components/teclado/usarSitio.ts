import { type CSSProperties, type PointerEvent, useLayoutEffect, useRef, useState } from 'react';
import { type CampoDeTexto, vaArriba } from '../../utils/teclado.ts';

const RECOLOCAR_MS = 80;
const MARGEN_CAMPO = 4;

interface Esquina {
  left: number;
  top: number;
}

/** Where the user dragged the keyboard; it stays there until the window is loaded again. */
let posicionArrastrada: Esquina | undefined;

/** The veil of the dialog that is leaving room for the keyboard. */
let veloConHueco: HTMLElement | undefined;

/**
 * Where the keyboard stands: under the dialog that it serves, the keypad over a right column marked
 * `data-sitio-teclado`, beside what a screen marks `data-sin-tapar`, else off its field; or where it was dragged by
 * its handle.
 */
export function usarSitio(campo: CampoDeTexto, distribucion: unknown) {
  const panel = useRef<HTMLDivElement>(null);
  const [sitio, ponerSitio] = useState<CSSProperties>();

  // biome-ignore lint/correctness/useExhaustiveDependencies: another layout has another height.
  useLayoutEffect(() => {
    if (!panel.current) return;
    const velo = campo.closest('[aria-modal]')?.parentElement;
    if (velo && !posicionArrastrada) return hacerHueco(velo, panel.current, campo);
    ponerSitio(
      posicionArrastrada
        ? sitioArrastrado(posicionArrastrada, panel.current)
        : sitioEnPantalla(campo, panel.current),
    );
    const reloj = setTimeout(() => {
      if (panel.current && seTocan(campo, panel.current)) campo.scrollIntoView({ block: 'center' });
    }, RECOLOCAR_MS);
    return () => clearTimeout(reloj);
  }, [campo, distribucion]);

  function alArrastrar(evento: PointerEvent<HTMLDivElement>) {
    const marco = panel.current;
    if (!marco) return;
    const asa = evento.currentTarget;
    const { left, top } = marco.getBoundingClientRect();
    const [dx, dy] = [evento.clientX - left, evento.clientY - top];
    const mover = ({ clientX, clientY }: globalThis.PointerEvent) => {
      posicionArrastrada = { left: clientX - dx, top: clientY - dy };
      ponerSitio(sitioArrastrado(posicionArrastrada, marco));
    };
    asa.setPointerCapture(evento.pointerId);
    asa.addEventListener('pointermove', mover);
    asa.addEventListener('lostpointercapture', () => asa.removeEventListener('pointermove', mover), {
      once: true,
    });
  }

  return { panel, estilo: sitio, alArrastrar };
}

/** Whole inside the window: the letters take twice the room of the keypad that was dragged there. */
function sitioArrastrado({ left, top }: Esquina, panel: HTMLElement): CSSProperties {
  const { width, height } = panel.getBoundingClientRect();
  const dentro = (valor: number, libre: number) => Math.max(0, Math.min(valor, libre));
  return {
    left: dentro(left, window.innerWidth - width),
    top: dentro(top, window.innerHeight - height),
    bottom: 'auto',
    translate: 'none',
  };
}

/** The dialog shrinks to what the keyboard leaves free, foot included; gives what undoes it. */
function hacerHueco(velo: HTMLElement, panel: HTMLElement, campo: CampoDeTexto): () => void {
  veloConHueco = velo;
  velo.style.setProperty('--alto-teclado', `calc(${panel.offsetHeight}px + var(--e3))`);
  campo.scrollIntoView({ block: 'nearest' });
  return () => {
    veloConHueco = undefined;
    // From one field to the next the room is kept, or the dialog would lose its scroll.
    queueMicrotask(() => veloConHueco !== velo && velo.style.removeProperty('--alto-teclado'));
  };
}

function sitioEnPantalla(campo: CampoDeTexto, panel: HTMLElement): CSSProperties | undefined {
  if (campo.dataset.modoTeclado !== 'texto' && document.querySelector('[data-sitio-teclado]')) {
    return { left: 'auto', right: 'var(--e2)', translate: 'none' };
  }
  const libre = document.querySelector('[data-sin-tapar]')?.getBoundingClientRect().left ?? 0;
  if (libre > panel.offsetWidth) {
    return { left: `calc(${libre - panel.offsetWidth}px - var(--e2))`, translate: 'none' };
  }
  const { top, bottom } = campo.getBoundingClientRect();
  const arriba = vaArriba({
    altoVentana: window.innerHeight,
    altoPanel: panel.offsetHeight,
    arribaCampo: top,
    abajoCampo: bottom,
  });
  return arriba ? { top: 'var(--e2)', bottom: 'auto' } : undefined;
}

function seTocan(campo: Element, panel: Element): boolean {
  const [a, b] = [campo.getBoundingClientRect(), panel.getBoundingClientRect()];
  return (
    a.left < b.right && a.right > b.left && a.top < b.bottom + MARGEN_CAMPO && a.bottom > b.top - MARGEN_CAMPO
  );
}
