// Reading, creating, moving on and deleting orders. Literal paths stand before `/:id`.
import type { Request } from 'express';
import { PALABRA_DE_CONFIRMACION } from '../../comun/tipos/pedido.ts';
import { baseDe, carpetaDatosDe, crearRouter, ioDe, puertoDe } from '../compartidos.ts';
import { avisosAlergenos } from '../services/catalogo/alergenosService.ts';
import { darPorDichos, pedidosSinPapel } from '../services/cocinas/papelesDebidos.ts';
import { equipoDeReq } from '../services/equipos/equiposService.ts';
import { imprimirAlMover, imprimirAlPreparar } from '../services/impresion/momentosImpresion.ts';
import { createPedido } from '../services/pedidos/alta/crearPedido.ts';
import { datosDeCliente, origenDeCliente } from '../services/pedidos/alta/origenesService.ts';
import { borrarTodosLosPedidos, contarPedidos } from '../services/pedidos/borrados/borrarPedidos.ts';
import { eliminarPedido } from '../services/pedidos/borrados/eliminarPedido.ts';
import {
  listarBorrados,
  restaurarPedidoBorrado,
  restaurarTodos,
} from '../services/pedidos/borrados/pedidosBorrados.ts';
import { avisadoresEnUso, cantidadAvisadores } from '../services/pedidos/cambios/avisadoresService.ts';
import {
  actualizarAlergias,
  actualizarPagaCon,
  cambiarAvisador,
  cambiarCamarero,
  cambiarMesa,
  liberarMesa,
  moverADelivery,
} from '../services/pedidos/cambios/cambiosPedido.ts';
import { liberar, marcar } from '../services/pedidos/cambios/edicionPedidos.ts';
import { actualizarEstado } from '../services/pedidos/cambios/estadosPedido.ts';
import { finalizarPagados } from '../services/pedidos/cambios/finalizarPagados.ts';
import { intentarNotificar } from '../services/pedidos/cambios/notificacionesService.ts';
import {
  listarCuentasAbiertas,
  listarPedidosCompletos,
  listarTablero,
} from '../services/pedidos/lectura/listasPedidos.ts';
import { exigirEnPeticion } from '../services/personal/supervisorService.ts';
import { fallo } from '../utils/fallo.ts';
import { enviarLista, porTurnos } from '../utils/porTurnos.ts';
import { enSegundoPlano } from '../utils/segundoPlano.ts';
import { canalDePeticion, diaDe, idDe } from './parametros.ts';
import {
  anunciarVarios,
  PIN_DE_INVITACION,
  pedidoDe,
  responderPedido,
  responderPedidoNuevo,
} from './pedidosComun.ts';

export const pedidosRouter = crearRouter();

/**
 * A name repeated in the query arrives as a list: `?estado=a&estado=b` is no text and counts as
 * not given, like an empty one.
 */
const textoDe = (valor: unknown): string | undefined =>
  typeof valor === 'string' && valor ? valor : undefined;

pedidosRouter.get('/', (req, res) => {
  const { estado, estados, desde, sin_cobrar } = req.query;
  // `estados=a,b` becomes a list of two, and left out it stays undefined rather than an empty
  // list. A `desde` that is no day throws in diaDe before anything is listed. Only the exact text
  // `true` asks for the unpaid.
  return enviarLista(
    res,
    listarPedidosCompletos(baseDe(req), {
      estado: textoDe(estado),
      estados: textoDe(estados)?.split(','),
      desde: diaDe(desde),
      sinCobrar: sin_cobrar === 'true',
    }),
  );
});

pedidosRouter.get('/tablero', (req, res) => {
  res.json(listarTablero(baseDe(req), { finalizados: req.query.finalizados }));
});

pedidosRouter.get('/cuentas-abiertas', (req, res) => {
  res.json(listarCuentasAbiertas(baseDe(req)));
});

pedidosRouter.get('/avisadores', (req, res) => {
  res.json({ cantidad: cantidadAvisadores(baseDe(req)), en_uso: avisadoresEnUso(baseDe(req)) });
});

pedidosRouter.get('/conteo', (req, res) => {
  res.json({ total: contarPedidos(baseDe(req)) });
});

pedidosRouter.get('/sin-papel', (req, res) => {
  res.json(pedidosSinPapel(baseDe(req)));
});

