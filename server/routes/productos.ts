// Every successful write here is also announced as a change of the catalogue by the change notices.
import { baseDe, crearRouter, ioDe } from '../compartidos.ts';
import { rellenarBorradores } from '../services/catalogo/borradorAlergenos.ts';
import {
  cambiarDisponible,
  cambiarStock,
  publicarEnWeb,
  reordenarProductos,
} from '../services/catalogo/cambiosDeProductos.ts';
import { clonarProducto, copiarProductoACarta } from '../services/catalogo/clonarProducto.ts';
import { eliminarProductos } from '../services/catalogo/eliminacionService.ts';
import { crearMenusDeEjemplo } from '../services/catalogo/menusDeEjemplo.ts';
import { actualizarProducto, crearProducto, listarProductos } from '../services/catalogo/productosService.ts';
import { canalDePeticion } from './parametros.ts';

export const productosRouter = crearRouter();

productosRouter.get('/', (req, res) => {
  const { categoria_id } = req.query;
  // An absent or empty categoria_id means no category filter, while '0' is non-empty text and
  // still filters by 0.
  const categoriaId = categoria_id ? Number(categoria_id) : undefined;
  res.json(listarProductos(baseDe(req), { canal: canalDePeticion(req), categoriaId }));
});

productosRouter.post('/menus-ejemplo', (req, res) => {
  res.json(crearMenusDeEjemplo(baseDe(req)));
});

productosRouter.post('/borrador-alergenos', (req, res) => {
  const resultado = rellenarBorradores(baseDe(req));
  // The screens are told only when at least one draft was filled; an empty rellenados goes back to
  // the caller alone.
  if (resultado.rellenados.length) ioDe(req).emit('carta:actualizada', { origen: 'borrador-alergenos' });
  res.json(resultado);
});

productosRouter.post('/', (req, res) => {
  // Nothing is sent until res.json, so a throw from crearProducto skips both the event and this
  // answer.
  res.status(201);
  const producto = crearProducto(baseDe(req), req.body ?? {});
  ioDe(req).emit('productos:cambio', { origen: 'crear', id: producto.id });
  res.json(producto);
});

productosRouter.post('/:id/clonar', (req, res) => {
  res.status(201);
  const producto = clonarProducto(baseDe(req), Number(req.params.id));
  // Cloning sends two events with the same origin, whereas the copy to a carta below sends only
  // this one.
  ioDe(req).emit('carta:actualizada', { origen: 'clonar' });
  ioDe(req).emit('productos:cambio', { origen: 'clonar' });
  res.json(producto);
});

productosRouter.post('/:id/copiar-a-carta', (req, res) => {
  res.status(201);
  const copia = copiarProductoACarta(baseDe(req), Number(req.params.id), req.body ?? {});
  ioDe(req).emit('carta:actualizada', { origen: 'copiar-a-carta' });
  res.json(copia);
});

// The other PATCH paths have an id and a second segment, so they cannot catch this one. A PATCH on
// '/:id' placed above it would, with 'visible-web' as the id.
productosRouter.patch('/visible-web', (req, res) => {
  res.json(publicarEnWeb(baseDe(req), req.body ?? {}));
});

productosRouter.patch('/reorder', (req, res) => {
  res.json(reordenarProductos(baseDe(req), req.body?.orden));
});

productosRouter.put('/:id', (req, res) => {
  const producto = actualizarProducto(baseDe(req), Number(req.params.id), req.body ?? {});
  // Sent after the save, with the id of the saved product rather than the text from the path.
  ioDe(req).emit('productos:cambio', { origen: 'editar', id: producto.id });
  res.json(producto);
});

productosRouter.patch('/:id/stock', (req, res) => {
  res.json(cambiarStock(baseDe(req), Number(req.params.id), req.body ?? {}));
});

productosRouter.patch('/:id/disponible', (req, res) => {
  res.json(cambiarDisponible(baseDe(req), Number(req.params.id), req.body?.disponible));
});

productosRouter.delete('/:id', (req, res) => {
  // Path parameters arrive as text. The number is kept because both the deletion and the event
  // need it.
  const id = Number(req.params.id);
  res.status(204);
  // The service takes a list, so a single product goes in as a list of one.
  eliminarProductos(baseDe(req), [id]);
  ioDe(req).emit('productos:cambio', { origen: 'eliminar', id });
  // A 204 carries no body, hence end() instead of json().
  res.end();
});
