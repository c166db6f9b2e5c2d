// What each order type prints by itself.
import type { ImpresionPedidos } from '../../comun/tipos/impresion.ts';
import { baseDe, crearRouter } from '../compartidos.ts';
import { getCocinas } from '../services/cocinas/cocinasService.ts';
import { COPIAS_MAX, DEFECTOS, guardar, listar } from '../services/impresion/politicaImpresion.ts';

export const impresionPedidosRouter = crearRouter();

impresionPedidosRouter.get('/', (req, res) => {
  const db = baseDe(req);
  // The defaults and the maximum of copies travel with the rows, so the screen need not keep its
  // own. The kitchens are cut to three fields, and whatever else their rows hold stays here.
  const respuesta: ImpresionPedidos = {
    tipos: listar(db),
    cocinas: getCocinas(db).map(({ id, nombre, impresora }) => ({ id, nombre, impresora })),
    defectos: DEFECTOS,
    copias_max: COPIAS_MAX,
  };
  res.json(respuesta);
});

impresionPedidosRouter.put('/:tipo', (req, res) => {
  res.json(guardar(baseDe(req), req.params.tipo, req.body));
});
