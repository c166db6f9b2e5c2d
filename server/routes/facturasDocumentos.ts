/*
 * Shows, prints, saves and sends the documents of an invoice, and makes a package out of several.
 * The work is done by a part of the app that each single-document handler takes from the request;
 * the printing routes also pass the machine that asks. The paths under '/registros' do the same
 * printing for records, which are looked up by their own id.
 */
import type { Request } from 'express';
import { baseDe, crearRouter, lectorDe } from '../compartidos.ts';
import { exigirParte } from '../partes.ts';
import { equipoDeReq } from '../services/equipos/equiposService.ts';
import { apuntarPaquete, encargoDePaquete } from '../services/facturacion/documentos/paquete.ts';
import { enviarCuerpo } from '../utils/respuestas.ts';
import { idDe } from './parametros.ts';

export const facturasDocumentosRouter = crearRouter();

const documentosDe = (req: Request) => exigirParte(req.app, 'documentosDeFacturas');

facturasDocumentosRouter.get('/:id/pdf', async (req, res) => {
  // Both '1' and 'true' force the download; anything else opens the PDF in the browser.
  const descargar = req.query.descargar === '1' || req.query.descargar === 'true';
  const { pdf, nombre } = await documentosDe(req).verPdf(idDe(req), descargar);
  res.set('Content-Disposition', `${descargar ? 'attachment' : 'inline'}; filename="${nombre}"`);
  enviarCuerpo(res.set('Cache-Control', 'no-store'), pdf, 'application/pdf');
});

facturasDocumentosRouter.post('/:id/imprimir-ticket', async (req, res) => {
  const resultado = await documentosDe(req).imprimirTicketFactura(idDe(req), equipoDeReq(req));
  // A failed print does not throw: the result goes out whole, and its `ok` picks the status.
  res.status(resultado.ok ? 200 : 502).json(resultado);
});

facturasDocumentosRouter.post('/:id/imprimir-a4', async (req, res) => {
  const resultado = await documentosDe(req).abrirA4(idDe(req), equipoDeReq(req));
  res.status(resultado.ok ? 200 : 500).json(resultado);
});

facturasDocumentosRouter.post('/registros/:id/imprimir-ticket', async (req, res) => {
  const resultado = await documentosDe(req).imprimirTicketDeRegistro(idDe(req), equipoDeReq(req));
  res.status(resultado.ok ? 200 : 502).json(resultado);
});

facturasDocumentosRouter.post('/registros/:id/imprimir-a4', async (req, res) => {
  const resultado = await documentosDe(req).abrirA4DeRegistro(idDe(req), equipoDeReq(req));
  res.status(resultado.ok ? 200 : 500).json(resultado);
});

facturasDocumentosRouter.post('/:id/guardar-pdf', async (req, res) => {
  res.json(await documentosDe(req).guardarPdfFactura(idDe(req)));
});

facturasDocumentosRouter.post('/:id/enviar', async (req, res) => {
  res.json(await documentosDe(req).enlacesEnvio(idDe(req), req.body ?? {}));
});

facturasDocumentosRouter.post('/paquete', async (req, res) => {
  const encargo = encargoDePaquete(req.body ?? {});
  // The PDF is made from the same `encargo` that is then noted. Arguments are evaluated first, so
  // if the reader fails apuntarPaquete is not called.
  res.json(apuntarPaquete(baseDe(req), encargo, await lectorDe(req).datos('pdfDeVarias', encargo)));
});
