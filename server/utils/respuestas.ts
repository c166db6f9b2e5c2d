import { extname } from 'node:path';
import type { Response } from 'express';
import { intentar } from './segundoPlano.ts';

/** Answers a finished body. `res.send` would go through all of it once more, to make its ETag. */
export function enviarCuerpo(res: Response, cuerpo: Buffer, tipo = 'application/json; charset=utf-8'): void {
  res.set({ 'Content-Type': tipo, 'Content-Length': String(cuerpo.length) }).end(cuerpo);
}

/** Answers a file to be saved; its name, in plain ASCII, gives the type. */
export function enviarArchivo(res: Response, cuerpo: Buffer, nombre: string): void {
  res.type(extname(nombre)).set('Content-Disposition', `attachment; filename="${nombre}"`);
  enviarCuerpo(res, cuerpo, res.get('Content-Type'));
}

/** Runs `trabajo` once the answer is sent. The `finish` event never comes when the caller is gone by then. */
export function alResponder(res: Response, trabajo: () => void): void {
  const end = res.end.bind(res) as (...args: unknown[]) => Response;
  res.end = ((...args: unknown[]) => {
    end(...args);
    intentar('[server] tras responder:', trabajo);
    return res;
  }) as typeof res.end;
}
