/*
 * Handles the tills: balances, cash movements, drawer openings, remembered reasons, summaries,
 * reports and close-outs. Reads first settle which till is meant, then run here or on the reader
 * thread. A new movement or a drawer opening goes through leerMovimiento, which may need the
 * supervisor, before anything is stored, and open screens are told by socket afterwards. A
 * close-out is prepared first and carried out after a wait.
 */
import type { Request } from 'express';
import type { MovimientoCaja } from '../../comun/tipos/caja.ts';
import { TODAS } from '../../comun/tipos/equipo.ts';
import type { IvaPorSeccion } from '../../comun/tipos/informeCierre.ts';
import { baseDe, crearRouter, ioDe, lectorDe } from '../compartidos.ts';
import { guardarSinMas, transaccion } from '../db/sqlite.ts';
import { parteDe } from '../partes.ts';
import { borrar, estaGuardado, listar } from '../services/caja/cajaMotivosService.ts';
import type { FiltrosDeResumen } from '../services/caja/cajaResumenService.ts';
import { abrirCajon, abrirPorMovimiento, CAJON_SIN_ABRIR } from '../services/caja/cajonService.ts';
import { listarCierres, prepararCierre, segundoTerminado } from '../services/caja/cierresCaja.ts';
import { cierresACsv } from '../services/caja/cierresCsv.ts';
import { invitacionesEntre, obtenerDia, pagosPendientes } from '../services/caja/diaCaja.ts';
import { deCierre, generar, type OpcionesInforme } from '../services/caja/informesCierreService.ts';
import {
  crearMovimiento,
  eliminarMovimiento,
  indicado,
  movimientosEntre,
  obtenerMovimiento,
} from '../services/caja/movimientosCaja.ts';
import { obtenerPendiente } from '../services/caja/periodosCaja.ts';
import { comprobarReloj } from '../services/caja/relojAtrasado.ts';
import { cajasFueraDeListaSinCerrar, resumenCajas } from '../services/caja/saldosCaja.ts';
import { cajaDe, cajaElegida, equipoDeReq, listarCajas } from '../services/equipos/equiposService.ts';
import {
  imprimirInformeCierre,
  imprimirMovimientoCaja,
  imprimirResumenCaja,
} from '../services/impresion/impresionReparto.ts';
import { exigirEnPeticion } from '../services/personal/supervisorService.ts';
import { emitirCambios } from '../services/reparto/emitirReparto.ts';
import { getRepartidorDetallado } from '../services/reparto/repartidoresService.ts';
import { topeDe } from '../utils/entradas.ts';
import { fallo } from '../utils/fallo.ts';
import { enviarCuerpo } from '../utils/respuestas.ts';
import { enSegundoPlano } from '../utils/segundoPlano.ts';

export const cajaRouter = crearRouter();

// ---- Which till a request means

const cajaPropia = (req: Request): string => cajaDe(baseDe(req), equipoDeReq(req));

/**
 * Without a till in the query this gives siNinguna, or else the device's own. So a bare GET /
 * lists the close-outs of every till, while a bare GET /movimientos shows one till. A named till
 * goes through cajaElegida, and TODAS is passed on as it is.
 */
function cajaDePeticion(req: Request, siNinguna?: string): string {
  const { caja } = req.query;
  if (!caja) return siNinguna ?? cajaPropia(req);
  return caja === TODAS ? TODAS : cajaElegida(baseDe(req), caja);
}

/** For what is of one till only: every till stands for the device's own. */
const unaCajaDePeticion = (req: Request): string =>
  req.query.caja === TODAS ? cajaPropia(req) : cajaDePeticion(req);

/**
 * Refuses TODAS only. A missing till gets through, and /cerrar then falls back on the device's
 * own.
 */
function exigirUnaCaja(caja: unknown, mensaje = 'Elige una caja concreta'): void {
  if (caja === TODAS) throw fallo(mensaje, 400);
}

// ---- Reading

cajaRouter.get('/cajas', (req, res) => {
  const db = baseDe(req);
  res.json({
    miCaja: cajaPropia(req),
    cajas: listarCajas(db),
    resumen: resumenCajas(db),
    fueraDeLista: cajasFueraDeListaSinCerrar(db),
  });
});

cajaRouter.get('/reloj', (req, res) => {
  res.json({ atrasado: comprobarReloj(baseDe(req)) });
});

cajaRouter.get('/pagos-pendientes', (req, res) => {
  res.json(pagosPendientes(baseDe(req)));
});

