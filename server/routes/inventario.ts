/*
 * Lists, creates and edits the stock articles, links options to them, and turns stock management
 * off or on as a whole. An edit that changes whether something is sold out, and the general
 * switch, tell the screens and mark the carta as changed once the service has finished.
 */
import { baseDe, crearRouter, ioDe } from '../compartidos.ts';
import { transaccion } from '../db/sqlite.ts';
import { marcarCartaCambiada } from '../middleware/cartaCambiada.ts';
import { cambiarSinGestion, estaSinGestion } from '../services/stock/sinInventarioService.ts';
import {
  actualizarArticulo,
  crearArticulos,
  estaAgotado,
  listarArticulos,
  opcionesSinArticulo,
  vincularOpciones,
} from '../services/stock/stockService.ts';
import { fallo } from '../utils/fallo.ts';

export const inventarioRouter = crearRouter();

inventarioRouter.get('/articulos', (req, res) => {
  res.json(listarArticulos(baseDe(req), { todosLosProductos: req.query.productos === 'todos' }));
});

inventarioRouter.patch('/articulos/:ref', (req, res) => {
  const { ref } = req.params;
  // Has to be read before the update, which may overwrite it. An edit that leaves `agotado` as it
  // was tells nobody.
  const antes = estaAgotado(baseDe(req), ref);
  const articulo = actualizarArticulo(baseDe(req), ref, req.body ?? {});
  if (articulo.agotado !== antes) {
    ioDe(req).emit('stock:cambio', { articulo: articulo.ref });
    marcarCartaCambiada(req.app);
  }
  res.json(articulo);
});

inventarioRouter.get('/sin-gestion', (req, res) => {
  res.json({ activo: estaSinGestion(baseDe(req)) });
});

inventarioRouter.put('/sin-gestion', (req, res) => {
  const activo: unknown = req.body?.activo;
  // Only a real boolean passes: the text 'false' is truthy and could otherwise be taken for true.
  if (typeof activo !== 'boolean') throw fallo('activo debe ser true o false', 400);
  const resultado = cambiarSinGestion(baseDe(req), activo);
  ioDe(req).emit('productos:cambio', { origen: 'sin-inventario' });
  // The null says that the change is not about one article.
  ioDe(req).emit('stock:cambio', { articulo: null });
  marcarCartaCambiada(req.app);
  res.json(resultado);
});

inventarioRouter.get('/opciones-sin-articulo', (req, res) => {
  res.json(opcionesSinArticulo(baseDe(req)));
});

// In both writes the outermost transaction returns the whole answer: a retry after a crash gets the same one.

inventarioRouter.post('/articulos', (req, res) => {
  const { nombres, nombre, unidad } = req.body ?? {};
  // A list wins, even an empty one; otherwise a single name becomes a list of one, and with
  // neither the list is empty.
  const pedidos: unknown[] = Array.isArray(nombres) ? nombres : nombre ? [nombre] : [];
  const db = baseDe(req);
  res.status(201).json(transaccion(db, () => ({ articulos: crearArticulos(db, pedidos, { unidad }) })));
});

inventarioRouter.post('/opciones-articulo', (req, res) => {
  const { nombres, articulo } = req.body ?? {};
  // An empty or missing article becomes null, which passes the check below and reaches the service
  // as no article.
  const ref: unknown = articulo || null;
  if (ref !== null && typeof ref !== 'string') throw fallo('articulo debe ser un texto', 400);
  const db = baseDe(req);
  // Anything but a list counts as an empty one.
  const pedidos: unknown[] = Array.isArray(nombres) ? nombres : [];
  res.json(transaccion(db, () => ({ opciones: vincularOpciones(db, pedidos, ref) })));
});
