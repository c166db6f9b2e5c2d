// Long reads leave the loop that serves the tills: a thread makes their whole body, serialising included.
import { Worker } from 'node:worker_threads';
import { fallo } from '../utils/fallo.ts';
import { fueraDePeticion } from '../utils/segundoPlano.ts';
import type { Lecturas } from './lecturas.ts';

type Nombre = keyof Lecturas;
/**
 * Drops the first parameter, the base: the thread opens its own, and callers pass only the rest.
 */
type Argumentos<N extends Nombre> = Parameters<Lecturas[N]> extends [unknown, ...infer A] ? A : never;

export interface Encargo {
  id: number;
  nombre: Nombre;
  argumentos: unknown[];
}

export type Entrega = { id: number } & ({ cuerpo: Uint8Array } | { error: Error; campos: object });

export type Lector = ReturnType<typeof crearLector>;

export function crearLector(dbPath: string, guion: URL = new URL('./hilo.ts', import.meta.url)) {
  // Reads sent and not yet answered, by id. Each leaves with its answer, or all together when the
  // thread ends.
  const esperas = new Map<number, PromiseWithResolvers<Buffer>>();
  let hilo: Worker | undefined;
  let encargos = 0;
  let cerrado = false;

  function arrancar(): Worker {
    // Without the empty `execArgv` the thread would inherit the flags of the main process.
    const nuevo = new Worker(guion, { workerData: dbPath, execArgv: [] });
    nuevo.on('message', (entrega: Entrega) => {
      const espera = esperas.get(entrega.id);
      esperas.delete(entrega.id);
      if ('error' in entrega) return espera?.reject(Object.assign(entrega.error, entrega.campos));
      // Wraps the memory that arrived without copying it. It takes the whole underlying buffer, so
      // the sender's array has to fill its own.
      espera?.resolve(Buffer.from(entrega.cuerpo.buffer));
    });
    // An `error` event with no listener would throw in the main process. The waiting reads are
    // settled by `exit`, which follows.
    nuevo.on('error', (error) => console.error('[lector]', error));
    // Also runs after `cerrar`, so reads still held at the close are refused and not left waiting.
    // Emptying `hilo` lets the next read start another thread.
    nuevo.on('exit', () => {
      hilo = undefined;
      for (const { reject } of esperas.values()) reject(interrumpida());
      esperas.clear();
    });
    return nuevo;
  }

  /** The finished body: JSON text or the bytes of a file. */
  async function cuerpo<N extends Nombre>(nombre: N, ...argumentos: Argumentos<N>): Promise<Buffer> {
    if (cerrado) throw interrumpida();
    hilo ??= fueraDePeticion(arrancar);
    const id = ++encargos;
    // Sending before the wait is noted is sound, since an answer can only arrive in a later turn.
    // If an argument cannot be cloned, this throws and no entry is left behind.
    hilo.postMessage({ id, nombre, argumentos } satisfies Encargo);
    const espera = Promise.withResolvers<Buffer>();
    esperas.set(id, espera);
    return espera.promise;
  }

  return {
    cuerpo,
    /** For a small result that the caller goes on with: parsing it does take the loop's time. */
    datos: async <N extends Nombre>(
      nombre: N,
      ...argumentos: Argumentos<N>
    ): Promise<Awaited<ReturnType<Lecturas[N]>>> => JSON.parse(String(await cuerpo(nombre, ...argumentos))),
    cerrar(): void {
      cerrado = true;
      void hilo?.terminate();
    },
  };
}

/**
 * A function, so that each refused read gets an error of its own.
 */
const interrumpida = () => fallo('La consulta se ha interrumpido. Vuelve a intentarlo.', 503);
