import type { Request } from 'express';
import { baseDe, crearRouter } from '../compartidos.ts';
import { limitesDia } from '../services/caja/jornadaService.ts';
import { historialACsv } from '../services/pedidos/historialCsv.ts';
import { listarHistorial } from '../services/pedidos/listasPedidos.ts';

export const historialRouter = crearRouter();

historialRouter.get('/', (req, res) => {
  res.json(listarHistorial(baseDe(req), diasDe(req)));
});

historialRouter.get('/exportar.csv', (req, res) => {
  const { desde, hasta } = diasDe(req);
  const dias = new Set([desde, hasta].filter(Boolean));
  res
    .type('text/csv; charset=utf-8')
    .set('Content-Disposition', `attachment; filename="pedidos_${[...dias].join('_a_') || 'hoy'}.csv"`)
    .send(historialACsv(listarHistorial(baseDe(req), { desde, hasta })));
});

/** Both are local days; what is no day is refused. */
function diasDe({ query }: Request): { desde?: string; hasta?: string } {
  const dia = (valor: unknown): string | undefined => {
    if (valor) limitesDia(valor);
    return valor ? String(valor) : undefined;
  };
  return { desde: dia(query.desde), hasta: dia(query.hasta) };
}
