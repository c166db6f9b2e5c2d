// Request keys: a body that is sent again is done once.
import { nuevaClaveEnvio } from './envioSeguro.ts';

/** `randomUUID` does not exist on pages served by plain HTTP. */
export const idAleatorio = (): string => globalThis.crypto.randomUUID?.() ?? nuevaClaveEnvio();

/** djb2 over the text's UTF-16 units, in base 36. */
export function huellaTexto(texto: string): string {
  let huella = 5381;
  for (let i = 0; i < texto.length; i++) huella = (Math.imul(huella, 33) + texto.charCodeAt(i)) | 0;
  return (huella >>> 0).toString(36);
}

interface ClaveDeEnvio {
  /** The same key for the same body until `olvidar`. */
  para(cuerpo: unknown): string;
  /** What was sent is settled or gone: the same body is a new request from now on. */
  olvidar(): void;
}

/** `id` is the random half of the keys; its owner keeps it for as long as the request may be repeated. */
export function crearClaveDeEnvio(id: { leer(): string; renovar(): void }): ClaveDeEnvio {
  return {
    para: (cuerpo) => `${id.leer()}-${huellaTexto(JSON.stringify(cuerpo ?? null))}`,
    olvidar: () => id.renovar(),
  };
}

/** For this long somebody may still be trying again: later, the same action is another one. */
const VIGENCIA_MS = 10 * 60_000;

/** Keys of the saves that nobody answered, each by what was being done: trying that again carries the same key. */
export function crearClavesSinRespuesta(ahora: () => number = Date.now) {
  const claves = new Map<string, { clave: string; hasta: number }>();
  return {
    guardar(accion: string, clave: string): void {
      claves.set(accion, { clave, hasta: ahora() + VIGENCIA_MS });
    },
    /** Takes it out: while it is on its way, the same action made beside it is another one. */
    tomar(accion: string): string | undefined {
      const sinRespuesta = claves.get(accion);
      claves.delete(accion);
      return sinRespuesta && sinRespuesta.hasta > ahora() ? sinRespuesta.clave : undefined;
    },
  };
}
