// The bank tells here, server to server, how a card payment ended. It reads the status and two letters only.
import type { ErrorRequestHandler } from 'express';
import { baseDe, crearRouter, ioDe, puertoDe } from '../compartidos.ts';
import { parteDe } from '../partes.ts';
import { trasCobrar } from '../services/caja/cobrarPedido.ts';
import { soltarCocinaSiPagado } from '../services/cocinas/soltarCocina.ts';
import { anotarNotificacion } from '../services/pagos/notificacionPago.ts';
import { verificarNotificacion } from '../services/pagos/redsys.ts';
import { emitirCambios } from '../services/reparto/emitirReparto.ts';
import { enElActo } from '../utils/segundoPlano.ts';

export const redsysRouter = crearRouter();

redsysRouter.post('/notificacion', (req, res) => {
  const [db, io, puerto] = [baseDe(req), ioDe(req), puertoDe(req)];
  const notificacion = verificarNotificacion(db, req.body ?? {});
  const hecho = anotarNotificacion(db, notificacion);
  // An unknown order is only logged at this point; whether it ends in OK or KO depends on
  // hecho.error below.
  if (hecho.tipo === 'desconocida') {
    console.warn('[redsys] notificación para un Ds_Order desconocido:', notificacion.order);
  }
  const { discrepancia } = hecho;
  // Announced before the throw below, so a discrepancy that comes together with an error is still
  // reported.
  if (discrepancia) parteDe(req.app, 'avisarDeDinero')?.((a) => a.emit('pago:discrepante', discrepancia));
  // The throw lands in responderKo, so no payment event and no OK go out.
  if (hecho.error) throw hecho.error;
  if (hecho.pago) {
    const { id: pago_id, pedido_id } = hecho.pago;
    io.emit('pago:confirmado', { pedido_id, pago_id });
    emitirCambios(io, db, { pedidosIds: [pedido_id], repartidoresIds: [hecho.repartidorId] });
  }
  // The bank gets its OK before the follow-up work starts, so it does not wait for tickets or
  // kitchen papers.
  res.type('text').send('OK');
  if (!hecho.pago) return;
  const id = hecho.pago.pedido_id;
  // A settled order gets the whole after-payment work; otherwise only its release to the kitchens
  // is tried.
  if (hecho.liquidada) trasCobrar(db, io, puerto, { id, metodo_pago: 'tarjeta' });
  else enElActo('impresion-cocinas', () => soltarCocinaSiPagado(db, io, id, puerto));
});

/**
 * Express knows an error handler by its four parameters, so the unused ones must stay.
 */
const responderKo: ErrorRequestHandler = (error: Error & { status?: number }, _req, res, _next) => {
  console.warn('[redsys] notificación rechazada:', error.message);
  res
    .status(error.status ?? 400)
    .type('text')
    .send('KO');
};
// Registered after the route, since Express passes an error only to handlers further down.
redsysRouter.use(responderKo);
