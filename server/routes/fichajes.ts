/*
 * Records the clockings of users with their PIN, and lists the clockings and the state of each
 * user.
 */
import { baseDe, crearRouter } from '../compartidos.ts';
import { equipoDeReq, nombreDeEquipo } from '../services/equipos/equiposService.ts';
import { fichar, listaEstados, listar } from '../services/personal/fichajesService.ts';

export const fichajesRouter = crearRouter();

fichajesRouter.get('/lista', (req, res) => {
  const usuarios = listaEstados(baseDe(req));
  // With no users in the list `requiere` is false; one is enough to make it true.
  res.json({ requiere: usuarios.length > 0, usuarios });
});

fichajesRouter.post('/fichar', async (req, res) => {
  const db = baseDe(req);
  const { usuario_id, pin, tipo } = req.body ?? {};
  // The header wins; when it is missing or empty, the name of the machine that asks is used.
  const terminal = req.get('X-Terminal-Id') || nombreDeEquipo(db, equipoDeReq(req));
  res.status(201).json(await fichar(db, { usuarioId: Number(usuario_id), pin, tipo, terminal }));
});

fichajesRouter.get('/', (req, res) => {
  const { desde, hasta, usuario_id: usuarioId, limite } = req.query;
  res.json(listar(baseDe(req), { desde, hasta, usuarioId, limite }));
});
