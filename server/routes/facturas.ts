// Changing an invoice asks for the invoices PIN; making one, looking and exporting do not.
import type { Request, RequestHandler, Response } from 'express';
import { nombreDeExcel } from '../../comun/textosFactura.ts';
import type { FacturaCompleta } from '../../comun/tipos/factura.ts';
import type { FacturasDeUnPedido } from '../../comun/tipos/listasFacturas.ts';
import { baseDe, crearRouter, ioDe, lectorDe } from '../compartidos.ts';
import { anular, rehacer } from '../services/facturacion/anular.ts';
import * as destinosEnvio from '../services/facturacion/documentos/destinosEnvio.ts';
import {
  convertirEnCompleta,
  editar,
  exigirFactura,
  facturasDePedido,
  historial,
} from '../services/facturacion/facturacionService.ts';
import { facturarDiferida, marcarSinFactura, quitarSinFactura } from '../services/facturacion/pendientes.ts';
import { facturaDePedido } from '../services/pedidos/lectura/pedidoCompleto.ts';
import { exigirEnPeticion } from '../services/personal/supervisorService.ts';
import { emitirCompletaEnCaja, facturacionDeFuera } from '../services/verifactu/completaEnCaja.ts';
import { textoDe } from '../utils/json.ts';
import { enviarArchivo, enviarCuerpo } from '../utils/respuestas.ts';
import { idDe } from './parametros.ts';

export const facturasRouter = crearRouter();

/**
 * Goes between the path and the handler of the routes that need the PIN. `next` is reached only
 * when the check resolves, so a refusal stops the request before the service is called.
 */
const conPin: RequestHandler = async (req, _res, next) => {
  await exigirEnPeticion(baseDe(req), req, 'facturas');
  next();
};

/**
 * Common ending of the routes that change a single invoice: the screens get the two ids and the
 * caller gets the whole invoice. Callers pass the service's result as the argument, so if the
 * service throws nothing is announced.
 */
function responderCambio(req: Request, res: Response, factura: FacturaCompleta): void {
  ioDe(req).emit('factura:cambiada', { factura_id: factura.id, pedido_id: factura.pedido_id });
  res.json(factura);
}

facturasRouter.get('/', async (req, res) => {
  // The reader returns a finished body, sent on as it comes; the filters of the query go to it
  // untouched.
  enviarCuerpo(res, await lectorDe(req).cuerpo('facturas', req.query));
});

facturasRouter.get('/exportar', async (req, res) => {
  // The trimmed dates serve only to name the file; the sheet is built from the query as it came.
  const nombre = nombreDeExcel({
    desde: textoDe(req.query.desde).trim(),
    hasta: textoDe(req.query.hasta).trim(),
  });
  const hoja = await lectorDe(req).cuerpo('excelDeFacturas', req.query);
  // An export is a picture of its moment, so the browser must not keep it and offer it again
  // later.
  enviarArchivo(res.set('Cache-Control', 'no-store'), hoja, nombre);
});

facturasRouter.get('/seleccion', async (req, res) => {
  enviarCuerpo(res, await lectorDe(req).cuerpo('seleccionDeFacturas', req.query));
});

facturasRouter.get('/resumen', async (req, res) => {
  enviarCuerpo(res, await lectorDe(req).cuerpo('resumenDeFacturas', req.query));
});

facturasRouter.get('/destinos', (req, res) => {
  // A missing or empty channel means email.
  res.json({ destinos: destinosEnvio.listar(baseDe(req), req.query.canal || 'email') });
});

facturasRouter.delete('/destinos/:id', (req, res) => {
  res.json(destinosEnvio.borrar(baseDe(req), idDe(req)));
});

facturasRouter.get('/pendientes', async (req, res) => {
  enviarCuerpo(res, await lectorDe(req).cuerpo('pendientesDeFactura'));
});

facturasRouter.post('/pendientes/facturar', async (req, res) => {
  // One event covers the whole batch, and it goes out once the batch has ended.
  const lote = await facturarDiferida(baseDe(req), req.body?.pedido_ids, { nota: req.body?.nota });
  ioDe(req).emit('factura:lote', lote);
  res.json(lote);
});

facturasRouter.post('/pendientes/sin-factura', conPin, (req, res) => {
  res.json(marcarSinFactura(baseDe(req), req.body?.pedido_ids, req.body?.motivo));
});

facturasRouter.post('/pendientes/restaurar', conPin, (req, res) => {
  res.json(quitarSinFactura(baseDe(req), req.body?.pedido_ids));
});

facturasRouter.post('/completa-de-pedido', (req, res) => {
  const { cliente, motivo } = req.body ?? {};
  // A missing or non-numeric id becomes 0, since `NaN || 0` is 0, and the service gets a number in
  // every case.
  const pedido_id = Number(req.body?.pedido_id) || 0;
  const factura = emitirCompletaEnCaja(baseDe(req), pedido_id, cliente || {}, motivo);
  // The service answers in one of two shapes. Without `registro_id` it is an ordinary invoice and
  // takes the common ending; with it, the screens get another event, built from the order's
  // invoice data read again after the issue.
  if (!('registro_id' in factura)) return responderCambio(req, res, factura);
  ioDe(req).emit('factura:actualizada', { ...facturaDePedido(baseDe(req), pedido_id), pedido_id });
  res.json(factura);
});

facturasRouter.get('/pedido/:pedidoId', (req, res) => {
  const facturas = facturasDePedido(baseDe(req), idDe(req, 'pedidoId'));
  // The last issued one counts, in the order the service lists them: with emitida, anulada,
  // emitida it is the third, and with none issued it is null.
  const vigente = facturas.findLast(({ estado }) => estado === 'emitida') ?? null;
  const fuera = facturacionDeFuera(baseDe(req), idDe(req, 'pedidoId'));
  res.json({ vigente, facturas, fuera } satisfies FacturasDeUnPedido);
});

// Has to stay below the fixed paths: Express tries the routes in order, and above them this one
// would take '/resumen' or '/pendientes' as an id.
facturasRouter.get('/:id', (req, res) => {
  res.json(exigirFactura(baseDe(req), idDe(req)));
});

facturasRouter.get('/:id/historial', (req, res) => {
  res.json(historial(baseDe(req), idDe(req)));
});

facturasRouter.post('/:id/editar', conPin, (req, res) => {
  // The reason is split off so that it does not travel among the fields to change.
  const { motivo, ...cambios } = req.body ?? {};
  responderCambio(req, res, editar(baseDe(req), idDe(req), cambios, { motivo }));
});

facturasRouter.post('/:id/anular', conPin, (req, res) => {
  responderCambio(req, res, anular(baseDe(req), idDe(req), req.body ?? {}));
});

facturasRouter.post('/:id/rehacer', conPin, (req, res) => {
  const { motivo, ...cambios } = req.body ?? {};
  responderCambio(req, res, rehacer(baseDe(req), idDe(req), cambios, { motivo }));
});

facturasRouter.post('/:id/completa', (req, res) => {
  const { cliente, motivo } = req.body ?? {};
  // A missing client is passed as an empty object, so the service does not have to deal with null
  // here.
  responderCambio(req, res, convertirEnCompleta(baseDe(req), idDe(req), cliente || {}, { motivo }));
});
