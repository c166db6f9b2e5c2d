/*
 * Lets waiters clock with a code, lists their clockings with a summary, and manages the codes.
 * Clocking asks for the code alone, while setting or removing one needs the supervisor. The
 * screens are told after the service has done its work, so a rejected request announces nothing.
 */
import { baseDe, crearRouter, ioDe } from '../compartidos.ts';
import { equipoDeReq, lectorDeNombres } from '../services/equipos/equiposService.ts';
import {
  ficharConCodigo,
  listaEstados,
  ponerCodigo,
  quitarCodigo,
  sugerirCodigo,
} from '../services/personal/fichajesCamarerosService.ts';
import { listar, resumen } from '../services/personal/horasCamareros.ts';
import { exigirEnPeticion } from '../services/personal/supervisorService.ts';

export const fichajesCamarerosRouter = crearRouter();

fichajesCamarerosRouter.get('/', (req, res) => {
  const db = baseDe(req);
  const { desde, hasta, camarero_id: camareroId, limite } = req.query;
  // One instant serves the list and the summary, so that what each counts up to now agrees with
  // the other.
  const ahora = Date.now();
  const fichajes = listar(db, { desde, hasta, camareroId, limite }, ahora);
  // One name reader serves all the rows. A clocking with no machine keeps a null name.
  const nombrar = lectorDeNombres(db);
  res.json({
    fichajes: fichajes.map((fichaje) => ({
      ...fichaje,
      equipo_nombre: fichaje.equipo === null ? null : nombrar(fichaje.equipo),
    })),
    resumen: resumen(db, { desde, hasta, camareroId }, ahora),
  });
});

fichajesCamarerosRouter.get('/estado', (req, res) => {
  res.json({ camareros: listaEstados(baseDe(req)) });
});

fichajesCamarerosRouter.post('/fichar', (req, res) => {
  const { codigo, tipo } = req.body ?? {};
  const equipo = equipoDeReq(req);
  // This only sets the status; nothing is sent until the json at the end.
  res.status(201);
  const resultado = ficharConCodigo(baseDe(req), { codigo, tipo, equipo });
  const { camarero_id, camarero_nombre: nombre, fecha_hora, metodo } = resultado.fichaje;
  const io = ioDe(req);
  // The event carries chosen fields and not the whole result, with `camarero_nombre` shortened to
  // `nombre`.
  io.emit('fichaje:camarero', {
    camarero_id,
    nombre,
    tipo: resultado.fichaje.tipo,
    fecha_hora,
    metodo,
    equipo,
  });
  io.emit('datos:cambio', { ambito: 'fichajes', equipo });
  res.json(resultado);
});

fichajesCamarerosRouter.get('/codigo-sugerido', (req, res) => {
  res.json({ codigo: sugerirCodigo(baseDe(req)) });
});

fichajesCamarerosRouter.put('/:id/codigo', async (req, res) => {
  const db = baseDe(req);
  // Must come before the write: a refusal rejects here and the code stays as it was.
  await exigirEnPeticion(db, req, 'supervisor');
  const camarero = ponerCodigo(db, Number(req.params.id), req.body?.codigo);
  ioDe(req).emit('camarero:actualizado', { id: camarero.camarero_id });
  res.json(camarero);
});

fichajesCamarerosRouter.delete('/:id/codigo', async (req, res) => {
  const db = baseDe(req);
  await exigirEnPeticion(db, req, 'supervisor');
  const camarero = quitarCodigo(db, Number(req.params.id));
  // The id comes from the service's answer and not from the path, so it is the waiter really
  // changed.
  ioDe(req).emit('camarero:actualizado', { id: camarero.camarero_id });
  res.json(camarero);
});
