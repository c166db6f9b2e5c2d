/*
 * Lists the reports, serves each as data or as a PDF, and records and deletes waste. The reports
 * are made by the reader from the filters that consultaDe takes out of the query.
 */
import type { Request } from 'express';
import { nombrePdfInforme } from '../../comun/formatoInformes.ts';
import type { FiltrosInforme } from '../../comun/tipos/informe.ts';
import { baseDe, crearRouter, lectorDe } from '../compartidos.ts';
import { catalogo, leerConsulta } from '../services/informes/informesService.ts';
import { crearMerma, eliminarMerma } from '../services/informes/mermasService.ts';
import { enviarArchivo, enviarCuerpo } from '../utils/respuestas.ts';
import { idDe } from './parametros.ts';

export const informesRouter = crearRouter();

informesRouter.get('/', (_req, res) => {
  res.json(catalogo());
});

informesRouter.post('/mermas', (req, res) => {
  res.status(201).json(crearMerma(baseDe(req), req.body ?? {}));
});

informesRouter.delete('/mermas/:id', (req, res) => {
  res.status(204);
  eliminarMerma(baseDe(req), idDe(req));
  res.end();
});

informesRouter.get('/:id/pdf', async (req, res) => {
  const { id } = req.params;
  const { r, filtros } = leerConsulta(id, consultaDe(req));
  // The PDF gets the days that leerConsulta settled, and the same range names the file, so name
  // and content agree.
  const pdf = await lectorDe(req).cuerpo('informePdf', id, { desde: r.desde, hasta: r.hasta, ...filtros });
  enviarArchivo(res, pdf, nombrePdfInforme(id, r));
});

informesRouter.get('/:id', async (req, res) => {
  enviarCuerpo(res, await lectorDe(req).cuerpo('informe', req.params.id, consultaDe(req)));
});

/**
 * Lets four fields through, each as text: `?tipo=x&otro=1` gives 'x' for `tipo`, empty texts for
 * the other three, and drops `otro`.
 */
const consultaDe = ({ query }: Request): FiltrosInforme =>
  Object.fromEntries(['desde', 'hasta', 'tipo', 'caja'].map((campo) => [campo, String(query[campo] ?? '')]));
