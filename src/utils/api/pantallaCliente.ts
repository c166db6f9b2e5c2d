/*
 * Builds the API client methods for the customer display: what it shows during a sale, its
 * settings and images, and its pairing codes. The methods that drive a sale answer with the state
 * of the display, while a change of settings, images or displays answers with the settings, so a
 * caller can replace what it holds without a second request.
 */
import type {
  AjustesDePantalla,
  CambiosDePantalla,
  CodigoDePantalla,
  EstadoPantalla,
  PeticionDeCobro,
  TipoDeImagen,
  VentaPantalla,
} from '../../../comun/tipos/pantallaCliente.ts';
import { siHay, type Verbos } from './verbos.ts';

export const apiPantallaCliente = ({ get, post, put, borrar }: Verbos) => ({
  // The sale is wrapped under its own key, unlike the charge below, whose fields are the body
  // itself.
  pantallaClienteVenta: (venta: VentaPantalla) =>
    post<EstadoPantalla>('/api/pantalla-cliente/venta', { venta }),
  pantallaClienteCobro: (datos: PeticionDeCobro) =>
    post<EstadoPantalla>('/api/pantalla-cliente/cobro', datos),
  pantallaClienteGracias: (datos: { pedido_id: number; cambio?: number | null }) =>
    post<EstadoPantalla>('/api/pantalla-cliente/gracias', datos),
  pantallaClienteCancelar: () => post<EstadoPantalla>('/api/pantalla-cliente/cancelar'),
  getPantallaClienteAjustes: () => get<AjustesDePantalla>('/api/pantalla-cliente/ajustes'),
  guardarPantallaClienteAjustes: (cambios: CambiosDePantalla) =>
    put<AjustesDePantalla>('/api/pantalla-cliente/ajustes', cambios),
  subirImagenPantallaCliente: (imagen: { tipo: TipoDeImagen; nombre: string; datos: string }) =>
    post<AjustesDePantalla>('/api/pantalla-cliente/imagen', imagen),
  // The DELETE names its target in the query. Without archivo just tipo is sent; with 'a.png' the
  // query ends in &archivo=a.png.
  quitarImagenPantallaCliente: (tipo: TipoDeImagen, archivo?: string) =>
    borrar<AjustesDePantalla>(`/api/pantalla-cliente/imagen${siHay({ tipo, archivo })}`),
  crearCodigoPantallaCliente: (caja: string, nombre: string) =>
    post<CodigoDePantalla>('/api/pantalla-cliente/codigo', { caja, nombre }),
  revocarPantallaCliente: (id: number) => borrar<AjustesDePantalla>(`/api/pantalla-cliente/pantallas/${id}`),
});
