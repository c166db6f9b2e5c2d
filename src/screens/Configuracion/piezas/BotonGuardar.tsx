import { type ComponentProps, useId } from 'react';
import { Boton } from '../../../components/Boton.tsx';

/** The button that saves what has been typed in a section; `pendiente` while there is something to save. */
export function BotonGuardar({ pendiente, ...resto }: ComponentProps<typeof Boton> & { pendiente: boolean }) {
  return <Boton id={useId()} data-sin-guardar={pendiente || undefined} disabled={!pendiente} {...resto} />;
}

/** The first such button that waits to be pressed, and the title of its block. */
export function bloqueSinGuardar(dentroDe: HTMLElement | null) {
  const boton = dentroDe?.querySelector('[data-sin-guardar]');
  return boton && { boton, titulo: boton.closest('section[aria-label]')?.ariaLabel };
}
