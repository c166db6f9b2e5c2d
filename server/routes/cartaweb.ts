/*
 * Connects the screens with the web menu service: its state, a trial of the connection, menu
 * syncing, and the orders and refunds that came from the web. Answering an order needs a client,
 * which clienteOError gives only while the integration is active. Errors from the service fall
 * through to aErrorHttp, at the end of the router's chain.
 */
import type { ErrorRequestHandler, Request } from 'express';
import type { PruebaCartaWeb, ResumenCartaWeb } from '../../comun/tipos/cartaWeb.ts';
import { baseDe, crearRouter, ioDe, puertoDe } from '../compartidos.ts';
import { sinClave } from '../db/claveDePeticion.ts';
import type { CartaWeb } from '../jobs/cartaWeb.ts';
import { exigirParte } from '../partes.ts';
import {
  type ClienteCartaWeb,
  ErrorCartaWeb,
  leerConfiguracion,
} from '../services/cartaWeb/cartaWebCliente.ts';
import {
  aceptarPedidoWeb,
  listarDevolucionesPendientes,
  marcarDevolucionHecha,
  rechazarPedidoWeb,
} from '../services/cartaWeb/responderPedidosWeb.ts';
import { imprimirAlPreparar } from '../services/impresion/momentosImpresion.ts';
import { fallo, mensajeDe } from '../utils/fallo.ts';
import { enSegundoPlano } from '../utils/segundoPlano.ts';
import { anunciarFacturas, responderPedido } from './pedidosComun.ts';

export const cartaWebRouter = crearRouter();

const cartaWebDe = (req: Request) => exigirParte(req.app, 'cartaWeb');

cartaWebRouter.get('/estado', (req, res) => {
  const { activa, urlEscrita, token } = leerConfiguracion(baseDe(req));
  // The token itself stays on the server; the screen learns only whether one is saved.
  res.json({
    config: { activa, url: urlEscrita, tokenGuardado: token !== '' },
    estado: cartaWebDe(req).estado(),
    devolucionesPendientes: listarDevolucionesPendientes(baseDe(req)),
  } satisfies ResumenCartaWeb);
});

cartaWebRouter.post('/probar', async (req, res) => {
  res.json(await probar(cartaWebDe(req)));
});

cartaWebRouter.post('/sincronizar-carta', async (req, res) => {
  // The function is handed over uncalled and without its object, so sincronizarAhora must not
  // depend on this.
  res.json(await sinClave(cartaWebDe(req).sincronizarAhora));
});

cartaWebRouter.post('/pedidos/:id/aceptar', async (req, res) => {
  const db = baseDe(req);
  // clienteOError runs before aceptarPedidoWeb is called, so with the integration off the order is
  // left untouched.
  const pedido = await aceptarPedidoWeb(db, clienteOError(req), Number(req.params.id), req.body?.minutos);
  responderPedido(req, res, pedido);
  // Printing starts after the answer and in the background, so a slow printer does not keep the
  // screen waiting.
  enSegundoPlano('impresion', () => imprimirAlPreparar(db, ioDe(req), pedido.id, puertoDe(req)));
});

cartaWebRouter.post('/pedidos/:id/rechazar', async (req, res) => {
  const pedido = await rechazarPedidoWeb(
    baseDe(req),
    clienteOError(req),
    Number(req.params.id),
    req.body?.motivo,
  );
  responderPedido(req, res, pedido);
  anunciarFacturas(req, pedido.id);
});

cartaWebRouter.post('/devoluciones/:externoId/hecha', (req, res) => {
  marcarDevolucionHecha(baseDe(req), Number(req.params.externoId), req.body?.id);
  res.json({ ok: true });
});

/** The service's refusals keep their status, but for its 401, which a screen would take for its own. */
const aErrorHttp: ErrorRequestHandler = (error, _req, _res, next) => {
  if (!(error instanceof ErrorCartaWeb)) return next(error);
  const { message, status, codigo } = error;
  // A 409 stays 409. A 401 becomes 502, and so does any status below 400, such as 0, which is no
  // HTTP error to answer with.
  next(fallo(message, status < 400 || status === 401 ? 502 : status, codigo ?? undefined));
};
// Express passes an error only to handlers registered after the route that failed, so this has to
// stay below the routes.
cartaWebRouter.use(aErrorHttp);

function clienteOError(req: Request): ClienteCartaWeb {
  // The settings are read on each request, so switching the integration off takes effect at once.
  if (leerConfiguracion(baseDe(req)).activa) return cartaWebDe(req).cliente();
  throw fallo('La integración con zoved-uvi está apagada en Ajustes', 409);
}

/** Reading the shop's settings does not count as a heartbeat, so a trial never opens the shop. */
async function probar(cartaWeb: CartaWeb): Promise<PruebaCartaWeb> {
  try {
    const { nombre } = await cartaWeb.cliente().ajustes();
    return { ok: true, local: typeof nombre === 'string' ? nombre : null };
  } catch (error) {
    // A failed trial is a normal answer with ok: false, not an HTTP error, so aErrorHttp does not
    // see it. Only the 401 gets its own text.
    const rechazado = error instanceof ErrorCartaWeb && error.status === 401;
    return { ok: false, error: rechazado ? 'zoved-uvi no acepta el token' : mensajeDe(error) };
  }
}
