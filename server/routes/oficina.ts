/*
 * Answers with the state that the 'oficina' part reports, or with a fixed inactive one when the
 * app has no such part.
 */
import type { EstadoOficina } from '../../comun/tipos/oficina.ts';
import { crearRouter } from '../compartidos.ts';
import { parteDe } from '../partes.ts';

const PARADA: EstadoOficina = { activa: false, pendientes: 0, ultimo_sync: null, error: null };

export const oficinaRouter = crearRouter();

oficinaRouter.get('/estado', (req, res) => {
  res.json(parteDe(req.app, 'oficina')?.estado() ?? PARADA);
});
