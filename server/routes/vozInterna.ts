// The central server's own voice engine. It comes through the tunnel, and its token is the only thing that opens.
import type { ErrorRequestHandler, Request } from 'express';
import { baseDe, crearRouter } from '../compartidos.ts';
import { exigirParte } from '../partes.ts';
import { consultarCliente } from '../services/clientes/llamadaEntrante.ts';
import { canalDeCartaVoz, cartaParaVoz } from '../services/telefono/cartaAgente.ts';
import { registrarRechazo } from '../services/telefono/llamadasRechazadas.ts';
import { registrarPedido } from '../services/telefono/registroDeVoz.ts';
import { decidirLlamada, tokenValido } from '../services/telefono/vozInterna.ts';
import { type Fallo, fallo } from '../utils/fallo.ts';
import { enviarCuerpo } from '../utils/respuestas.ts';
import { anunciarPedido, responderPedidoNuevo } from './pedidosComun.ts';

export const vozInternaRouter = crearRouter();

const telefonosDe = (req: Request) => exigirParte(req.app, 'telefonosDeLlamada');

// Registered ahead of the routes, so none of them runs without a valid token. The token is checked
// first: a caller without one gets 401 whatever its other headers say.
vozInternaRouter.use((req, res, next) => {
  if (!tokenValido(baseDe(req), req.get('X-Voz-Token')))
    throw fallo('Token de voz inválido o no configurado', 401);
  // Proxies add this header when they pass a request on, so a request that carries it did not come
  // straight from the engine.
  if (req.get('X-Forwarded-For')) {
    throw fallo('Esta ruta solo se usa por dentro del servidor, no por una dirección pública', 403);
  }
  res.set('Cache-Control', 'no-store');
  next();
});

vozInternaRouter.post('/llamada', (req, res) => {
  const { respuesta, rechazo } = decidirLlamada(baseDe(req), req.body ?? {}, telefonosDe(req));
  res.json(respuesta);
  // The rejection is recorded after the answer has been handed over, so the call does not wait for
  // it.
  if (rechazo) registrarRechazo(baseDe(req), '[voz]', 'llamada no atendida', rechazo);
});

vozInternaRouter.get('/carta', (req, res) => {
  const { hash, documento } = cartaParaVoz(baseDe(req), canalDeCartaVoz(req.query.canal));
  // Set before the branch so that the 304 carries the fingerprint as well as the full answer.
  res.set('ETag', `"${hash}"`);
  // The header may list several fingerprints: W/"abc", "def" is read as abc and def, and either
  // one matches. A * matches whatever the hash is.
  if (yaLaTiene(req, hash)) res.status(304).end();
  else enviarCuerpo(res, Buffer.from(documento));
});

vozInternaRouter.get('/cliente', (req, res) => {
  res.json(consultarCliente(baseDe(req), req.query.telefono));
});

vozInternaRouter.post('/pedido', (req, res) => {
  const { pedido, cambiado, respuesta } = registrarPedido(baseDe(req), req.body ?? {}, telefonosDe(req));
  // The two results are independent: a changed order is announced to the others, and an order that
  // is returned decides the shape of the answer.
  if (cambiado) anunciarPedido(req, cambiado);
  if (pedido) responderPedidoNuevo(req, res, pedido, respuesta);
  else res.json(respuesta);
});

/** The voice model reads the error aloud, so nothing internal goes into it. */
const responderError: ErrorRequestHandler = (error: Partial<Fallo>, _req, res, _next) => {
  // An error with no status counts as 500. A 401 from the guard keeps its message, while anything
  // outside 400 to 499 is logged and answered with a fixed text.
  const { status = 500, message } = error;
  if (status >= 400 && status < 500) return void res.status(status).json({ error: message });
  console.error('[voz]', error);
  res.status(500).json({ error: 'Error interno de Tavol' });
};
// Comes after the routes so that their errors reach it. Express tells an error handler by its four
// parameters, so the unused _next must stay.
vozInternaRouter.use(responderError);

/** The engine may send the fingerprint bare, which the standard check would not match. */
const yaLaTiene = (req: Request, hash: string): boolean =>
  (req.get('If-None-Match') ?? '')
    .split(',')
    .some((etiqueta) => [hash, '*'].includes(etiqueta.trim().replace(/^W\/|"/g, '')));
