// What lies over the screen (dialogs, open lists), in order: only the topmost hears Escape and Enter.
import { useEffect, useRef } from 'react';
import { usarUltima } from './usarUltima.ts';

interface Capa {
  alEscapar?: (() => void) | undefined;
  /** Called by Enter where no button, form or text area takes it. */
  alAceptar?: (() => void) | undefined;
}

const capas: { current: Capa }[] = [];

export const hayCapas = (): boolean => capas.length > 0;

const TOMA_EL_INTRO = 'button, a, textarea, form, [role="button"], [contenteditable="true"]';

/** Dialogs call it for the keys pressed inside them; those pressed anywhere else are heard here. */
export function alPulsarTecla(evento: KeyboardEvent): void {
  const capa = capas.at(-1)?.current;
  if (!capa || evento.defaultPrevented) return;
  if (evento.key === 'Escape' && capa.alEscapar) {
    evento.preventDefault();
    capa.alEscapar();
  }
  const destino = evento.target instanceof Element ? evento.target : null;
  if (evento.key === 'Enter' && !evento.repeat && capa.alAceptar && !destino?.closest(TOMA_EL_INTRO)) {
    evento.preventDefault();
    capa.alAceptar();
  }
}

/** Puts a layer on top for as long as `activa`; gives a test for being the topmost now. */
export function usarCapa(capa: Capa, activa = true): () => boolean {
  const ultima = usarUltima(capa);
  const esPrimera = useRef(() => capas.at(-1) === ultima);
  useEffect(() => {
    if (!activa) return;
    if (capas.length === 0) document.addEventListener('keydown', alPulsarTecla);
    capas.push(ultima);
    return () => {
      capas.splice(capas.indexOf(ultima), 1);
      if (capas.length === 0) document.removeEventListener('keydown', alPulsarTecla);
    };
  }, [activa, ultima]);
  return esPrimera.current;
}
