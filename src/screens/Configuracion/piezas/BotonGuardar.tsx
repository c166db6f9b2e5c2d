import { type ComponentProps, useId } from 'react';
import { Boton } from '../../../components/Boton.tsx';

/** Marks what holds something unsaved, with how it is saved. */
export const sinGuardar = (pendiente: boolean, comoSeGuarda: string) => ({
  'data-sin-guardar': pendiente ? comoSeGuarda : undefined,
});

/** The button that saves what has been typed in a section; `pendiente` while there is something to save. */
export function BotonGuardar({ pendiente, ...resto }: ComponentProps<typeof Boton> & { pendiente: boolean }) {
  return (
    <Boton
      id={useId()}
      {...sinGuardar(pendiente, 'se guarda con su propio botón')}
      disabled={!pendiente}
      {...resto}
    />
  );
}

const marcasDe = (dentroDe: HTMLElement | null) => [
  ...(dentroDe?.querySelectorAll<HTMLElement>('[data-sin-guardar]') ?? []),
];
const pestanaDe = (marca: HTMLElement) => marca.closest<HTMLElement>('[data-pestana]')?.dataset.pestana;

/** The first such mark, and what to say of it. */
export function bloqueSinGuardar(dentroDe: HTMLElement | null) {
  const [marca] = marcasDe(dentroDe);
  return (
    marca && {
      marca,
      pestana: pestanaDe(marca),
      titulo: marca.closest('section[aria-label]')?.ariaLabel,
      comoSeGuarda: marca.dataset.sinGuardar,
    }
  );
}

/** The tabs that hold one. */
export const pestanasSinGuardar = (dentroDe: HTMLElement | null) => marcasDe(dentroDe).map(pestanaDe);

/** Whether a section waits for its button to be pressed. What saves itself goes along when the screen is left. */
export const faltaPulsarGuardar = (dentroDe: HTMLElement | null): boolean =>
  marcasDe(dentroDe).some((marca) => marca instanceof HTMLButtonElement);
