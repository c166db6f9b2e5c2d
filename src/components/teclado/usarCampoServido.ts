import { useEffect, useRef, useState } from 'react';
import { leerAjustes } from '../../utils/ajustes/ajustes.ts';
import { admiteTeclado, type CampoDeTexto, CLASE_TECLADO, tipoDeTeclado } from '../../utils/teclado.ts';
import { estaPulsando } from '../../utils/toques.ts';

const FRESCURA_OPCION_MS = 60_000;
/** A field focused longer than this after the last press was focused by the program. */
const TRAS_UN_TOQUE_MS = 700;
const REPOSO_DEL_FOCO_MS = 150;

interface CampoServido {
  campo: CampoDeTexto;
  /** Its own input mode, which it gets back. */
  modo: string | null;
  /** Each taking has another number. */
  toma: number;
}

let tomas = 0;

/** The field that the keyboard serves: taken by a press, kept while the focus goes from field to field. */
export function usarCampoServido(activo: boolean): { servido: CampoServido | null; soltar(): void } {
  const [servido, ponerServido] = useState<CampoServido | null>(null);
  const soltar = useRef(() => {});

  useEffect(() => {
    if (!activo) return;
    let actual: CampoServido | null = null;
    let ultimoToque = 0;
    let reposo: ReturnType<typeof setTimeout> | undefined;

    const soltarCampo = () => {
      if (!actual) return;
      const { campo, modo } = actual;
      if (modo === null) campo.removeAttribute('inputmode');
      else campo.setAttribute('inputmode', modo);
      actual = null;
      despedida.disconnect();
      ponerServido(null);
    };
    const tomar = (campo: CampoDeTexto) => {
      if (actual?.campo === campo) return;
      soltarCampo();
      const modo = campo.getAttribute('inputmode');
      campo.dataset.modoTeclado = tipoDeTeclado(campo.type, modo ?? '', campo.getAttribute('step') ?? '');
      campo.setAttribute('inputmode', 'none'); // keeps the system's own keyboard closed
      actual = { campo, modo, toma: ++tomas };
      ponerServido(actual);
      despedida.observe(document.body, { childList: true, subtree: true });
    };
    const alTocar = () => {
      ultimoToque = Date.now();
    };
    const alTeclear = ({ key }: KeyboardEvent) => {
      if (key === 'Tab') alTocar();
    };
    const alPulsar = ({ target }: MouseEvent) => {
      alTocar();
      const elemento = target as Element | null;
      if (elemento === document.activeElement && admiteTeclado(elemento)) tomar(elemento);
    };
    const alEnfocar = ({ target }: FocusEvent) => {
      const elemento = target as Element | null;
      if (!admiteTeclado(elemento)) return;
      if (actual || Date.now() - ultimoToque < TRAS_UN_TOQUE_MS) tomar(elemento);
      void leerAjustes(FRESCURA_OPCION_MS);
    };
    const alDesenfocar = () => {
      // Quick touches elsewhere do not put it off.
      reposo ??= setTimeout(() => {
        reposo = undefined;
        const enfocado = document.activeElement;
        if (!actual || admiteTeclado(enfocado)) return;
        // A dialog grows back when the keyboard leaves: not under a button that is still held down.
        if (document.querySelector('button:active')) alDesenfocar();
        else if (enfocado?.closest(`.${CLASE_TECLADO}`)) actual.campo.focus();
        else soltarCampo();
      }, REPOSO_DEL_FOCO_MS);
    };
    // The keyboard leaves with its field, or it would cover the next touch; a field that follows at once gets it.
    // A field that goes as it is left does not take it from under the press that left it: `alDesenfocar` does, later.
    const despedida = new MutationObserver(() => {
      if (!actual || actual.campo.isConnected || estaPulsando()) return;
      soltarCampo();
      alTocar();
    });

    soltar.current = soltarCampo;
    const escucha = new AbortController();
    const { signal } = escucha;
    document.addEventListener('pointerdown', alTocar, { capture: true, signal });
    document.addEventListener('keydown', alTeclear, { capture: true, signal });
    document.addEventListener('click', alPulsar, { capture: true, signal });
    document.addEventListener('focusin', alEnfocar, { signal });
    document.addEventListener('focusout', alDesenfocar, { signal });
    return () => {
      escucha.abort();
      clearTimeout(reposo);
      soltarCampo();
    };
  }, [activo]);

  return { servido, soltar: () => soltar.current() };
}
