// On/off switches of this installation. The server's value counts; the window's mirror serves until it arrives.
import { useEffect } from 'react';
import { type Ajustes, ajustesAhora, usarAjustes } from './ajustes.ts';

/**
 * `clave` is the key in the server's options and, prefixed with `opcion_`, in `localStorage`, so
 * renaming one drops both stored answers. `porDefecto` counts only when neither place holds a
 * usable value.
 */
export interface OpcionApp {
  clave: string;
  etiqueta: string;
  ayuda: string;
  porDefecto: boolean;
  /** Its label names this kitchen when the kitchen has a name. */
  cocina?: number;
}

export const OPCIONES_APP: readonly OpcionApp[] = [
  {
    clave: 'app_teclado_pantalla',
    etiqueta: 'Teclado en pantalla (para pantallas táctiles)',
    ayuda:
      'Al tocar un campo de texto o de números se abre un teclado con letras y números, para escribir sin teclado físico. Desmárcalo si tienes teclado.',
    porDefecto: true,
  },
  {
    clave: 'app_mostrar_avisador',
    etiqueta: 'Mostrar la opción del avisador en Pedidos',
    ayuda:
      'Al hacer un pedido en el local, enseña el campo «Avisador nº» junto al de la mesa y, al aceptarlo o cobrarlo sin haberlo puesto, pregunta qué avisador lleva.',
    porDefecto: true,
  },
  {
    clave: 'app_mostrar_solo_web',
    etiqueta: 'Mostrar la pestaña «Web» en Pedidos',
    ayuda: 'Una pestaña con los pedidos que llegan por la carta web.',
    porDefecto: true,
  },
  {
    clave: 'app_mostrar_solo_kiosko',
    etiqueta: 'Mostrar la pestaña «Kiosko» en Pedidos',
    ayuda: 'Una pestaña con los pedidos hechos en el kiosko.',
    porDefecto: true,
  },
  {
    clave: 'app_mostrar_pestana_cocina1',
    etiqueta: 'Mostrar la pestaña de la cocina 1 en Pedidos',
    ayuda: 'Los pedidos que lleva esa cocina, para su pantalla.',
    porDefecto: true,
    cocina: 1,
  },
  {
    clave: 'app_mostrar_pestana_cocina2',
    etiqueta: 'Mostrar la pestaña de la cocina 2 en Pedidos',
    ayuda: 'Los pedidos que lleva esa cocina, para su pantalla.',
    porDefecto: true,
    cocina: 2,
  },
  {
    clave: 'app_quitar_qr_comandas',
    etiqueta: 'Quitar QR de pago de las comandas',
    ayuda:
      'No se imprime el código QR de pago en la comanda principal (el ticket del cliente y el de reparto). Las comandas de cocina nunca llevan QR.',
    porDefecto: false,
  },
  {
    clave: 'app_productos_pequenos',
    etiqueta: 'Fichas de productos pequeñas (en Productos)',
    ayuda: 'Más productos a la vez en pantalla. Desmárcalo para ver las fichas en tamaño grande.',
    porDefecto: true,
  },
];

/**
 * A key that is not in the list counts as on, so a mistyped key gives true instead of an error.
 */
const porDefecto = (clave: string): boolean =>
  OPCIONES_APP.find((opcion) => opcion.clave === clave)?.porDefecto ?? true;

/** The window's mirror of the option; undefined when it holds none. */
function leerOpcionApp(clave: string): boolean | undefined {
  // Reading `localStorage` can throw where the browser denies storage; that is treated like an
  // empty mirror.
  try {
    const valor = localStorage.getItem(`opcion_${clave}`);
    // Just the exact words count. A missing entry or other text gives undefined, not false, so
    // that the `??` in `estaActiva` goes on to the default.
    return valor === 'si' || valor === 'no' ? valor === 'si' : undefined;
  } catch {
    return undefined;
  }
}

function guardarEspejo(clave: string, activa: boolean): void {
  try {
    localStorage.setItem(`opcion_${clave}`, activa ? 'si' : 'no');
  } catch {
    // The mirror only saves a first moment with the default.
  }
}

/**
 * The order is server, mirror, default. With 'no' on the server and 'si' in the mirror the answer
 * is false; with nothing on the server that same mirror gives true. A server value of blanks trims
 * to '' and counts as not set, while other text than 'si' means off.
 */
const estaActiva = (clave: string, ajustes: Ajustes): boolean => {
  const valor = ajustes[clave]?.trim();
  return valor ? valor === 'si' : (leerOpcionApp(clave) ?? porDefecto(clave));
};

/** For what happens at a touch. */
export const opcionAppAhora = (clave: string): boolean => estaActiva(clave, ajustesAhora());

/** Whether the option is on, from the first frame. */
export function usarOpcionApp(clave: string): boolean {
  const ajustes = usarAjustes();
  const valor = ajustes[clave]?.trim();
  // Only a value that came from the server is mirrored. Writing the default too would freeze it in
  // this window, and a later change of `porDefecto` would not be seen there.
  useEffect(() => {
    if (valor) guardarEspejo(clave, valor === 'si');
  }, [clave, valor]);
  return estaActiva(clave, ajustes);
}
