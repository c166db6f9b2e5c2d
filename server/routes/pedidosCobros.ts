// Taking the money for an order, whole or in parts, and taking it back.
import type { Request } from 'express';
import { baseDe, crearRouter, ioDe, puertoDe } from '../compartidos.ts';
import { sinClave } from '../db/claveDePeticion.ts';
import { abrirPorCobro } from '../services/caja/cajonService.ts';
import { cobrarParte, deshacerCobros, trasCobrar } from '../services/caja/cobrarPedido.ts';
import { cancelarCobroQr, pagoDeParte, prepararCobroQr } from '../services/caja/cobrosQr.ts';
import { estadoDePago } from '../services/caja/cuentaPedido.ts';
import { pagoRedsysConfirmado, resolverMetodoPago } from '../services/caja/reglaPago.ts';
import { obtenerUrlPago } from '../services/config/urlPublica.ts';
import { proximaConexion } from '../services/equipos/equiposConectados.ts';
import { equipoDeReq, esTerminal } from '../services/equipos/equiposService.ts';
import { esDesdeUnPc } from '../services/equipos/origenPeticion.ts';
import { actualizarPropina } from '../services/pedidos/cambios/cambiosPedido.ts';
import { marcarPagado } from '../services/pedidos/cambios/estadosPedido.ts';
import { intentarFacturar } from '../services/verifactu/facturaService.ts';
import { numeroDe } from '../utils/entradas.ts';
import { fallo } from '../utils/fallo.ts';
import { qrDataUrl } from '../utils/qr.ts';
import { enElActo } from '../utils/segundoPlano.ts';
import { idDe } from './parametros.ts';
import { anunciarPedido, pedidoDe, responderPedido } from './pedidosComun.ts';

export const pedidosCobrosRouter = crearRouter();

/** How long it helps to hear that a drawer stayed shut. */
const AVISO_VIGENTE_MS = 60_000;

pedidosCobrosRouter.post('/:id/marcar-pagado', (req, res) => {
  const db = baseDe(req);
  // Read before the order is marked, since afterwards nothing would be left owing. This amount
  // decides on the drawer and the ticket. An order that does not exist gives 0 here, and
  // marcarPagado is left to judge it.
  const pendiente = estadoDePago(db, idDe(req))?.pendiente ?? 0;
  const pedido = marcarPagado(db, idDe(req), req.body?.pendiente);
  anunciarPedido(req, pedido);
  res.json(pedido);
  // With 12 owing, the drawer is asked to open for 12. Marked again once paid, `pendiente` is 0:
  // the drawer stays shut and no ticket is asked for, while trasCobrar still runs.
  if (pendiente > 0) abrirCajon(req, pedido.id, pendiente);
  trasCobrar(db, ioDe(req), puertoDe(req), pedido, { conTicket: pendiente > 0 && esDesdeUnPc(req) });
});

pedidosCobrosRouter.post('/:id/cobros', (req, res) => {
  const db = baseDe(req);
  const { importe, lineas, metodo, comensal } = req.body ?? {};
  // Charged by hand in place of a link: should the bank tell of that too, it is the same payment.
  const pagoId = pagoDeParte(db, idDe(req), numeroDe(req.body?.pagoId))?.id;
  res.status(201);
  // `pagoId` ties this charge to the part's link. It is undefined when the body names none or
  // pagoDeParte finds none for this order.
  const parte = cobrarParte(db, idDe(req), { importe, lineas, metodo, comensal, pagoId });
  const { pedido, cobro, liquidada } = parte;
  anunciarPedido(req, pedido);
  res.json(parte);
  // Only cash needs the drawer, and it opens for this part's amount, not the order's.
  if (cobro?.metodo === 'efectivo') abrirCajon(req, pedido.id, cobro.importe);
  // The papers wait for the part that settles the order. Of 30 paid as 10 and 20 in cash, both
  // parts open the drawer, but only the second gets here.
  if (liquidada) trasCobrar(db, ioDe(req), puertoDe(req), pedido, { conTicket: esDesdeUnPc(req) });
});

