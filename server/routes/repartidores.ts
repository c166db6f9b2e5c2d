/*
 * Handles the delivery staff from their register and shifts to their runs and the settlement at
 * the end. Writes follow one path: the service saves, the screens are told by socket, and the
 * answer goes out. Departures and shift closings are saved together with the answer that a retry
 * would get, and printing starts only after that save. A printer failure therefore cannot undo
 * them.
 */
import type { Request, Response } from 'express';
import type {
  Repartidor,
  ResultadoDeImpresion,
  SalidaHecha,
  TurnoCerrado,
} from '../../comun/tipos/reparto.ts';
import { baseDe, crearRouter, ioDe, lectorDe, puertoDe } from '../compartidos.ts';
import { guardarSinMas, transaccion } from '../db/sqlite.ts';
import { parteDe } from '../partes.ts';
import { trasCobrar } from '../services/caja/cobrarPedido.ts';
import { esDesdeUnPc } from '../services/equipos/origenPeticion.ts';
import { imprimirHojaRuta, imprimirLiquidacion } from '../services/impresion/impresionReparto.ts';
import { imprimirAlReparto } from '../services/impresion/momentosImpresion.ts';
import { cierreTurno, getCierre, liquidacion } from '../services/reparto/cierreTurno.ts';
import { emitirCambios } from '../services/reparto/emitirReparto.ts';
import {
  actualizarRepartidor,
  crearRepartidor,
  darDeBaja,
  listarRepartidores,
  pagosDe,
  ponerEnTurno,
  ponerFondo,
  ponerFueraDeTurno,
} from '../services/reparto/repartidoresService.ts';
import {
  asignar,
  type Cambios,
  haVuelto,
  sacarPedidoAReparto,
  salirARepartir,
} from '../services/reparto/salidas.ts';
import { numeroDe } from '../utils/entradas.ts';
import { mensajeDe } from '../utils/fallo.ts';
import { enviarCuerpo } from '../utils/respuestas.ts';
import { enSegundoPlano } from '../utils/segundoPlano.ts';
import { diaDe, idDe } from './parametros.ts';

export const repartidoresRouter = crearRouter();

const OK = { ok: true } as const;

/** What a retry is told about the paper when this PC stopped between the save and its answer. */
const SIN_CONFIRMAR: ResultadoDeImpresion = { ok: false, error: 'el programa se cerró antes de imprimir' };

// ---- The register and the shifts

repartidoresRouter.get('/', (req, res) => {
  res.json(listarRepartidores(baseDe(req), { incluirBajas: req.query.bajas === '1' }));
});

repartidoresRouter.get('/estadisticas', async (req, res) => {
  const { desde, hasta, repartidor_id, agrupar } = req.query;
  // No repartidor_id gives null, but one that cannot be read as a number becomes 0, so a bad id is
  // not confused with no id at all.
  const repartidorId = repartidor_id ? numeroDe(repartidor_id) || 0 : null;
  const filtros = { desde: diaDe(desde), hasta: diaDe(hasta), repartidorId, porDia: agrupar === 'dia' };
  enviarCuerpo(res, await lectorDe(req).cuerpo('estadisticasDeReparto', filtros));
});

repartidoresRouter.post('/', (req, res) => {
  // Arguments are evaluated from left to right, so 201 is set before the service runs. If that
  // throws, responder is not entered and no event goes out.
  responder(req, res.status(201), crearRepartidor(baseDe(req), req.body ?? {}));
});

repartidoresRouter.put('/:id', (req, res) => {
  responder(req, res, actualizarRepartidor(baseDe(req), idDe(req), req.body ?? {}));
});

repartidoresRouter.delete('/:id', (req, res) => {
  responder(req, res, darDeBaja(baseDe(req), idDe(req)));
});

repartidoresRouter.post('/:id/turno', (req, res) => {
  const [db, id] = [baseDe(req), idDe(req)];
  // A truthy en_turno starts the shift with the given fondo. A falsy or missing one ends it, and
  // fondo is then ignored.
  responder(req, res, req.body?.en_turno ? ponerEnTurno(db, id, req.body.fondo) : ponerFueraDeTurno(db, id));
});

repartidoresRouter.post('/:id/fondo', (req, res) => {
  responder(req, res, ponerFondo(baseDe(req), idDe(req), req.body?.importe));
});

repartidoresRouter.get('/:id/pagos', (req, res) => {
  res.json(pagosDe(baseDe(req), idDe(req), { alcance: req.query.alcance, fecha: diaDe(req.query.fecha) }));
});

/**
 * Common ending of the register and shift writes: the screens receive the same object as the
 * caller. Call it only with a repartidor already saved.
 */
function responder(req: Request, res: Response, repartidor: Repartidor): void {
  ioDe(req).emit('repartidor:actualizado', repartidor);
  res.json(repartidor);
}

// ---- Runs

repartidoresRouter.post('/asignar', (req, res) => {
  const db = baseDe(req);
  const { pedido_id, repartidor_id } = req.body ?? {};
  const cambios = guardarSinMas(db, () => asignar(db, numeroDe(pedido_id), repartidor_id));
  emitirCambios(ioDe(req), db, cambios);
  res.json(OK);
});