cajaRouter.get('/pendiente', (req, res) => {
  // A request for every till is narrowed to the device's own here, not refused as it is when
  // writing.
  res.json(obtenerPendiente(baseDe(req), unaCajaDePeticion(req)));
});

/** A day is read at once. More days go to the reader thread, where others may come first. */
const sonVariosDias = ({ query: { desde, hasta } }: Request): boolean => !!hasta && hasta !== desde;

cajaRouter.get('/', async (req, res) => {
  const { desde, hasta } = req.query;
  const filtros = { desde, hasta, caja: cajaDePeticion(req, TODAS) };
  // From 2024-05-01 to 2024-05-03 goes to the reader thread. The same day twice, or no hasta, is
  // read here. A hasta without desde counts as several days, since the two differ.
  if (sonVariosDias(req)) enviarCuerpo(res, await lectorDe(req).cuerpo('cierres', filtros));
  else res.json(listarCierres(baseDe(req), filtros));
});

cajaRouter.get('/dia', (req, res) => {
  res.json(obtenerDia(baseDe(req), req.query.fecha, unaCajaDePeticion(req)));
});

cajaRouter.get('/movimientos', async (req, res) => {
  const { desde, hasta, tipo, limite } = req.query;
  const filtros = { desde, hasta, tipo, caja: cajaDePeticion(req), tope: topeDe(limite) };
  if (sonVariosDias(req)) enviarCuerpo(res, await lectorDe(req).cuerpo('movimientosEntre', filtros));
  else res.json(movimientosEntre(baseDe(req), filtros));
});

cajaRouter.get('/invitaciones', async (req, res) => {
  const { desde, hasta } = req.query;
  const filtros = { desde, hasta, caja: cajaDePeticion(req) };
  if (sonVariosDias(req)) enviarCuerpo(res, await lectorDe(req).cuerpo('invitacionesEntre', filtros));
  else res.json(invitacionesEntre(baseDe(req), filtros));
});

cajaRouter.get('/cierres.csv', (req, res) => {
  const { desde, hasta } = req.query;
  // Read here even for a long range, unlike GET /, and with a limit of 1000 close-outs.
  const cierres = listarCierres(baseDe(req), {
    limite: 1000,
    desde,
    hasta,
    caja: cajaDePeticion(req, TODAS),
  });
  res
    .set('Content-Disposition', `attachment; filename="${nombreDelCsv(desde, hasta)}"`)
    .type('text/csv; charset=utf-8')
    .send(cierresACsv(baseDe(req), cierres));
});

function nombreDelCsv(desde: unknown, hasta: unknown): string {
  // Keeps digits and hyphens only, so a quote or a line break in the query cannot spoil the quoted
  // file name in the header.
  const limpio = (dia: unknown): string => String(dia ?? '').replace(/[^\d-]/g, '');
  const segundo = hasta && hasta !== desde ? `_a_${limpio(hasta)}` : '';
  return `cierres_de_caja_${limpio(desde) || 'todos'}${segundo}.csv`;
}

// ---- Remembered reasons

cajaRouter.get('/motivos', (req, res) => {
  res.json({ motivos: listar(baseDe(req)) });
});

cajaRouter.delete('/motivos/:id', (req, res) => {
  // The notice comes after the delete, so a delete that throws announces nothing.
  guardarSinMas(baseDe(req), () => borrar(baseDe(req), req.params.id));
  ioDe(req).emit('datos:cambio', { ambito: 'motivos_caja' });
  res.json({ ok: true });
});

// ---- Cash in and out

/** What a movement and an opening by hand ask alike, once the supervisor has allowed a new reason. */
async function leerMovimiento(req: Request, tipo: unknown, motivo: unknown) {
  const cuerpo = req.body ?? {};
  exigirUnaCaja(cuerpo.caja);
  // Awaited before the caller opens a transaction or touches the drawer, so no transaction stays
  // open meanwhile and a throw leaves nothing written.
  const motivoNuevo = await autorizarMotivoNuevo(req, tipo, motivo);
  return {
    tipo,
    importe: cuerpo.importe,
    repartidorId: cuerpo.repartidor_id,
    proveedorId: cuerpo.proveedor_id,
    proveedorNombre: cuerpo.proveedor_nombre,
    caja: cuerpo.caja,
    equipo: equipoDeReq(req),
    guardarMotivo: motivoNuevo || !!cuerpo.guardar_motivo,
  };
}

