// A terminal's writes: each is repeated with the same key until the principal answers,
// so that a network cut neither loses nor doubles it.
import { crearAlmacen } from '../almacen.ts';
import { ErrorApi } from '../errores.ts';

/** Longer than the slowest ticket that the principal prints before it answers. */
export const PLAZO_ENVIO_MS = 30_000;
const ESPERA_ENTRE_INTENTOS_MS = 2_000;

export const MENSAJE_SIN_SABER =
  'No se sabe si el cambio se ha guardado: el PC principal no ha contestado. Compruébalo antes de repetirlo.';

/** Requests that change things but save no business data: losing one costs nothing but asking again. */
const NO_GUARDAN = [
  /^\/api\/(usuarios\/(login|logout|elevar|web-reparto\/enviar)|uploads|pantalla-cliente\/(venta|cobro|gracias|cancelar)|actualizaciones|arranque|backup|copia-nube|tunel|terminal|red|impresora|panel|twilio|reset-fabrica|relevo)(\/|$)/,
  /^\/api\/pedidos\/(comprobar-pin-|avisos-alergenos)/,
  /\/(edicion|probar|probar-cajon|comprobar|previsualizar|reimprimir|imprimir|imprimir-ticket|imprimir-a4|guardar-pdf|paquete|enviar|hoja-ruta|reenviar-notificacion|sincronizar-carta)$/,
];

export function esUnGuardado(ruta: string, metodo = 'GET'): boolean {
  if (metodo === 'GET') return false;
  const camino = ruta.split('?', 1)[0] ?? '';
  return !NO_GUARDAN.some((patron) => patron.test(camino));
}

/** A fresh request key. `randomUUID` does not exist on pages served by plain HTTP. */
export const nuevaClaveEnvio = (): string =>
  Array.from(crypto.getRandomValues(new Uint8Array(16)), (octeto) =>
    octeto.toString(16).padStart(2, '0'),
  ).join('');

export function crearColaDeEspera() {
  /** What gives up each of them. */
  const enEspera = crearAlmacen<readonly ((error: Error) => void)[]>([]);
  const cortada = crearAlmacen(false);
  return {
    /** The terminal's pings tell whether the principal is out of reach. */
    marcarCorte: cortada.poner,
    /** Calls `f` while the network is cut, now or later; it gives what ends that. */
    alCortarse(f: () => void): () => void {
      const mirar = () => cortada.leer() && f();
      mirar();
      return cortada.suscribir(mirar);
    },
    suscribir: enEspera.suscribir,
    cuantos: () => enEspera.leer().length,
    abandonarTodo(): void {
      const abandonados = enEspera.leer();
      enEspera.poner([]);
      for (const abandonar of abandonados) abandonar(new ErrorApi(MENSAJE_SIN_SABER));
    },
    /** `abandonar` is called when the user gives up. It gives what takes the write out again. */
    entrar(abandonar: (error: Error) => void): () => void {
      enEspera.poner((antes) => [...antes, abandonar]);
      return () => enEspera.poner((antes) => antes.filter((otro) => otro !== abandonar));
    },
  };
}

export type ColaDeEspera = ReturnType<typeof crearColaDeEspera>;

export const colaEnvios = crearColaDeEspera();

const pausa = (): Promise<void> => new Promise((seguir) => setTimeout(seguir, ESPERA_ENTRE_INTENTOS_MS));

const hayQueRepetir = (error: unknown): boolean =>
  error instanceof ErrorApi && (error.sinConexion || (error.status === 409 && error.codigo === 'EN_CURSO'));

/** Runs the attempt again until the principal has answered it, or the user gives up. */
export async function enviarHastaQueLlegue<T>(
  intento: () => Promise<T>,
  { cola = colaEnvios, esperar = pausa }: { cola?: ColaDeEspera; esperar?: () => Promise<void> } = {},
): Promise<T> {
  let salir: (() => void) | undefined;
  const abandono = Promise.withResolvers<never>();
  const entrar = () => {
    salir ??= cola.entrar(abandono.reject);
  };
  // With its cable pulled, an attempt hangs until its time is up: it is shown as waiting long before.
  const dejarDeMirar = cola.alCortarse(entrar);
  try {
    for (;;) {
      try {
        return await Promise.race([intento(), abandono.promise]);
      } catch (error) {
        if (!hayQueRepetir(error)) throw error;
        entrar();
        await Promise.race([esperar(), abandono.promise]);
      }
    }
  } finally {
    dejarDeMirar();
    salir?.();
  }
}
