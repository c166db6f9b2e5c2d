// What changes in the lines of an order that exists.
import type { Request, Response } from 'express';
import { normalizarAlergias } from '../../comun/alergenos.ts';
import type { PedidoCompleto, TipoInvitacion } from '../../comun/tipos/pedido.ts';
import { baseDe, crearRouter, ioDe } from '../compartidos.ts';
import { exigirPermisoDe } from '../middleware/sesionUsuario.ts';
import { imprimirAnulaciones, imprimirPendientes } from '../services/cocinas/anadidosCocina.ts';
import { rescatarItemAnulado } from '../services/pedidos/lineas/lineasAnuladas.ts';
import {
  type Anadido,
  actualizarCantidadItem,
  actualizarNotasItem,
  actualizarNotaUnidad,
  agregarCosteExtra,
  agregarItem,
  anadirALaCuenta,
  cantidadQueQueda,
  eliminarItem,
  imprimeLoAnadido,
} from '../services/pedidos/lineas/lineasPedido.ts';
import { ponerConsumoPersonal } from '../services/pedidos/precio/consumoPersonal.ts';
import { invitarLinea, regaloQueCrece } from '../services/pedidos/precio/invitaciones.ts';
import { exigirEnPeticion } from '../services/personal/supervisorService.ts';
import { enSegundoPlano } from '../utils/segundoPlano.ts';
import { canalDePeticion, idDe } from './parametros.ts';
import { anunciarFacturas, PIN_DE_INVITACION, responderPedido } from './pedidosComun.ts';

export const pedidosLineasRouter = crearRouter();

// The sale screen asks as soon as a line is marked as a gift, before there is any order.
pedidosLineasRouter.post('/comprobar-pin-invitaciones', async (req, res) => {
  await exigirEnPeticion(baseDe(req), req, 'invitaciones');
  res.json({ ok: true });
});

// The same early check for staff consumption, with the PIN that PIN_DE_INVITACION asks for that
// kind.
pedidosLineasRouter.post('/comprobar-pin-consumo', async (req, res) => {
  await exigirEnPeticion(baseDe(req), req, 'supervisor');
  res.json({ ok: true });
});

pedidosLineasRouter.post('/:id/items', (req, res) => {
  // `canal` comes after the spread so that it replaces the body's own. A request with the kiosk's
  // header stays `kiosco` even if its body says `barra`.
  const linea = { ...req.body, canal: canalDePeticion(req, 'barra') };
  res.status(201);
  const pedido = agregarItem(baseDe(req), idDe(req), linea);
  responderPedido(req, res, pedido);
  // agregarItem returns the order with the new line beside it, and a list of one lets both ways of
  // adding share the printing.
  imprimirAnadido(req, pedido, [pedido.anadido]);
});

pedidosLineasRouter.post('/:id/anadir', (req, res) => {
  const { items, extras, alergias, diferir_impresion } = req.body ?? {};
  res.status(201);
  const { pedido, anadidos } = anadirALaCuenta(baseDe(req), idDe(req), {
    ...{ items, extras, alergias, diferir_impresion },
    canal: canalDePeticion(req, 'barra'),
  });
  responderPedido(req, res, pedido);
  // When no line was added, no printing is started.
  if (anadidos.length) imprimirAnadido(req, pedido, anadidos);
});

function imprimirAnadido(req: Request, pedido: PedidoCompleto, anadidos: readonly Anadido[]): void {
  // imprimeLoAnadido decides from the order and the request whether this goes to paper now. When
  // it says no, the lines stay as they are for a later printing.
  if (!imprimeLoAnadido(pedido, req.body?.diferir_impresion)) return;
  const { id, evento } = pedido;
  // For an order with `evento`, the added lines are also handed over for the bar under a title of
  // their own. Without it, `opciones` is undefined and only the usual pending papers come out.
  const opciones = evento ? { paraLaBarra: anadidos, titulo: 'AÑADIDO A LA CUENTA' } : undefined;
  enSegundoPlano('impresion-anadidos', async () => {
    await imprimirPendientes(baseDe(req), ioDe(req), id, opciones);
    // An allergy that came along concerns the dishes of every kitchen, and nobody presses «Listo» here.
    if (normalizarAlergias(req.body?.alergias).length) await imprimirAnulaciones(baseDe(req), ioDe(req), id);
  });
}

