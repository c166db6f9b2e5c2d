// The installation's plain options, read with one request and shared by every screen of the window.
import { useEffect } from 'react';
import { crearAlmacen, usarAlmacen } from '../almacen.ts';
import { clienteApi, clienteApiDeFondo } from '../servidor/clienteApi.ts';
import { conectarSocket } from '../servidor/conectarSocket.ts';

/** Raised after a personal option changes on this window. */
export const EVENTO_OPCIONES_PERSONALES = 'tavol:opciones-personales';

export type Ajustes = Readonly<Record<string, string>>;

const almacen = crearAlmacen<Ajustes>({});
let lecturas = 0;
let leidosEn = 0;
let vigilando = false;

/** Reads the options again unless they were read less than `frescoMs` ago; a failure keeps the ones at hand. */
export async function leerAjustes(frescoMs = 0): Promise<void> {
  if (Date.now() - leidosEn < frescoMs) return;
  leidosEn = Date.now();
  const mia = ++lecturas;
  try {
    const entradas = await clienteApiDeFondo.getConfig();
    if (mia !== lecturas) return; // something has changed since it was asked for
    const nuevos = Object.fromEntries(entradas.map(({ clave, valor }) => [clave, valor ?? '']));
    if (JSON.stringify(nuevos) !== JSON.stringify(almacen.leer())) almacen.poner(nuevos);
  } catch {
    leidosEn = 0;
  }
}

/** Stores a plain option; this window's readers have it as soon as the server does. */
export async function guardarAjuste(clave: string, valor: string): Promise<void> {
  await clienteApi.setConfig(clave, valor);
  almacen.poner((antes) => ({ ...antes, [clave]: valor }));
  void leerAjustes(); // A read that is on its way may be older than this.
}

function vigilar(): void {
  if (vigilando) return;
  vigilando = true;
  const releer = () => void leerAjustes();
  window.addEventListener(EVENTO_OPCIONES_PERSONALES, releer);
  const socket = conectarSocket();
  socket.on('connect', releer);
  socket.on('datos:cambio', (datos?: { ambito?: string }) => {
    if (!datos?.ambito || datos.ambito === 'config') releer();
  });
}

/** For what happens at a touch: the options as the screens have them. */
export const ajustesAhora = almacen.leer;

/** Every plain option by its key, kept current; a key that is not set is absent. */
export function usarAjustes(): Ajustes {
  useEffect(() => {
    vigilar();
    void leerAjustes(1_000);
  }, []);
  return usarAlmacen(almacen);
}
