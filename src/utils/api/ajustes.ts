import { type Datos, enRuta, type Verbos } from './verbos.ts';

/** One stored option; a secret's value is masked. */
export interface EntradaDeAjustes {
  clave: string;
  valor: string | null;
}

/** Configuration, uploads, local network, printers and kitchens. */
export const apiAjustes = ({ get, post, put, borrar }: Verbos) => ({
  getConfig: () => get<EntradaDeAjustes[]>('/api/config'),
  revelarConfig: (clave: string) => get<{ valor: string; error?: string }>(`/api/config/${clave}/valor`),
  setConfig: (clave: string, valor: string, { secret = false }: { secret?: boolean } = {}) =>
    put(`/api/config/${clave}`, { valor, secret }),
  uploadImage: (archivo: File) => {
    const formulario = new FormData();
    formulario.append('file', archivo);
    return post('/api/uploads', undefined, { body: formulario });
  },
  getRed: () => get('/api/red'),
  abrirFirewall: () => post('/api/red/firewall'),
  getTokenDispositivos: () => get('/api/red/token'),
  generarTokenDispositivos: () => post('/api/red/token'),
  quitarTokenDispositivos: () => borrar('/api/red/token'),

  listarImpresoras: () => get('/api/impresora/listar'),
  probarImpresora: (nombre: string) => post('/api/impresora/probar', { nombre }),
  rutaPlantillaTicket: () => get('/api/impresora/plantilla-ruta'),
  getImpresionPedidos: () => get('/api/impresion-pedidos'),
  guardarImpresionPedidos: (tipo: string, datos: Datos) => put(`/api/impresion-pedidos/${tipo}`, datos),
  getCocinas: () => get<{ id: number; nombre: string; impresora: string; equipo: string }[]>('/api/cocinas'),
  guardarCocina: (id: number, datos: Datos) => put(`/api/cocinas/${id}`, datos),
  probarCocina: (id: number) => post(`/api/cocinas/${id}/probar`),
  getFamiliasCocina: () => get('/api/cocinas/familias'),
  guardarFamiliaCocina: (familia: number | string, datos: Datos) =>
    put(`/api/cocinas/familias/${enRuta(familia)}`, datos),
});