pedidosLineasRouter.post('/:id/extras', (req, res) => {
  // The 201 is set on the response before it is passed on, and responderPedido leaves the status
  // as it finds it.
  responderPedido(req, res.status(201), agregarCosteExtra(baseDe(req), idDe(req), req.body));
});

pedidosLineasRouter.patch('/:id/items/:itemId/unidad', (req, res) => {
  responderPedido(
    req,
    res,
    actualizarNotaUnidad(baseDe(req), idDe(req), idDe(req, 'itemId'), req.body?.notas),
  );
});

pedidosLineasRouter.patch('/:id/items/:itemId', async (req, res) => {
  const cambio = req.body ?? {};
  const [id, itemId] = [idDe(req), idDe(req, 'itemId')];
  // Without a quantity the request is about the notes alone, and no permission or PIN is asked
  // for. Zero is a quantity and goes on below.
  if (cambio.cantidad === undefined || cambio.cantidad === null) {
    return responderPedido(req, res, actualizarNotasItem(baseDe(req), id, itemId, cambio.notas));
  }
  // A function and not a value, because the line can change while the PIN is awaited. Each call
  // works the quantity out from the line as it is then, and the last one gives what is saved.
  const quedan = () => cantidadQueQueda(baseDe(req), id, itemId, cambio);
  // Lowering a line to nothing is taking it off, and is judged as such.
  if (quedan() <= 0) exigirPermisoDe(req, res, 'DELETE', `/api/pedidos/${id}/items/${itemId}`);
  // Gives the kind of gift when the change makes a gifted line larger. Raising an invited line
  // from 2 to 3 needs the permission and PIN of giving it away, or one invited dish could grow
  // into many. Lowering it needs neither.
  const regalo = regaloQueCrece(baseDe(req), id, itemId, quedan());
  if (regalo) {
    exigirPermisoDe(req, res, 'POST', `/api/pedidos/${id}/items/${itemId}/invitacion`);
    await exigirEnPeticion(baseDe(req), req, PIN_DE_INVITACION[regalo]);
  }
  responderConFactura(req, res, actualizarCantidadItem(baseDe(req), id, itemId, quedan()));
});

pedidosLineasRouter.delete('/:id/items/:itemId', (req, res) => {
  responderConFactura(req, res, eliminarItem(baseDe(req), idDe(req), idDe(req, 'itemId')));
});

/** What leaves a paid order leaves its invoice too. */
function responderConFactura(req: Request, res: Response, pedido: PedidoCompleto): void {
  // The order goes out before its invoices, so a screen that hears of an invoice already has the
  // changed order.
  responderPedido(req, res, pedido);
  // Decided by the order as it is after the change. An unpaid one announces no invoices.
  if (pedido.estado_pago === 'pagado') anunciarFacturas(req, pedido.id);
}

pedidosLineasRouter.post('/:id/items-anulados/:anuladoId/rescatar', (req, res) => {
  responderPedido(req, res, rescatarItemAnulado(baseDe(req), idDe(req), idDe(req, 'anuladoId')));
});

pedidosLineasRouter.post('/:id/items/:itemId/invitacion', async (req, res) => {
  const { tipo, cantidad } = req.body ?? {};
  // No `tipo` takes the gift off again, which gives nothing away and needs no PIN.
  if (tipo) {
    // A kind that the table does not know still asks for the PIN of invitations, so a made-up name
    // does not get round it. Whether the kind is valid is left to invitarLinea.
    await exigirEnPeticion(baseDe(req), req, PIN_DE_INVITACION[tipo as TipoInvitacion] ?? 'invitaciones');
  }
  const pedido = invitarLinea(baseDe(req), idDe(req), idDe(req, 'itemId'), { tipo, cantidad });
  responderPedido(req, res, pedido);
});

pedidosLineasRouter.post('/:id/consumo-personal', (req, res) => {
  // Anything but a literal true, a missing body included, switches it off.
  responderPedido(req, res, ponerConsumoPersonal(baseDe(req), idDe(req), req.body?.activo === true));
});
