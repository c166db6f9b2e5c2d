/*
 * Builds the API client methods for orders that come in by phone or from the web menu. One part
 * reads and changes the phone state, its pause and the delivery times; the other tests and
 * synchronizes the web menu and answers its orders. Accepting or rejecting gives back the complete
 * order, ready to replace the caller's copy.
 */
import type { TiempoDeEntrega, TramosDeEntrega } from '../../../comun/tipos/ajustes.ts';
import type { PruebaCartaWeb, ResumenCartaWeb, SubidaDeCarta } from '../../../comun/tipos/cartaWeb.ts';
import type { PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import type { EstadoTelefono, LlamadaRechazada, SaturacionReanudada } from '../../../comun/tipos/telefono.ts';
import type { Hecho, Verbos } from './verbos.ts';

/** Phone and web ordering. */
export const apiTelefono = ({ get, post, put }: Verbos) => ({
  getTelefonoEstado: () => get<EstadoTelefono>('/api/telefono/estado'),
  reanudarSaturacionTelefono: () => post<SaturacionReanudada>('/api/telefono/reanudar'),
  // One method both pauses and resumes: false is sent as {"activa":false}.
  pausarTelefono: (activa: boolean) => put<EstadoTelefono>('/api/telefono/pausa', { activa }),
  getTiempoEntrega: () => get<TiempoDeEntrega>('/api/telefono/tiempo-entrega'),
  guardarTiempoEntrega: (datos: Partial<TramosDeEntrega>) =>
    put<TiempoDeEntrega>('/api/telefono/tiempo-entrega', datos),
  // The limit is written straight into the path, so 0 is sent too, as it would not be through
  // siHay.
  getTelefonoRechazos: (limite = 50) => get<LlamadaRechazada[]>(`/api/telefono/rechazos?limite=${limite}`),
  probarTwilio: (telefono: string, canal: string) => post<Hecho>('/api/twilio/test', { telefono, canal }),
  getCartaWeb: () => get<ResumenCartaWeb>('/api/cartaweb/estado'),
  probarCartaWeb: () => post<PruebaCartaWeb>('/api/cartaweb/probar'),
  sincronizarCartaWeb: () => post<SubidaDeCarta>('/api/cartaweb/sincronizar-carta'),
  // Without minutos the body is {}, so no time is stated.
  aceptarPedidoWeb: (id: number, minutos?: number) =>
    post<PedidoCompleto>(`/api/cartaweb/pedidos/${id}/aceptar`, { minutos }),
  rechazarPedidoWeb: (id: number, motivo: string) =>
    post<PedidoCompleto>(`/api/cartaweb/pedidos/${id}/rechazar`, { motivo }),
  // Two ids are involved: externoId goes in the path and id in the body, and swapping them would
  // still compile.
  devolucionWebHecha: (externoId: number, id: number) =>
    post<Hecho>(`/api/cartaweb/devoluciones/${externoId}/hecha`, { id }),
});