/** A reason typed for the first time needs the supervisor; what goes to or comes from somebody has its own text. */
async function autorizarMotivoNuevo(req: Request, tipo: unknown, motivo: unknown): Promise<boolean> {
  const { repartidor_id, proveedor_id, proveedor_nombre } = req.body ?? {};
  // False means that no permission is needed, not that the movement is valid. Other types pass
  // through here unjudged.
  if (tipo !== 'entrada' && tipo !== 'salida') return false;
  if ([repartidor_id, proveedor_id, proveedor_nombre].some(indicado)) return false;
  if (!indicado(motivo) || estaGuardado(baseDe(req), tipo, motivo)) return false;
  // Reached only for an entrada or salida with no rider or supplier and a reason that is not saved
  // yet. A true result makes leerMovimiento set guardarMotivo, even when the client did not ask
  // for it.
  return exigirEnPeticion(baseDe(req), req, 'supervisor');
}

cajaRouter.post(['/movimientos', '/salidas'], async (req, res) => {
  const db = baseDe(req);
  const io = ioDe(req);
  const { tipo, concepto, nota, quien } = req.body ?? {};
  // A body without tipo counts as a salida, on both paths. Here concepto plays the part that
  // motivo has when the drawer is opened by hand.
  const comunes = await leerMovimiento(req, tipo ?? 'salida', concepto);
  res.status(201);
  // The stored result starts with the drawer marked as unopened. That mark is split off at once,
  // so the events carry the bare movement and the mark serves only as the fallback answer.
  const { cajon: sinAbrir, ...movimiento } = transaccion(db, () => ({
    ...crearMovimiento(db, { ...comunes, concepto, nota, usuarioNombre: quien }),
    cajon: CAJON_SIN_ABRIR,
  }));
  // The same new movement goes out under two event names, and the delete route does likewise.
  // Change both together, or listeners to one of them will miss movements.
  io.emit('caja:salida', { accion: 'creada', salida: movimiento });
  io.emit('caja:movimiento', { accion: 'creado', movimiento });
  avisarDeMovimiento(req, movimiento, comunes.guardarMotivo);
  // The drawer is tried after the movement is stored and announced, so trouble with the drawer
  // does not undo the movement.
  const apertura = await abrirPorMovimiento(db, { movimiento, equipo: comunes.equipo, io });
  if (apertura) io.emit('caja:movimiento', { accion: 'cajon', apertura });
  // The opening keeps its outcome as a number: 1 becomes abierto: true, anything else false, with
  // the error beside it. With no opening at all, the mark set in the transaction is sent.
  const cajon = apertura ? { abierto: apertura.abierto === 1, error: apertura.error } : sinAbrir;
  res.json({ ...movimiento, cajon });
});

cajaRouter.delete(['/movimientos/:id', '/salidas/:id'], (req, res) => {
  // The removed movement is kept because the notices below still need its rider and supplier.
  const movimiento = guardarSinMas(baseDe(req), () => eliminarMovimiento(baseDe(req), req.params.id));
  ioDe(req).emit('caja:salida', { accion: 'eliminada', salida: movimiento });
  ioDe(req).emit('caja:movimiento', { accion: 'eliminado', movimiento });
  avisarDeMovimiento(req, movimiento);
  res.json({ ok: true });
});

cajaRouter.post('/movimientos/:id/imprimir', async (req, res) => {
  const movimiento = obtenerMovimiento(baseDe(req), req.params.id);
  await imprimirMovimientoCaja(baseDe(req), movimiento, { equipo: equipoDeReq(req), io: ioDe(req) });
  res.json({ ok: true });
});

cajaRouter.post('/cajon/abrir', async (req, res) => {
  const { tipo, motivo, quien } = req.body ?? {};
  // May wait for the supervisor, so the drawer cannot open before a new reason has been allowed.
  const comunes = await leerMovimiento(req, tipo, motivo);
  res.status(201);
  const hecha = await abrirCajon(baseDe(req), { ...comunes, motivo, quien, io: ioDe(req) });
  ioDe(req).emit('caja:movimiento', { accion: 'cajon', apertura: hecha.apertura });
  avisarDeMovimiento(req, hecha.movimiento, comunes.guardarMotivo);
  res.json(hecha);
});

/**
 * Tells other screens what a movement may have altered: suppliers if it names one, reasons if one
 * was to be saved, and riders through emitirCambios. The movement may be null, and then the rider
 * id passed on is undefined.
 */
function avisarDeMovimiento(req: Request, movimiento: MovimientoCaja | null, conMotivo = false): void {
  if (movimiento?.proveedor_id) ioDe(req).emit('datos:cambio', { ambito: 'proveedores' });
  if (conMotivo) ioDe(req).emit('datos:cambio', { ambito: 'motivos_caja' });
  emitirCambios(ioDe(req), baseDe(req), { repartidoresIds: [movimiento?.repartidor_id] });
}

