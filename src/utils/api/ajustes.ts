/*
 * Turns calls from the screens into requests on the server's settings routes. The function takes
 * the request verbs and returns an object of methods that close over them; it keeps no state, and
 * nothing is sent until a method is called. The type argument given to a verb states the reply's
 * shape for the compiler and checks nothing at run time.
 */
import type { EntradaConfig, ValorRevelado } from '../../../comun/tipos/ajustes.ts';
import type { CambioDeFamilia, Cocina, FamiliaCocina, IdCocina } from '../../../comun/tipos/cocina.ts';
import type { AvisoDeCopias } from '../../../comun/tipos/copias.ts';
import type { DatoDelEmisor } from '../../../comun/tipos/factura.ts';
import type { AjustesImpresion, ImpresionPedidos } from '../../../comun/tipos/impresion.ts';
import type { TipoPedido } from '../../../comun/tipos/pedido.ts';
import type { ImpresoraWindows } from '../../../comun/tipos/puente.ts';
import type { EstadoCortafuegos, EstadoDeRed } from '../../../comun/tipos/red.ts';
import { enRuta, type Hecho, type Verbos } from './verbos.ts';

/** Configuration, uploads, local network, printers and kitchens. */
export const apiAjustes = ({ get, post, put, borrar }: Verbos) => ({
  getConfig: () => get<EntradaConfig[]>('/api/config'),
  getAvisoDeCopias: () => get<{ aviso: AvisoDeCopias | null }>('/api/config/avisos/copias'),
  getFaltaDelEmisor: () => get<{ faltan: DatoDelEmisor[] }>('/api/config/avisos/emisor'),
  revelarConfig: (clave: string) => get<ValorRevelado>(`/api/config/${clave}/valor`),
  // `secret` goes in the body even when the caller leaves it out, as false. A caller that stores a
  // secret must therefore pass `{ secret: true }` itself.
  setConfig: (clave: string, valor: string, { secret = false }: { secret?: boolean } = {}) =>
    put<Hecho>(`/api/config/${clave}`, { valor, secret }),
  // The picture travels as form data under the field `file`. It goes in the verb's third argument,
  // so the second, used for plain data elsewhere, is left undefined.
  uploadImage: (archivo: File) => {
    const formulario = new FormData();
    formulario.append('file', archivo);
    return post<{ path: string }>('/api/uploads', undefined, { body: formulario });
  },
  getRed: () => get<EstadoDeRed>('/api/red'),
  abrirFirewall: () => post<{ ok: true; firewall: EstadoCortafuegos }>('/api/red/firewall'),
  getTokenDispositivos: () => get<{ token: string | null }>('/api/red/token'),
  // Same path as the read above and the removal below: the verb alone decides what happens to the
  // token.
  generarTokenDispositivos: () => post<{ token: string }>('/api/red/token'),
  quitarTokenDispositivos: () => borrar<{ token: null }>('/api/red/token'),

  listarImpresoras: () => get<ImpresoraWindows[]>('/api/impresora/listar'),
  probarImpresora: (nombre: string) => post<Hecho>('/api/impresora/probar', { nombre }),
  rutaPlantillaTicket: () => get<{ ruta: string }>('/api/impresora/plantilla-ruta'),
  getImpresionPedidos: () => get<ImpresionPedidos>('/api/impresion-pedidos'),
  // `datos` is partial, so a caller can send just the settings that it changes; the order type
  // goes in the path, not in the body.
  guardarImpresionPedidos: (tipo: TipoPedido, datos: Partial<AjustesImpresion>) =>
    put<AjustesImpresion & { id: TipoPedido }>(`/api/impresion-pedidos/${tipo}`, datos),
  getCocinas: () => get<Cocina[]>('/api/cocinas'),
  guardarCocina: (id: IdCocina, datos: Partial<Omit<Cocina, 'id'>>) =>
    put<Cocina>(`/api/cocinas/${id}`, datos),
  probarCocina: (id: IdCocina) => post<Hecho>(`/api/cocinas/${id}/probar`),
  getFamiliasCocina: () => get<FamiliaCocina[]>('/api/cocinas/familias'),
  // A family may be given as text as well as by number, so it passes through `enRuta` before it
  // joins the path.
  guardarFamiliaCocina: (familia: number | string, datos: CambioDeFamilia) =>
    put<FamiliaCocina>(`/api/cocinas/familias/${enRuta(familia)}`, datos),
});
