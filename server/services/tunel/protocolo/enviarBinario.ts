// A large body is not sent with `fetch`, which keeps all of it in memory in case it has to send it again.
import { type IncomingMessage, request } from 'node:http';
import { buffer } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';

interface Envio {
  method: string;
  headers: Record<string, string>;
  signal: AbortSignal;
}

/** It follows no redirection. */
export async function enviarBinario(url: string, envio: Envio, cuerpo: Blob): Promise<Response> {
  const headers = {
    ...envio.headers,
    'Content-Type': 'application/octet-stream',
    'Content-Length': cuerpo.size,
    // Asked to close, a server that refuses before the end of the body would cut off its own answer.
    Connection: 'keep-alive',
  };
  const peticion = request(url, { ...envio, headers, agent: false });
  try {
    const respuesta = await new Promise<IncomingMessage>((resolver, rechazar) => {
      peticion.on('response', resolver).on('error', rechazar);
      pipeline(cuerpo.stream(), peticion).catch(rechazar);
    });
    const leido = await buffer(respuesta);
    return new Response(leido.length ? leido : null, {
      status: respuesta.statusCode,
      headers: respuesta.headers as Record<string, string>,
    });
  } finally {
    peticion.destroy();
  }
}
