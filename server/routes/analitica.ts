/*
 * Answers analytics as a report or as a CSV download, both built by the reader from the same query
 * filters.
 */
import type { Request } from 'express';
import type { FiltrosAnalitica } from '../../comun/tipos/analitica.ts';
import { crearRouter, lectorDe } from '../compartidos.ts';
import { resolverPeriodo } from '../services/informes/analitica/analiticaService.ts';
import { enviarArchivo, enviarCuerpo } from '../utils/respuestas.ts';
import { diaDe } from './parametros.ts';

export const analiticaRouter = crearRouter();

analiticaRouter.get('/', async (req, res) => {
  enviarCuerpo(res, await lectorDe(req).cuerpo('analitica', filtrosDe(req)));
});

analiticaRouter.get('/exportar.csv', async (req, res) => {
  // Resolved before the CSV is built because the same two days choose the rows and name the file,
  // as in analitica_2024-03-01_a_2024-03-31.csv.
  const dias = resolverPeriodo(filtrosDe(req));
  const csv = await lectorDe(req).cuerpo('analiticaCsv', dias);
  enviarArchivo(res, csv, `analitica_${dias.desde}_a_${dias.hasta}.csv`);
});

/**
 * An absent periodo or comparar becomes an empty string, not "undefined".
 */
const filtrosDe = ({ query }: Request): FiltrosAnalitica => ({
  periodo: String(query.periodo ?? ''),
  desde: diaDe(query.desde),
  hasta: diaDe(query.hasta),
  comparar: String(query.comparar ?? ''),
});
