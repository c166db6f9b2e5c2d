/*
 * Serves the order history between two days, as a body for the screen or as a CSV file.
 */
import { crearRouter, lectorDe } from '../compartidos.ts';
import { topeDe } from '../utils/entradas.ts';
import { enviarArchivo, enviarCuerpo } from '../utils/respuestas.ts';
import { diaDe } from './parametros.ts';

export const historialRouter = crearRouter();

historialRouter.get('/', async (req, res) => {
  const dias = { desde: diaDe(req.query.desde), hasta: diaDe(req.query.hasta) };
  const tope = topeDe(req.query.limite);
  const origen = req.query.origen ? String(req.query.origen) : null;
  const lector = lectorDe(req);
  // With a limit a single page is asked for, and only then does `origen` count; without one the
  // whole range comes.
  enviarCuerpo(
    res,
    await (tope
      ? lector.cuerpo('paginaDeHistorial', { ...dias, origen, tope })
      : lector.cuerpo('historial', dias)),
  );
});

historialRouter.get('/exportar.csv', async (req, res) => {
  const dias = { desde: diaDe(req.query.desde), hasta: diaDe(req.query.hasta) };
  // A repeated day is written once and empty ones drop out: A and B give 'A_a_B', A twice gives
  // 'A', none gives 'hoy'.
  const nombre = [...new Set(Object.values(dias).filter(Boolean))].join('_a_') || 'hoy';
  enviarArchivo(res, await lectorDe(req).cuerpo('historialCsv', dias), `pedidos_${nombre}.csv`);
});