repartidoresRouter.post('/pedidos/:pedidoId/salir', (req, res) => {
  // Wrapped in a function so that salir can run it inside its transaction.
  const sacar = () => sacarPedidoAReparto(baseDe(req), idDe(req, 'pedidoId'), req.body?.repartidor_id);
  // The answer names the repartidor reported by the save, not the one asked for in the body.
  res.json(salir(req, sacar, ({ con }) => ({ ...OK, repartidor_id: con })));
});

repartidoresRouter.post('/:id/salir', async (req, res) => {
  const [db, id] = [baseDe(req), idDe(req)];
  // The returned value is dropped on purpose: it is the answer kept for a retry, written before
  // any printing was tried. The live answer below carries the real result.
  salir(
    req,
    () => salirARepartir(db, id),
    (): SalidaHecha => ({ ...OK, impresion: SIN_CONFIRMAR }),
  );
  // A failed route sheet comes back as impresion.ok false in a normal answer, because the
  // departure is already saved.
  res.json({ ...OK, impresion: await resultadoDe(imprimirHojaRuta(db, id)) } satisfies SalidaHecha);
});

/** Saves a departure with its answer, tells the screens, and starts the papers that nobody waits for. */
function salir<C extends Cambios, R>(req: Request, guardar: () => C, respuestaDe: (cambios: C) => R): R {
  const [db, io, puerto] = [baseDe(req), ioDe(req), puertoDe(req)];
  // Filled inside the transaction and used after it. The transaction returns only the answer, so
  // the changes need this way out.
  let cambios!: C;
  const respuesta = transaccion(db, () => {
    cambios = guardar();
    return respuestaDe(cambios);
  });
  // From here on the departure is saved; if guardar throws, none of these notices or papers start.
  emitirCambios(io, db, cambios);
  enSegundoPlano('reparto', () => parteDe(req.app, 'repartoPago')?.alSalir(cambios.pedidosIds));
  // One background task for each order: pedidosIds [4, 7] starts two. An empty list starts none.
  for (const id of cambios.pedidosIds) enSegundoPlano('reparto', () => imprimirAlReparto(db, io, id, puerto));
  return respuesta;
}

repartidoresRouter.post('/:id/hoja-ruta', async (req, res) => {
  // Here a failed print rejects and no OK is sent, unlike the departure, which reports the failure
  // inside its answer.
  await imprimirHojaRuta(baseDe(req), idDe(req));
  res.json(OK);
});

repartidoresRouter.post('/:id/vuelta', (req, res) => {
  const [db, io] = [baseDe(req), ioDe(req)];
  // facturar is split off because it is work for later; emitirCambios receives only the remaining
  // changes.
  const { facturar, ...cambios } = guardarSinMas(db, () => haVuelto(db, idDe(req)));
  emitirCambios(io, db, cambios);
  res.json(OK);
  // Runs after the answer, so the screen does not wait for it. The ticket is asked for only when
  // the request comes from a PC.
  for (const pedido of facturar) trasCobrar(db, io, puertoDe(req), pedido, { conTicket: esDesdeUnPc(req) });
});

// ---- Settlement

repartidoresRouter.get('/:id/liquidacion', (req, res) => {
  res.json(liquidacion(baseDe(req), idDe(req)));
});

repartidoresRouter.post('/:id/liquidacion/imprimir', async (req, res) => {
  await imprimirLiquidacion(baseDe(req), liquidacion(baseDe(req), idDe(req)));
  res.json(OK);
});

repartidoresRouter.post('/cierres/:cierreId/imprimir', async (req, res) => {
  await imprimirLiquidacion(baseDe(req), getCierre(baseDe(req), idDe(req, 'cierreId')));
  res.json(OK);
});

repartidoresRouter.post('/:id/cierre-turno', async (req, res) => {
  const [db, id, imprimir] = [baseDe(req), idDe(req), !!req.body?.imprimir];
  // The closing and its answer are saved as one. Without imprimir the paper counts as OK, since
  // none was asked for; with it the answer says unconfirmed until the printer has been tried.
  const cerrado = transaccion(
    db,
    (): TurnoCerrado => ({ ...OK, cierre: cierreTurno(db, id), impresion: imprimir ? SIN_CONFIRMAR : OK }),
  );
  emitirCambios(ioDe(req), db, { repartidoresIds: [id] });
  // Replaces the unconfirmed result in the live answer only; the closing stands whatever the
  // printer does.
  if (imprimir) cerrado.impresion = await resultadoDe(imprimirLiquidacion(db, cerrado.cierre));
  res.json(cerrado);
});

/**
 * Turns a rejected print into an ordinary value, so callers can await it without a catch.
 */
const resultadoDe = (impresion: Promise<void>): Promise<ResultadoDeImpresion> =>
  impresion.then(
    () => OK,
    (error) => ({ ok: false, error: mensajeDe(error) }),
  );
