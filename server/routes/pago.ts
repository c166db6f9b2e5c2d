// The public pages with which customers pay by card. The literal paths stand before the order's.
import type { ErrorRequestHandler, Request, Response } from 'express';
import type { PedidoCompleto } from '../../comun/tipos/pedido.ts';
import { baseDe, crearRouter } from '../compartidos.ts';
import { comprobarPagoParcial, type FilaPago, leerPago } from '../services/caja/cobrosQr.ts';
import { urlPublica } from '../services/config/urlPublica.ts';
import { dudaDePrincipal } from '../services/equipos/enlaceMaster.ts';
import {
  formularioAutoenviado,
  paginaCobrar,
  paginaEnlaceNoValido,
  paginaNoPagada,
  paginaPagada,
  paginaSinPasarela,
  paginaSinPedido,
  paginaYaPagado,
} from '../services/pagos/paginasPago.ts';
import { crearPeticionPago } from '../services/pagos/redsys.ts';
import { getPedidoCompleto } from '../services/pedidos/lectura/pedidoCompleto.ts';
import { idDe } from './parametros.ts';

export const pagoRouter = crearRouter();

pagoRouter.get('/ok', (_req, res) => {
  res.send(paginaPagada());
});

pagoRouter.get('/ko', (_req, res) => {
  res.send(paginaNoPagada());
});

// Without `pago` in the query the page asks for whatever the order still owes as it is opened.
// With it, the part's own amount and diner are shown, and the part's id travels on to the card
// address. For order 7 and part 3 that is `/pago/7/tarjeta?pago=3`.
pagoRouter.get('/:pedidoId', (req, res) => {
  const enlace = leerEnlace(req);
  if ('pagina' in enlace) return responder(res, enlace);
  const { pedido, pago } = enlace;
  const tarjeta = `${direccionPublica(req)}/pago/${pedido.id}/tarjeta`;
  res.send(
    paginaCobrar({
      pedidoId: pedido.id,
      importe: pago?.importe ?? pedido.pendiente,
      comensal: pago?.comensal ?? null,
      enlace: pago ? `${tarjeta}?pago=${pago.id}` : tarjeta,
    }),
  );
});

// The link is judged again here, since the order may have been paid between the first page and
// this step.
pagoRouter.get('/:pedidoId/tarjeta', (req, res) => {
  const enlace = leerEnlace(req);
  if ('pagina' in enlace) return responder(res, enlace);
  const url = direccionPublica(req);
  // `enlace.pago` is undefined when the link is for the whole order. The three return addresses
  // need the public host, because the customer's browser and the bank follow them from outside.
  const peticion = crearPeticionPago(baseDe(req), enlace.pedido, {
    urlOk: `${url}/pago/ok`,
    urlKo: `${url}/pago/ko`,
    urlNotificacion: `${url}/api/redsys/notificacion`,
    pagoExistente: enlace.pago,
  });
  res.send(formularioAutoenviado(peticion));
});

/** The settings' address, else the one that the customer's phone has reached. */
const direccionPublica = (req: Request): string =>
  urlPublica(baseDe(req)) || `${req.protocol}://${req.get('host')}`;

/**
 * Callers tell a refusal from a usable link by the presence of `pagina`, so the usable shape must
 * never gain a property of that name.
 */
interface Rechazo {
  status: number;
  pagina: string;
}

const responder = (res: Response, { status, pagina }: Rechazo): void => {
  res.status(status).send(pagina);
};

/** The order, and the part when the link is for one; or the page that says why it cannot be paid. */
function leerEnlace(req: Request): { pedido: PedidoCompleto; pago?: FilaPago } | Rechazo {
  const db = baseDe(req);
  const pedido = getPedidoCompleto(db, idDe(req, 'pedidoId'));
  if (!pedido) return { status: 404, pagina: paginaSinPedido() };
  // Paid is no error, hence 200. It is asked before the link is judged, so that a customer who has
  // paid reads that and not that the link is stale.
  if (pedido.estado_pago === 'pagado') return { status: 200, pagina: paginaYaPagado() };
  if (dudaDePrincipal(db) === 'rechazado') {
    return { status: 409, pagina: paginaEnlaceNoValido('Este enlace ya no sirve: pide uno nuevo.') };
  }
  // A missing or empty `pago` stands for the whole order.
  if (!req.query.pago) return { pedido };
  const pago = leerPago(db, req.query.pago);
  const veredicto = comprobarPagoParcial(db, pedido, pago);
  // `pago` may be a part that was not found: comprobarPagoParcial judges that too, and its reason
  // ends up on the page.
  return veredicto.ok ? { pedido, pago } : { status: 409, pagina: paginaEnlaceNoValido(veredicto.motivo) };
}

/** Customers read a page, never the body of an error. */
const mostrarFallo: ErrorRequestHandler = (error: Error & { status?: number }, _req, res, _next) => {
  // An error with a status carries a message that may be shown. One without is logged, and the
  // customer gets a general sentence with 500.
  if (!error.status) console.error('[redsys] no se pudo iniciar el pago:', error);
  const motivo = error.status ? error.message : 'Pide ayuda al personal del local.';
  responder(res, { status: error.status ?? 500, pagina: paginaSinPasarela(motivo) });
};
// It stands after the routes because Express passes an error only to handlers registered later.
// Express knows it by its four parameters, so the unused `_next` has to stay.
pagoRouter.use(mostrarFallo);
