/*
 * Gives the menu screens their requests for families, products, VAT rates, supplies and whole menu
 * files. Changes to a record name it by id in the path, while reordering and bulk changes send
 * their ids in the body. Importing or deleting a whole menu has a separate reading or preview
 * call, which the caller has to make first if the user is to see the effect beforehand. Nothing is
 * cached here, so a screen must use the reply or read again after a change.
 */
import type { CartaDeCanal } from '../../../comun/cartas.ts';
import type {
  CartaBorrada,
  CartaImportada,
  CartasImportadas,
  CuentaDeCarta,
  CuentasDeCartas,
  ModoDeImportacion,
  VistaDeCartas,
  VistaDeImportacion,
} from '../../../comun/tipos/cartaArchivo.ts';
import type {
  CuerpoDeFamilia,
  Familia,
  FamiliaCompleta,
  FamiliaEliminada,
} from '../../../comun/tipos/familia.ts';
import type { CambioDeIva, IvasGuardados, RevisionDeIva } from '../../../comun/tipos/ivaProductos.ts';
import type {
  CuerpoDeProducto,
  Producto,
  ProductoCompleto,
  ProductoCopiado,
  ResultadoDeBorradores,
} from '../../../comun/tipos/producto.ts';
import type { CuerpoDeInsumo, Insumo } from '../../../comun/tipos/stock.ts';
import { siHay, type Verbos } from './verbos.ts';

/** A menu file as it was parsed: only the server knows whether it is one. */
type Archivo = unknown;
/**
 * One menu, or the word 'todas' for all of them at once; deletion further down accepts a single
 * menu only.
 */
type Destino = CartaDeCanal | 'todas';

export const apiCatalogo = ({ get, post, put, patch, borrar }: Verbos) => ({
  getCategorias: ({ canal }: { canal?: string } = {}) =>
    get<FamiliaCompleta[]>(`/api/categorias${siHay({ canal })}`),
  createCategoria: (datos: CuerpoDeFamilia) => post<FamiliaCompleta>('/api/categorias', datos),
  updateCategoria: (id: number, datos: CuerpoDeFamilia) =>
    put<FamiliaCompleta>(`/api/categorias/${id}`, datos),
  // `con_productos: 1` goes with each call, so a screen has no way here to ask for the family
  // alone to be deleted. `carta` is optional and goes in the query, as the request has no body.
  deleteCategoria: (id: number, { carta }: { carta?: CartaDeCanal } = {}) =>
    borrar<FamiliaEliminada>(`/api/categorias/${id}${siHay({ con_productos: 1, carta })}`),
  // The list holds ids, and their position in it is the order asked for: [3, 1, 2] puts family 3
  // first.
  reorderCategorias: (orden: number[]) => patch<Familia[]>('/api/categorias/reorder', { orden }),
  // The camel-case argument becomes `categoria_id` in the query. Both filters are optional, and
  // `categoria` may be null, so a screen can pass its "no family chosen" state as it is.
  getProductos: (categoria?: number | null, { canal }: { canal?: string } = {}) =>
    get<ProductoCompleto[]>(`/api/productos${siHay({ categoria_id: categoria, canal })}`),
  createProducto: (datos: CuerpoDeProducto) => post<ProductoCompleto>('/api/productos', datos),
  updateProducto: (id: number, datos: CuerpoDeProducto) =>
    put<ProductoCompleto>(`/api/productos/${id}`, datos),
  // Sends the wanted state, not an order to flip it, so repeating the call with the same value
  // asks for the same result.
  toggleDisponible: (id: number, disponible: boolean) =>
    patch<Producto>(`/api/productos/${id}/disponible`, { disponible }),
  deleteProducto: (id: number) => borrar<null>(`/api/productos/${id}`),
  clonarProducto: (id: number) => post<ProductoCompleto>(`/api/productos/${id}/clonar`),
  copiarProductoACarta: (id: number, destino: { carta: CartaDeCanal; categoria_id: number }) =>
    post<ProductoCopiado>(`/api/productos/${id}/copiar-a-carta`, destino),
  crearMenusEjemplo: () => post<{ creados: string[]; yaExistian: string[] }>('/api/productos/menus-ejemplo'),
  reorderProductos: (orden: number[]) => patch<Producto[]>('/api/productos/reorder', { orden }),
  // The products can be named by `ids` or through their family; the type makes both optional, so
  // the compiler does not demand either one.
  marcarVisibleWeb: (cuales: { ids?: number[]; categoria_id?: number; visible: boolean }) =>
    patch<{ cambios: number }>('/api/productos/visible-web', cuales),
  borradorAlergenos: () => post<ResultadoDeBorradores>('/api/productos/borrador-alergenos'),
  getIvaProductos: () => get<RevisionDeIva>('/api/facturacion/iva-productos'),
  // VAT changes go as one list in one request, on the invoicing routes and not on those of the
  // products.
  guardarIvaProductos: (cambios: CambioDeIva[]) =>
    put<IvasGuardados>('/api/facturacion/iva-productos', { cambios }),

  getInsumos: () => get<Insumo[]>('/api/insumos'),
  createInsumo: (datos: CuerpoDeInsumo) => post<Insumo>('/api/insumos', datos),
  updateInsumo: (id: number, datos: CuerpoDeInsumo) => put<Insumo>(`/api/insumos/${id}`, datos),
  deleteInsumo: (id: number) => borrar<null>(`/api/insumos/${id}`),
  reorderInsumos: (orden: number[]) => patch<Insumo[]>('/api/insumos/reorder', { orden }),

  getCartas: () => get<{ cartas: CuentasDeCartas }>('/api/carta-archivo/cartas'),
  // Takes the same three arguments as `importarCarta`, so what was previewed can be passed on
  // unchanged. The reply has one of two shapes, for one menu or for several, and the caller must
  // tell them apart before reading it.
  previsualizarCarta: (carta: Archivo, modo: ModoDeImportacion, canal?: Destino) =>
    post<VistaDeImportacion | VistaDeCartas>('/api/carta-archivo/previsualizar', { carta, modo, canal }),
  importarCarta: (carta: Archivo, modo: ModoDeImportacion, canal?: Destino) =>
    post<CartaImportada | CartasImportadas>('/api/carta-archivo/importar', { carta, modo, canal }),
  contarBorrarCarta: (canal?: CartaDeCanal) =>
    get<CuentaDeCarta>(`/api/carta-archivo/borrar${siHay({ canal })}`),
  // `confirmar: true` is fixed here, so calling this is already the confirmation. Ask the user
  // first, with the figures from `contarBorrarCarta` for the same `canal`.
  borrarCarta: (canal?: CartaDeCanal) =>
    post<CartaBorrada>('/api/carta-archivo/borrar', { confirmar: true, canal }),
});
