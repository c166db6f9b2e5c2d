import type { EntradaConfig, ValorRevelado } from '../../../comun/tipos/ajustes.ts';
import type { Cocina, FamiliaCocina, IdCocina } from '../../../comun/tipos/cocina.ts';
import type { AjustesImpresion, ImpresionPedidos } from '../../../comun/tipos/impresion.ts';
import type { TipoPedido } from '../../../comun/tipos/pedido.ts';
import type { ImpresoraWindows } from '../../../comun/tipos/puente.ts';
import { type Datos, enRuta, type Verbos } from './verbos.ts';

/** Configuration, uploads, local network, printers and kitchens. */
export const apiAjustes = ({ get, post, put, borrar }: Verbos) => ({
  getConfig: () => get<EntradaConfig[]>('/api/config'),
  revelarConfig: (clave: string) => get<ValorRevelado>(`/api/config/${clave}/valor`),
  setConfig: (clave: string, valor: string, { secret = false }: { secret?: boolean } = {}) =>
    put<{ ok: true }>(`/api/config/${clave}`, { valor, secret }),
  uploadImage: (archivo: File) => {
    const formulario = new FormData();
    formulario.append('file', archivo);
    return post<{ path: string }>('/api/uploads', undefined, { body: formulario });
  },
  getRed: () => get('/api/red'),
  abrirFirewall: () => post('/api/red/firewall'),
  getTokenDispositivos: () => get('/api/red/token'),
  generarTokenDispositivos: () => post('/api/red/token'),
  quitarTokenDispositivos: () => borrar('/api/red/token'),

  listarImpresoras: () => get<ImpresoraWindows[]>('/api/impresora/listar'),
  probarImpresora: (nombre: string) => post('/api/impresora/probar', { nombre }),
  rutaPlantillaTicket: () => get('/api/impresora/plantilla-ruta'),
  getImpresionPedidos: () => get<ImpresionPedidos>('/api/impresion-pedidos'),
  guardarImpresionPedidos: (tipo: TipoPedido, datos: Partial<AjustesImpresion>) =>
    put(`/api/impresion-pedidos/${tipo}`, datos),
  getCocinas: () => get<Cocina[]>('/api/cocinas'),
  guardarCocina: (id: IdCocina, datos: Datos) => put(`/api/cocinas/${id}`, datos),
  probarCocina: (id: IdCocina) => post(`/api/cocinas/${id}/probar`),
  getFamiliasCocina: () => get<FamiliaCocina[]>('/api/cocinas/familias'),
  guardarFamiliaCocina: (familia: number | string, datos: Datos) =>
    put(`/api/cocinas/familias/${enRuta(familia)}`, datos),
});
