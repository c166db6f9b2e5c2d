// Printing an order by hand, releasing what waits to be printed, and its notices.
import type { RequestHandler } from 'express';
import { METODOS } from '../../comun/tipos/pedido.ts';
import { baseDe, crearRouter, ioDe, puertoDe } from '../compartidos.ts';
import {
  imprimirAlCerrar,
  imprimirCambios,
  reimprimir,
  ticketParaFuera,
} from '../services/impresion/imprimirAMano.ts';
import { liberarPedido, revisarAvisoDeMenu } from '../services/pedidos/cambios/liberarPedido.ts';
import { intentarNotificar } from '../services/pedidos/cambios/notificacionesService.ts';
import { enSegundoPlano } from '../utils/segundoPlano.ts';
import { idDe } from './parametros.ts';
import { pedidoDe, responderPedido } from './pedidosComun.ts';

export const pedidosImpresionRouter = crearRouter();

/**
 * Makes the handler of both routes below. They release the order in the same way, and `cerrar`
 * adds the printing that goes with closing it.
 */
const liberar =
  (cerrar: boolean): RequestHandler =>
  (req, res) => {
    const [db, io, puerto] = [baseDe(req), ioDe(req), puertoDe(req)];
    // An unknown order ends here with 404, before anything is released.
    const { id } = pedidoDe(req);
    // The body's value is kept only if METODOS has it. Any other becomes null, meaning no method
    // foreseen, and the release goes on.
    const pagoPrevisto = METODOS.find((conocido) => conocido === req.body?.pago_previsto) ?? null;
    const { pedido, anunciado, impresion } = liberarPedido(db, io, id, { pagoPrevisto, cerrar, puerto });
    // When liberarPedido has already told the screens, responderPedido would send them the same
    // order twice, so only the answer goes.
    if (anunciado) res.json(pedido);
    else responderPedido(req, res, pedido);
    // When the order is only being released, `impresion` runs on by itself and nobody here waits
    // for it.
    if (!cerrar) return;
    enSegundoPlano('impresion', async () => {
      // Kitchens and tickets may share a printer: the order's own come out first.
      await impresion;
      await imprimirAlCerrar(db, io, id, puerto);
    });
  };

pedidosImpresionRouter.post('/:id/liberar-cocina', liberar(false));
pedidosImpresionRouter.post('/:id/cerrar-comanda', liberar(true));

pedidosImpresionRouter.post('/:id/imprimir-pendientes', async (req, res) => {
  const { id } = pedidoDe(req);
  // The printing is awaited because its result is part of the answer.
  res.json({ ok: true, ...(await imprimirCambios(baseDe(req), ioDe(req), id, puertoDe(req))) });
});

pedidosImpresionRouter.post('/:id/reimprimir', async (req, res) => {
  const { id } = pedidoDe(req);
  const { solo_principal, solo_cocinas, solo_pendientes } = req.body ?? {};
  const cocinas = await reimprimir(baseDe(req), ioDe(req), id, puertoDe(req), {
    soloPrincipal: solo_principal === true,
    soloCocinas: solo_cocinas === true,
    soloPendientes: solo_pendientes === true,
  });
  // `cocinas` is included only when the kitchens alone were asked for. Otherwise the answer is a
  // bare ok, although reimprimir returned them just the same.
  res.json({ ok: true, ...(solo_cocinas === true ? { cocinas } : {}) });
});

pedidosImpresionRouter.patch('/:id/aviso-menu', (req, res) => {
  responderPedido(req, res, revisarAvisoDeMenu(baseDe(req), pedidoDe(req).id));
});

pedidosImpresionRouter.get('/:id/ticket', (req, res) => {
  res.json(ticketParaFuera(baseDe(req), pedidoDe(req), puertoDe(req)));
});

pedidosImpresionRouter.post('/:id/reenviar-notificacion', async (req, res) => {
  // Awaited here, unlike after a change of state, so the answer comes once the attempt has ended.
  await intentarNotificar(baseDe(req), ioDe(req), idDe(req));
  res.json({ ok: true });
});
