// Whatever opens a snapshot or a staged base takes seconds, so it runs in a thread that lives for that one call.
import { Worker } from 'node:worker_threads';
import { fueraDePeticion } from '../../utils/segundoPlano.ts';

export interface Encargo {
  modulo: string;
  nombre: string;
  argumentos: unknown[];
}

export type Entrega = { resultado: unknown } | { mensaje: string; campos: object };

type Funcion = (...argumentos: never[]) => unknown;

/** Gives the way to call the functions of that module. It answers once the thread has let go of every file. */
export const enHilo =
  <M extends Record<keyof M, Funcion>>(modulo: URL) =>
  <N extends keyof M & string>(nombre: N, ...argumentos: Parameters<M[N]>) =>
    new Promise<Awaited<ReturnType<M[N]>>>((resolver, fallar) => {
      const workerData: Encargo = { modulo: modulo.href, nombre, argumentos };
      const guion = new URL('./hilo.ts', import.meta.url);
      const hilo = fueraDePeticion(() => new Worker(guion, { workerData, execArgv: [] }));
      let entrega: Entrega = { mensaje: 'La copia se ha interrumpido.', campos: {} };
      hilo.on('message', (recibida: Entrega) => {
        entrega = recibida;
      });
      hilo.on('error', fallar);
      hilo.on('exit', () => {
        if ('resultado' in entrega) resolver(entrega.resultado as Awaited<ReturnType<M[N]>>);
        else fallar(Object.assign(new Error(entrega.mensaje), entrega.campos));
      });
    });
