import type { FamiliaCompleta } from '../../../comun/tipos/familia.ts';
import type { ProductoCompleto } from '../../../comun/tipos/producto.ts';
import type { Insumo } from '../../../comun/tipos/stock.ts';
import { type Datos, siHay, type Verbos } from './verbos.ts';

export const apiCatalogo = ({ get, post, put, patch, borrar }: Verbos) => ({
  getCategorias: ({ canal }: { canal?: string } = {}) =>
    get<FamiliaCompleta[]>(`/api/categorias${siHay({ canal })}`),
  createCategoria: (datos: Datos) => post<FamiliaCompleta>('/api/categorias', datos),
  updateCategoria: (id: number, datos: Datos) => put<FamiliaCompleta>(`/api/categorias/${id}`, datos),
  deleteCategoria: (id: number, { carta }: { carta?: string } = {}) =>
    borrar(`/api/categorias/${id}${siHay({ con_productos: 1, carta })}`),
  reorderCategorias: (orden: number[]) => patch('/api/categorias/reorder', { orden }),
  getProductos: (categoria?: number | null, { canal }: { canal?: string } = {}) =>
    get<ProductoCompleto[]>(`/api/productos${siHay({ categoria_id: categoria, canal })}`),
  createProducto: (datos: Datos) => post<ProductoCompleto>('/api/productos', datos),
  updateProducto: (id: number, datos: Datos) => put<ProductoCompleto>(`/api/productos/${id}`, datos),
  toggleDisponible: (id: number, disponible: boolean) =>
    patch<ProductoCompleto>(`/api/productos/${id}/disponible`, { disponible }),
  deleteProducto: (id: number) => borrar(`/api/productos/${id}`),
  clonarProducto: (id: number) => post<ProductoCompleto>(`/api/productos/${id}/clonar`),
  copiarProductoACarta: (id: number, { carta, categoria_id }: { carta: string; categoria_id: number }) =>
    post(`/api/productos/${id}/copiar-a-carta`, { carta, categoria_id }),
  crearMenusEjemplo: () => post('/api/productos/menus-ejemplo'),
  reorderProductos: (orden: number[]) => patch('/api/productos/reorder', { orden }),
  marcarVisibleWeb: ({
    ids,
    categoria_id,
    visible,
  }: {
    ids?: number[];
    categoria_id?: number;
    visible: boolean;
  }) => patch('/api/productos/visible-web', { ids, categoria_id, visible }),
  borradorAlergenos: () => post('/api/productos/borrador-alergenos'),
  getInsumos: () => get<Insumo[]>('/api/insumos'),
  createInsumo: (datos: Datos) => post<Insumo>('/api/insumos', datos),
  updateInsumo: (id: number, datos: Datos) => put<Insumo>(`/api/insumos/${id}`, datos),
  deleteInsumo: (id: number) => borrar(`/api/insumos/${id}`),
  reorderInsumos: (orden: number[]) => patch('/api/insumos/reorder', { orden }),

  getCartas: () => get('/api/carta-archivo/cartas'),
  previsualizarCarta: (carta: Datos, modo: string, canal?: string) =>
    post('/api/carta-archivo/previsualizar', { carta, modo, canal }),
  importarCarta: (carta: Datos, modo: string, canal?: string) =>
    post('/api/carta-archivo/importar', { carta, modo, canal }),
  contarBorrarCarta: (canal?: string) => get(`/api/carta-archivo/borrar${siHay({ canal })}`),
  borrarCarta: (canal?: string) => post('/api/carta-archivo/borrar', { confirmar: true, canal }),
});