pedidosRouter.post('/cocina-lo-sabe', (req, res) => {
  const { ids, hasta }: { ids?: unknown; hasta?: unknown } = req.body ?? {};
  // Both are required before anything is written: `hasta` limits what the kitchen is said to know,
  // and has no default here.
  if (!Array.isArray(ids) || typeof hasta !== 'string') throw fallo('Faltan los pedidos y hasta cuándo', 400);
  const cambiados = darPorDichos(baseDe(req), ids, hasta);
  // The answer does not wait for the screens: anunciarVarios reads each changed order again in the
  // background and tells of it as it then stands.
  res.json({ ok: true });
  anunciarVarios(req, cambiados);
});

pedidosRouter.post('/borrar-todos', async (req, res) => {
  const cuerpo: { confirmacion?: unknown; ids?: unknown } = req.body ?? {};
  // The word must match exactly, capitals and spaces included, and it is checked before the
  // deletion starts.
  if (cuerpo.confirmacion !== PALABRA_DE_CONFIRMACION) {
    throw fallo(`Para borrar los pedidos hay que confirmarlo escribiendo ${PALABRA_DE_CONFIRMACION}`, 400);
  }
  // `ids` may be left out, but once present it must be a list. Even `{ ids: null }` is refused, so
  // a broken selection is not handed on as if none had been made.
  if ('ids' in cuerpo && !Array.isArray(cuerpo.ids)) throw fallo('ids debe ser una lista de pedidos', 400);
  const { ids, borrados, copia } = await borrarTodosLosPedidos(baseDe(req), {
    dataDir: carpetaDatosDe(req),
    ids: cuerpo.ids,
  });
  // The screens hear of the ids that the deletion returned, not of those in the request. They go
  // out in turns, so that a long list does not hold up the server, and the answer leaves after the
  // last one.
  for await (const pedido_id of porTurnos(ids)) ioDe(req).emit('pedido:eliminado', { pedido_id });
  res.json({ borrados, copia });
});

pedidosRouter.post('/finalizar-pagados', (req, res) => {
  if (!Array.isArray(req.body?.ids)) throw fallo('ids debe ser una lista de pedidos', 400);
  // `ids` is split off for the announcement, and the rest of the result is the answer.
  const { ids, ...resultado } = finalizarPagados(baseDe(req), req.body.ids);
  res.json(resultado);
  anunciarVarios(req, ids);
});

pedidosRouter.get('/borrados', (req, res) => {
  const { limite, recuperados } = req.query;
  // Recovered orders are listed too unless the query says exactly `no`.
  res.json(listarBorrados(baseDe(req), { limite, recuperados: recuperados !== 'no' }));
});

pedidosRouter.post('/borrados/recuperar-todos', async (req, res) => {
  // Each order is announced through the callback while the restoring goes on, and the answer waits
  // until it has ended.
  res.json(await restaurarTodos(baseDe(req), (pedido) => ioDe(req).emit('pedido:actualizado', pedido)));
});

pedidosRouter.post('/borrados/:id/recuperar', (req, res) => {
  const recuperado = restaurarPedidoBorrado(baseDe(req), idDe(req));
  // Told as a change and not as a new order, so this route starts no printing, as
  // responderPedidoNuevo would.
  ioDe(req).emit('pedido:actualizado', recuperado.pedido);
  res.json(recuperado);
});

pedidosRouter.post('/avisos-alergenos', (req, res) => {
  const { producto_ids, alergias } = req.body ?? {};
  // Anything but a list of products counts as an empty one instead of failing.
  res.json(avisosAlergenos(baseDe(req), Array.isArray(producto_ids) ? producto_ids : [], alergias));
});

// Placed above `/tablero` it would catch that path as well, with an id that idDe turns into 0.
pedidosRouter.get('/:id', (req, res) => {
  res.json(pedidoDe(req));
});

pedidosRouter.post('/', async (req, res) => {
  const db = baseDe(req);
  const origen = origenDeCliente(req.body?.origen);
  // An order of kiosk origin gets the kiosk channel whatever else the request says. Otherwise
  // canalDePeticion looks at header, query and body, and `barra` is left when none of them names a
  // channel.
  const canal = origen === 'kiosko' ? 'kiosco' : canalDePeticion(req, 'barra');
  // This comes before the order is created, so that a refused PIN leaves no order behind.
  await exigirPinesDeRegalos(req);
  res.status(201);
  const pedido = createPedido(db, datosDeCliente(req.body ?? {}, { origen, canal }));
  responderPedidoNuevo(req, res, pedido, pedido);
});

