// What a window remembers of its screens. Reading never fails a screen; a failed write is ignored.
import { useEffect, useState } from 'react';

const PREFIJO = 'tavol_memoria_';

const leer = (deposito: () => Storage, clave: string): unknown => {
  try {
    const texto = deposito().getItem(clave);
    return texto === null ? undefined : JSON.parse(texto);
  } catch {
    return undefined;
  }
};

const guardar = (deposito: () => Storage, clave: string, valor: unknown): void => {
  try {
    if (valor === undefined) deposito().removeItem(clave);
    else deposito().setItem(clave, JSON.stringify(valor));
  } catch {
    // Full or forbidden storage: the screen works on without memory.
  }
};

const deSesion = () => sessionStorage;
const local = () => localStorage;

/** Lasts until the window closes. A value outside `permitidos` gives the default. */
export function leerMemoria<T>(clave: string, porDefecto: T, permitidos?: readonly T[]): T {
  const valor = leer(deSesion, PREFIJO + clave) as T | undefined;
  return valor === undefined || (permitidos && !permitidos.includes(valor)) ? porDefecto : valor;
}

export const guardarMemoria = (clave: string, valor: unknown): void =>
  guardar(deSesion, PREFIJO + clave, valor);

/** Like `useState`, but a screen finds its value again when it comes back. */
export function recordarEstado<T>(clave: string, inicial: T | (() => T), permitidos?: readonly T[]) {
  const [valor, ponerValor] = useState(() =>
    leerMemoria(clave, typeof inicial === 'function' ? (inicial as () => T)() : inicial, permitidos),
  );
  useEffect(() => guardarMemoria(clave, valor), [clave, valor]);
  return [valor, ponerValor] as const;
}

/** Lasts across restarts of the program, as JSON under exactly this key. */
export const leerLocal = <T>(clave: string): T | undefined => leer(local, clave) as T | undefined;

export const guardarLocal = (clave: string, valor: unknown): void => guardar(local, clave, valor);

/** A word kept across restarts as it stands, not as JSON. */
export function leerTextoLocal(clave: string): string | null {
  try {
    return localStorage.getItem(clave);
  } catch {
    return null;
  }
}

export function guardarTextoLocal(clave: string, texto: string): void {
  try {
    localStorage.setItem(clave, texto);
  } catch {
    // Full or forbidden storage: the choice lasts while the screen is open.
  }
}
