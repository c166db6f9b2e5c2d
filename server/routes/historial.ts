import { crearRouter, lectorDe } from '../compartidos.ts';
import { enviarArchivo, enviarCuerpo } from '../utils/respuestas.ts';
import { diaDe } from './pedidosComun.ts';

export const historialRouter = crearRouter();

historialRouter.get('/', async (req, res) => {
  const dias = { desde: diaDe(req.query.desde), hasta: diaDe(req.query.hasta) };
  enviarCuerpo(res, await lectorDe(req).cuerpo('historial', dias));
});

historialRouter.get('/exportar.csv', async (req, res) => {
  const dias = { desde: diaDe(req.query.desde), hasta: diaDe(req.query.hasta) };
  const nombre = [...new Set(Object.values(dias).filter(Boolean))].join('_a_') || 'hoy';
  enviarArchivo(res, await lectorDe(req).cuerpo('historialCsv', dias), `pedidos_${nombre}.csv`);
});
