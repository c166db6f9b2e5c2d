import { type CSSProperties, type PointerEvent, useLayoutEffect, useRef, useState } from 'react';
import { type CampoDeTexto, vaArriba } from '../../utils/teclado.ts';

const RECOLOCAR_MS = 80;
const MARGEN_CAMPO = 4;

/** Where the user dragged the keyboard; it stays there until the window is loaded again. */
let posicionArrastrada: { left: number; top: number } | undefined;

/** Where the keyboard stands: off the field that it serves, or where it was dragged by its handle. */
export function usarSitio(campo: CampoDeTexto, distribucion: unknown) {
  const panel = useRef<HTMLDivElement>(null);
  const [arriba, ponerArriba] = useState(false);
  const [arrastrada, ponerArrastrada] = useState(posicionArrastrada);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another layout has another height.
  useLayoutEffect(() => {
    if (!panel.current) return;
    const { top, bottom } = campo.getBoundingClientRect();
    ponerArriba(
      vaArriba({
        altoVentana: window.innerHeight,
        altoPanel: panel.current.offsetHeight,
        arribaCampo: top,
        abajoCampo: bottom,
      }),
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
    const { left, top, width, height } = marco.getBoundingClientRect();
    const [dx, dy] = [evento.clientX - left, evento.clientY - top];
    const dentro = (valor: number, libre: number) => Math.max(0, Math.min(valor, libre));
    const mover = ({ clientX, clientY }: globalThis.PointerEvent) => {
      posicionArrastrada = {
        left: dentro(clientX - dx, window.innerWidth - width),
        top: dentro(clientY - dy, window.innerHeight - height),
      };
      ponerArrastrada(posicionArrastrada);
    };
    asa.setPointerCapture(evento.pointerId);
    asa.addEventListener('pointermove', mover);
    asa.addEventListener('lostpointercapture', () => asa.removeEventListener('pointermove', mover), {
      once: true,
    });
  }

  const estilo: CSSProperties | undefined = arrastrada
    ? { ...arrastrada, bottom: 'auto', translate: 'none' }
    : arriba
      ? { top: 'var(--e2)', bottom: 'auto' }
      : undefined;
  return { panel, estilo, alArrastrar };
}

function seTocan(campo: Element, panel: Element): boolean {
  const [a, b] = [campo.getBoundingClientRect(), panel.getBoundingClientRect()];
  return (
    a.left < b.right && a.right > b.left && a.top < b.bottom + MARGEN_CAMPO && a.bottom > b.top - MARGEN_CAMPO
  );
}
