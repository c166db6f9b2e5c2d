// Short notices over the screen: news from elsewhere, and failures that no screen shows in its place.
import { crearAlmacen } from './almacen.ts';

export type TipoAviso = 'ok' | 'error';

interface Aviso {
  id: number;
  tipo: TipoAviso;
  texto: string;
}

export const avisos = crearAlmacen<readonly Aviso[]>([]);

let contador = 0;

/**
 * Shows a notice that leaves by itself after `ms`; 0 keeps it until it is closed. A passing failure that comes again
 * takes the place of its first notice.
 */
export function avisar(tipo: TipoAviso, texto: string, ms = 8_000): void {
  const id = ++contador;
  const otraVez = (aviso: Aviso) =>
    tipo === 'error' && ms > 0 && aviso.tipo === tipo && aviso.texto === texto;
  avisos.poner((antes) => [...antes.filter((aviso) => !otraVez(aviso)), { id, tipo, texto }]);
  if (ms > 0) setTimeout(() => cerrarAviso(id), ms);
}

export const cerrarAviso = (id: number): void =>
  avisos.poner((antes) => antes.filter((aviso) => aviso.id !== id));
