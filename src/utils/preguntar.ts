// Asks before what cannot be undone.
import { crearAlmacen } from './almacen.ts';

export interface Pregunta {
  titulo: string;
  /** What is lost. */
  texto?: string;
  /** The answer that goes ahead, a verb: «Quitar». */
  seguir: string;
  /** The safe answer, and what Escape and a tap outside mean. */
  volver?: string;
}

interface PreguntaAbierta extends Pregunta {
  id: number;
  responder(sigue: boolean): void;
}

export const preguntas = crearAlmacen<readonly PreguntaAbierta[]>([]);

let contador = 0;

/** True when the user goes ahead. */
export function preguntar(pregunta: Pregunta): Promise<boolean> {
  return new Promise((resolver) => {
    const id = ++contador;
    const responder = (sigue: boolean) => {
      preguntas.poner((antes) => antes.filter((otra) => otra.id !== id));
      resolver(sigue);
    };
    preguntas.poner((antes) => [...antes, { ...pregunta, id, responder }]);
  });
}
