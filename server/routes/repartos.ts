/*
 * Gives the deliveries of a range of days as JSON or as a CSV download, both prepared by the
 * reader.
 */
import { crearRouter, lectorDe } from '../compartidos.ts';
import { enviarArchivo, enviarCuerpo } from '../utils/respuestas.ts';
import { diaDe } from './parametros.ts';

export const repartosRouter = crearRouter();

repartosRouter.get('/', async (req, res) => {
  const dias = { desde: diaDe(req.query.desde), hasta: diaDe(req.query.hasta) };
  const lector = lectorDe(req);
  enviarCuerpo(
    res,
    await (req.query.filas === '1'
      ? lector.cuerpo('filasDeReparto', dias)
      : lector.cuerpo('repartos', { ...dias, todos: req.query.todos === '1' })),
  );
});

repartosRouter.get('/exportar.csv', async (req, res) => {
  const [desde, hasta] = [diaDe(req.query.desde), diaDe(req.query.hasta)];
  // For the file name, A to B gives A_a_B, and A alone or A to A gives A. Only an end B gives
  // inicio_a_B, and no days give hoy.
  const dias = hasta && hasta !== desde ? `${desde ?? 'inicio'}_a_${hasta}` : (desde ?? 'hoy');
  enviarArchivo(res, await lectorDe(req).cuerpo('repartosCsv', { desde, hasta }), `repartos_${dias}.csv`);
});
