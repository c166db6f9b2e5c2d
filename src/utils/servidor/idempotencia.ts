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