/**
 * Asks once for each kind of gift present, not once per line: three lines of `invitacion` and one
 * of `consumo_personal` make two checks, with the PINs `invitaciones` and `supervisor`. An order
 * without gifts asks for none.
 */
async function exigirPinesDeRegalos(req: Request): Promise<void> {
  const items: unknown[] = Array.isArray(req.body?.items) ? req.body.items : [];
  for (const [tipo, pin] of Object.entries(PIN_DE_INVITACION)) {
    // The lines have not been validated yet, so an element may be null or no object at all. The
    // optional access lets those pass as no gift, and createPedido gets to judge them.
    const alguno = items.some((item) => (item as { invitacion?: unknown } | null)?.invitacion === tipo);
    if (alguno) await exigirEnPeticion(baseDe(req), req, pin);
  }
}

pedidosRouter.patch('/:id/estado', (req, res) => {
  const db = baseDe(req);
  const pedido = actualizarEstado(db, idDe(req), req.body?.estado);
  responderPedido(req, res, pedido);
  // Started after the answer, so a slow or failing notification does not touch the change of
  // state. It gets the id and not the order, which may have changed by then.
  enSegundoPlano('notificacion', () => intentarNotificar(db, ioDe(req), pedido.id));
  // Judged by the state that actualizarEstado returned, not by the one asked for.
  if (pedido.estado !== 'en_preparacion') return;
  enSegundoPlano('impresion', () => imprimirAlPreparar(db, ioDe(req), pedido.id, puertoDe(req)));
});

pedidosRouter.post('/:id/mover-a-delivery', (req, res) => {
  // Both are read once up front, because the printing uses them again after the answer has gone.
  const [db, id] = [baseDe(req), idDe(req)];
  responderPedido(req, res, moverADelivery(db, id, req.body ?? {}));
  // Reached only if the move succeeded: an error in moverADelivery leaves the route before the
  // answer and the printing.
  enSegundoPlano('impresion', () => imprimirAlMover(db, ioDe(req), id, puertoDe(req)));
});

pedidosRouter.post('/:id/liberar-mesa', (req, res) => {
  responderPedido(req, res, liberarMesa(baseDe(req), idDe(req)));
});

pedidosRouter.patch('/:id/mesa', (req, res) => {
  responderPedido(req, res, cambiarMesa(baseDe(req), idDe(req), req.body?.mesa_numero));
});

pedidosRouter.patch('/:id/avisador', (req, res) => {
  responderPedido(req, res, cambiarAvisador(baseDe(req), idDe(req), req.body?.avisador));
});

pedidosRouter.patch('/:id/camarero', (req, res) => {
  responderPedido(req, res, cambiarCamarero(baseDe(req), idDe(req), req.body?.camarero_id));
});

pedidosRouter.put('/:id/paga-con', (req, res) => {
  responderPedido(req, res, actualizarPagaCon(baseDe(req), idDe(req), req.body?.paga_con));
});

pedidosRouter.put('/:id/alergias', (req, res) => {
  responderPedido(req, res, actualizarAlergias(baseDe(req), idDe(req), req.body ?? {}));
});

pedidosRouter.post('/:id/edicion', (req, res) => {
  // The mark is kept for the pair of order and device, so the same device must ask for its release
  // below.
  res.json({ otros: marcar(baseDe(req), idDe(req), equipoDeReq(req)) });
});

pedidosRouter.delete('/:id/edicion', (req, res) => {
  liberar(idDe(req), equipoDeReq(req));
  res.json({ ok: true });
});

pedidosRouter.delete('/:id', (req, res) => {
  const id = idDe(req);
  res.status(204);
  eliminarPedido(baseDe(req), id);
  // Sent only after the deletion, so an order that could not be deleted does not vanish from the
  // screens.
  ioDe(req).emit('pedido:eliminado', { pedido_id: id });
  // A 204 carries no body, hence `end` and not `json`.
  res.end();
});
