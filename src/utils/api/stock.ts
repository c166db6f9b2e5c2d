/*
 * Builds the API client methods for stock and suppliers. Products and suppliers are addressed by
 * number, while articles have a text reference, which is encoded before it enters a path. Changes
 * answer with the changed record or a count, and the caller updates its own list from that.
 */
import type { Producto } from '../../../comun/tipos/producto.ts';
import type {
  FichaProveedor,
  NuevoProveedor,
  Proveedor,
  ProveedorDeBaja,
} from '../../../comun/tipos/proveedor.ts';
import type {
  ArticuloDeInventario,
  ArticuloStock,
  CambioDeArticulo,
  OpcionSinArticulo,
} from '../../../comun/tipos/stock.ts';
import { enRuta, siHay, type Verbos } from './verbos.ts';

export const apiStock = ({ get, post, put, patch, borrar }: Verbos) => ({
  ajustarStockProducto: (id: number, ajuste: number) =>
    patch<Producto>(`/api/productos/${id}/stock`, { ajuste }),
  getArticulos: (todos = false) =>
    get<ArticuloDeInventario[]>(`/api/inventario/articulos${todos ? '?productos=todos' : ''}`),
  actualizarArticulo: (ref: string, cambio: CambioDeArticulo) =>
    patch<ArticuloStock>(`/api/inventario/articulos/${enRuta(ref)}`, cambio),
  // Several names go in one request and share one unit, 'ud' unless the caller says otherwise.
  crearArticulos: (nombres: string[], unidad = 'ud') =>
    post<{ articulos: ArticuloDeInventario[] }>('/api/inventario/articulos', { nombres, unidad }),
  vincularOpciones: (nombres: string[], articulo: string) =>
    post<{ opciones: number }>('/api/inventario/opciones-articulo', { nombres, articulo }),
  getOpcionesSinArticulo: () => get<OpcionSinArticulo[]>('/api/inventario/opciones-sin-articulo'),
  getSinGestion: () => get<{ activo: boolean }>('/api/inventario/sin-gestion'),
  ponerSinGestion: (activo: boolean) => put<{ activo: boolean }>('/api/inventario/sin-gestion', { activo }),
  getProveedores: ({ todos, desde, hasta }: { todos?: boolean; desde?: string; hasta?: string } = {}) =>
    get<{ proveedores: Proveedor[] }>(
      `/api/proveedores${siHay({ todos: todos && 1, desde, hasta: desde && (hasta || desde) })}`,
    ),
  getProveedor: (id: number) => get<FichaProveedor>(`/api/proveedores/${id}`),
  crearProveedor: (datos: NuevoProveedor) => post<Proveedor>('/api/proveedores', datos),
  // Takes either changed fields or { activo: true }; the type offers no false, as bajaProveedor is
  // the way to deactivate.
  actualizarProveedor: (id: number, datos: Partial<NuevoProveedor> | { activo: true }) =>
    put<Proveedor>(`/api/proveedores/${id}`, datos),
  bajaProveedor: (id: number) => borrar<ProveedorDeBaja>(`/api/proveedores/${id}`),
});
