// What the start-up card shows, and when it lets the program open.
import type { EstadoArranqueMaster } from '../../../comun/tipos/enlace.ts';

export type EstadoDePaso = 'en_curso' | 'hecho' | 'error' | 'omitido' | 'pendiente';

export interface Veredicto {
  abrir: boolean;
  paso1: EstadoDePaso;
  paso2: EstadoDePaso;
}

/** The update check, the second step, has no say yet: once the first is passed the program opens. */
export function decidirArranque(master: EstadoArranqueMaster | null): Veredicto {
  switch (master?.fase) {
    case 'ok':
      return { abrir: true, paso1: 'hecho', paso2: 'omitido' };
    case 'no_aplica':
    case 'abierta_sin_conexion':
      return { abrir: true, paso1: 'omitido', paso2: 'omitido' };
    case 'sin_conexion':
      return { abrir: false, paso1: master.activando ? 'en_curso' : 'error', paso2: 'pendiente' };
    default:
      return { abrir: false, paso1: 'en_curso', paso2: 'pendiente' };
  }
}

export function tituloDeArranque(master: EstadoArranqueMaster | null, { paso1 }: Veredicto): string {
  if (master?.activando) return 'Activando Tavol';
  return paso1 === 'error' ? 'Sin conexión con el servidor' : 'Abriendo Tavol';
}
