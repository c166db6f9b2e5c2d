import { puente } from './puente.ts';

declare global {
  interface Window {
    __dialogosNativosInstalados?: boolean;
  }
}

const SEGUNDO_INTENTO_MS = 150;

const reenfocar = (): void => {
  try {
    puente.posConfig?.reenfocarVentana?.().catch(() => {});
  } catch {
    // The answer of the dialog counts, whatever becomes of the focus.
  }
};

/** After a native dialog the desktop window is left without keyboard focus: asks the shell for it back. */
export function instalarDialogosNativos(): void {
  if (window.__dialogosNativosInstalados) return;
  window.__dialogosNativosInstalados = true;
  const conReenfoque =
    <A extends unknown[], R>(dialogo: (...datos: A) => R) =>
    (...datos: A): R => {
      try {
        return dialogo.apply(window, datos);
      } finally {
        reenfocar();
        setTimeout(reenfocar, SEGUNDO_INTENTO_MS);
      }
    };
  window.confirm = conReenfoque(window.confirm);
  window.alert = conReenfoque(window.alert);
}