// ---- Money collected in some days

const filtrosDeResumen = (campos: Record<string, unknown>): FiltrosDeResumen => ({
  desde: campos.desde,
  hasta: campos.hasta,
  metodo: campos.metodo,
  origen: campos.origen,
  repartidorId: indicado(campos.repartidor_id) ? Number(campos.repartidor_id) : null,
  caja: campos.caja,
});

cajaRouter.get('/resumen', async (req, res) => {
  // limite is taken out because it travels as a separate argument, not as one of the filters.
  const { limite, ...campos } = req.query;
  enviarCuerpo(res, await lectorDe(req).cuerpo('resumenDia', filtrosDeResumen(campos), topeDe(limite)));
});

cajaRouter.post('/resumen/imprimir', async (req, res) => {
  // The filters come back with the totals, and it is these returned ones that are printed, not
  // those in the body.
  const { filtros, resumen } = await lectorDe(req).datos('totalesDeDias', filtrosDeResumen(req.body ?? {}));
  // Without a rider in the filters the lookup is skipped. The || null below then turns that, or a
  // rider not found or without a name, into null.
  const repartidorNombre =
    filtros.repartidorId && getRepartidorDetallado(baseDe(req), filtros.repartidorId)?.nombre;
  await imprimirResumenCaja(baseDe(req), {
    filtros: { ...filtros, repartidorNombre: repartidorNombre || null },
    resumen,
  });
  res.json({ ok: true });
});

// ---- Reports and close-outs

const opcionesDeInforme = (req: Request, campos: Record<string, unknown>): OpcionesInforme => ({
  modo: campos.modo || undefined,
  caja: campos.caja || cajaPropia(req),
  jornada: campos.jornada || undefined,
  secciones: campos.secciones || undefined,
});

/**
 * Shared by the open report and the stored close-out. A missing iva becomes an empty object.
 */
const imprimirInforme = (
  req: Request,
  informe: ReturnType<typeof generar>,
  iva: IvaPorSeccion | undefined,
): Promise<void> =>
  imprimirInformeCierre(baseDe(req), informe, { iva: iva ?? {}, equipo: equipoDeReq(req), io: ioDe(req) });

cajaRouter.get('/informes', (req, res) => {
  res.json(generar(baseDe(req), opcionesDeInforme(req, req.query)));
});

cajaRouter.post('/informes/imprimir', async (req, res) => {
  // Built afresh from the body, so the print need not match a report fetched earlier if movements
  // came in between.
  const informe = generar(baseDe(req), opcionesDeInforme(req, req.body ?? {}));
  await imprimirInforme(req, informe, req.body?.iva);
  res.json({ ok: true });
});

cajaRouter.get('/cierres/:id/informe', (req, res) => {
  res.json(deCierre(baseDe(req), req.params.id, req.query.secciones || 'arqueo'));
});

cajaRouter.post('/cierres/:id/imprimir', async (req, res) => {
  // The default section is the same as in the GET route, but given as a list where that one passes
  // a plain string. deCierre has to take both.
  const informe = deCierre(baseDe(req), req.params.id, req.body?.secciones || ['arqueo']);
  await imprimirInforme(req, informe, req.body?.iva);
  res.json({ ok: true });
});

cajaRouter.post('/cerrar', async (req, res) => {
  const cuerpo = req.body ?? {};
  exigirUnaCaja(cuerpo.caja, 'Elige una caja concreta para cerrar');
  // Only prepares: what comes back is the function that closes. If preparing throws, the request
  // ends before the wait and nothing is announced.
  const cerrar = prepararCierre(baseDe(req), {
    efectivoInicial: cuerpo.efectivo_inicial,
    efectivoContado: cuerpo.efectivo_contado,
    notas: cuerpo.notas,
    recuento: cuerpo.recuento ?? undefined,
    cambioBilletes: cuerpo.cambio_billetes,
    desde: cuerpo.desde,
    caja: cuerpo.caja || cajaPropia(req),
  });
  res.status(201);
  // The wait is an argument, so it ends before cerrar runs. Other requests can be served
  // meanwhile, so the till may have changed since prepararCierre.
  const cierre = cerrar(await segundoTerminado());
  ioDe(req).emit('caja:cerrada', cierre);
  // The cloud copy is optional and runs in the background. The till is already closed and
  // announced by then, and the answer does not wait for the copy.
  const copia = parteDe(req.app, 'copiaNube');
  if (copia) enSegundoPlano('copia-nube', () => copia.alCerrarCaja());
  res.json(cierre);
});
