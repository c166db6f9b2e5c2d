import { baseDe, crearRouter } from '../compartidos.ts';
import { historialACsv } from '../services/pedidos/historialCsv.ts';
import { listarHistorial } from '../services/pedidos/listasPedidos.ts';
import { enviarLista, enviarPorTurnos } from '../utils/porTurnos.ts';
import { diaDe } from './pedidosComun.ts';

export const historialRouter = crearRouter();

historialRouter.get('/', (req, res) => {
  const dias = { desde: diaDe(req.query.desde), hasta: diaDe(req.query.hasta) };
  return enviarLista(res, listarHistorial(baseDe(req), dias));
});

historialRouter.get('/exportar.csv', (req, res) => {
  const dias = { desde: diaDe(req.query.desde), hasta: diaDe(req.query.hasta) };
  const nombre = [...new Set(Object.values(dias).filter(Boolean))].join('_a_') || 'hoy';
  res
    .type('text/csv; charset=utf-8')
    .set('Content-Disposition', `attachment; filename="pedidos_${nombre}.csv"`);
  return enviarPorTurnos(res, historialACsv(listarHistorial(baseDe(req), dias)));
});