/** Before the papers, which may take their time. Nobody waits for it, and it never fails the payment. */
function abrirCajon(req: Request, pedidoId: number, importe: number): void {
  // Taken from the request now, since the work below goes on after the answer.
  const [db, io, equipo] = [baseDe(req), ioDe(req), equipoDeReq(req)];
  enElActo('cajon', async () => {
    const apertura = await abrirPorCobro(db, { pedidoId, importe, equipo, io });
    // No result means there was nothing to open, so no screen is told.
    if (!apertura) return;
    const aviso = { accion: 'cajon', apertura } as const;
    io.emit('caja:movimiento', aviso);
    // Whoever is cut off hears of it as he comes back.
    if (apertura.abierto || !esTerminal(equipo)) return;
    // Not awaited, so the drawer's job ends at once instead of lasting up to a minute. If the
    // device does not come back in that time, `conexion` is empty and the notice is dropped.
    proximaConexion(io, equipo, AVISO_VIGENTE_MS).then((conexion) =>
      conexion?.emit('caja:movimiento', aviso),
    );
  });
}

pedidosCobrosRouter.delete('/:id/cobros', (req, res) => {
  responderPedido(req, res, deshacerCobros(baseDe(req), idDe(req)));
});

// The third argument narrows the undoing to one payment. The route above leaves it out, which
// takes back all of the order's.
pedidosCobrosRouter.delete('/:id/cobros/:cobroId', (req, res) => {
  responderPedido(req, res, deshacerCobros(baseDe(req), idDe(req), idDe(req, 'cobroId')));
});

pedidosCobrosRouter.post('/:id/cobro-qr', async (req, res) => {
  const { importe, lineas, comensal } = req.body ?? {};
  // Nothing is collected yet: asked again after a crash, it makes a new link.
  const parte = sinClave(() => prepararCobroQr(baseDe(req), idDe(req), { importe, lineas, comensal }));
  // The payment page reads the part's id under this same name, `pago`. The address before it must
  // have no query of its own, or the `?` would be a second one.
  const url = `${obtenerUrlPago(baseDe(req), puertoDe(req), idDe(req))}?pago=${parte.pagoId}`;
  res.status(201).json({ ...parte, url, qrDataUrl: await qrDataUrl(url) });
});

pedidosCobrosRouter.get('/:id/cobro-qr/:pagoId', (req, res) => {
  const pago = pagoDeParte(baseDe(req), idDe(req), idDe(req, 'pagoId'));
  // The lookup takes both ids, so a payment has to be found under the order in the path, or the
  // answer is 404.
  if (!pago) throw fallo('no encontrado', 404);
  // The order goes along as it stands now, so whoever waits for the payment sees its effect
  // without asking again.
  res.json({ pagoId: pago.id, estado: pago.estado, importe: pago.importe, pedido: pedidoDe(req) });
});

pedidosCobrosRouter.delete('/:id/cobro-qr/:pagoId', (req, res) => {
  cancelarCobroQr(baseDe(req), idDe(req), idDe(req, 'pagoId'));
  res.json({ ok: true });
});

pedidosCobrosRouter.get('/:id/estado-pago', (req, res) => {
  const estado = estadoDePago(baseDe(req), idDe(req));
  if (!estado) throw fallo('no encontrado', 404);
  res.json(estado);
});

pedidosCobrosRouter.get('/:id/pago-qr', async (req, res) => {
  // Checked first so that no link or QR is made for an order that does not exist.
  if (!estadoDePago(baseDe(req), idDe(req))) throw fallo('no encontrado', 404);
  // There is no `pago` in this address, so the page charges what is owing when it is opened, not
  // when the QR was made.
  const url = obtenerUrlPago(baseDe(req), puertoDe(req), idDe(req));
  res.json({ url, qrDataUrl: await qrDataUrl(url) });
});

pedidosCobrosRouter.put('/:id/propina', (req, res) => {
  const pedido = actualizarPropina(baseDe(req), idDe(req), req.body?.propina);
  anunciarPedido(req, pedido);
  res.json(pedido);
});

pedidosCobrosRouter.post('/:id/refacturar', async (req, res) => {
  const db = baseDe(req);
  // The method is worked out from the order's confirmed card payment, if it has one, and never
  // taken from the request.
  const metodo = resolverMetodoPago(pagoRedsysConfirmado(db, idDe(req)));
  // Only a literal true counts: the text "true" or a 1 leaves it false.
  const revisada = req.body?.revisada === true;
  // Asked again it gives the same invoice: no need to remember that it was done.
  await sinClave(() => intentarFacturar(db, ioDe(req), idDe(req), metodo, { revisada }));
  res.json({ ok: true });
});
