// Where the last touch fell.
let ultimo: { x: number; y: number } | undefined;

if (typeof document !== 'undefined') {
  document.addEventListener(
    'pointerdown',
    (evento) => {
      ultimo = { x: evento.clientX, y: evento.clientY };
    },
    { capture: true, passive: true },
  );
}

/** The last touch fell where this element stands now. */
export function recienTocado(elemento: Element): boolean {
  if (!ultimo) return false;
  const { left, right, top, bottom } = elemento.getBoundingClientRect();
  return ultimo.x >= left && ultimo.x <= right && ultimo.y >= top && ultimo.y <= bottom;
}
